/*
 * Makes titles and episodes for the gallery from nothing but their index, so the same count gives
 * equal items each time. The addresses they carry are made to suit drawPicture, which reacts to
 * "missing" and "wide" in them.
 */
import { ItemBox } from "../../shared/messages/index.ts";

const titles = [
  "La última aurora",
  "Órbita",
  "El arrecife",
  "Ciudad de cristal",
  "Los guardianes del desierto infinito",
  "Sierra Norte",
  "Ritmo",
  "Pradera",
  "Bahía",
  "Nocturno para dos desconocidos",
  "Marea alta",
  "El cartógrafo",
];

const overview =
  "Una bióloga vuelve a la isla donde creció y descubre que el faro, apagado desde hace treinta años, ha empezado a " +
  "responder a las señales de los barcos. Mientras el pueblo prepara la última fiesta del verano, ella tendrá que " +
  "decidir a quién cree: a su hermano, que jura haber visto la luz, o a los mapas que dicen que allí no hay nada. Una " +
  "historia sobre la memoria, el mar y las cosas que preferimos no encontrar, contada en seis capítulos que suceden en " +
  "una sola noche y que cambian de sentido según quién los recuerde.";

export const longText = overview;

/**
 * For index 7 this gives "Pradera", a "tv" item as 7 % 3 is 1, with the missing poster as 7 % 11
 * is 7, and a vote of 5 + (49 % 45) / 10 = 5.4. Votes stay between 5 and 9.4, and posters repeat
 * after 40.
 */
export function sampleTitles(count: number): ItemBox[] {
  return Array.from({ length: count }, (_, index) =>
    ItemBox.make({
      id: `sample-${index}`,
      title: titles[index % titles.length]!,
      type: index % 3 === 1 ? "tv" : "movie",
      updatedAt: 0,
      idProvPairsSlug: "{}",
      overview,
      posterPath: index % 11 === 7 ? "/missing.jpg" : `/poster-${index % 40}.jpg`,
      voteAverage: 5 + ((index * 7) % 45) / 10,
    }),
  );
}

/**
 * Index 0 becomes episode 1 with the id "serie-1x1" and the title "Ciudad de cristal", as titles
 * start three places further on. Episodes have a backdrop and no poster.
 */
export function sampleEpisodes(count: number): ItemBox[] {
  return Array.from({ length: count }, (_, index) =>
    ItemBox.make({
      id: `serie-1x${index + 1}`,
      title: titles[(index + 3) % titles.length]!,
      type: "episode",
      updatedAt: 0,
      idProvPairsSlug: "{}",
      overview,
      backdropPath: `/wide-${index % 12}.jpg`,
      season: 1,
      episode: index + 1,
      voteAverage: 7.4,
    }),
  );
}
