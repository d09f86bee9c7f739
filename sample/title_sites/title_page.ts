/*
 * Builds the complete HTML page of one title as a single string, in Spanish or English. The
 * calling site supplies its name, its rating and a function for links, so several sites share this
 * layout. Facts, makers, cast and similar titles are prepared first and then set into one
 * template, with colours taken from the title's palette. Catalogue texts such as names and
 * overviews are escaped where they enter the markup.
 */
import { readFileSync } from "node:fs";
import { lookOf } from "../art/compositions.ts";
import { palettes } from "../art/design.ts";
import { backdropPath, portraitPath, posterPath } from "../art/pictures.ts";
import { countryNames, genreNames, type Language, textOf } from "../catalogue/names.ts";
import { similarTo, type Title } from "../catalogue/titles.ts";
import { escaped } from "../pages/markup.ts";

/**
 * The average is on a scale of ten, as the machine-readable rating declares.
 */
export type PageRating = { average: number; count: number };

/**
 * Read once while the module loads, so a missing stylesheet stops the import and a changed one
 * shows only after a restart.
 */
const style = readFileSync(new URL("title_page.css", import.meta.url), "utf8");
const shownPeople = 12;

/**
 * Doubles as the list of jobs worth showing: crew whose job has no entry here are left off the
 * page. The keys must equal the catalogue's job names.
 */
const jobNames: Record<string, Record<Language, string>> = {
  Director: { es: "Dirección", en: "Director" },
  Screenplay: { es: "Guion", en: "Screenplay" },
  "Original Music Composer": { es: "Música", en: "Music" },
  "Director of Photography": { es: "Fotografía", en: "Photography" },
};

/**
 * "picture" is the path that follows the size folder. Name and note are plain text, which the list
 * escapes; escaping them earlier would show the escapes to the reader.
 */
type Card = { picture: string; name: string; note: string; link?: string };

function cards(heading: string, list: Card[]): string {
  // No entries means no section at all, so the page has no heading with nothing under it.
  if (list.length === 0) return "";
  const entries = list.map(({ picture, name, note, link }) => {
    const inside = `<img src="/t/p/w300${picture}" alt="" loading="lazy"><strong>${escaped(name)}</strong><span>${escaped(note)}</span>`;
    // People in the cast come without a link and are shown as plain entries; similar titles are
    // wrapped in one.
    return `<li>${link ? `<a href="${link}">${inside}</a>` : inside}</li>`;
  });
  return `<section><h2>${heading}</h2><ul class="cards">${entries.join("")}</ul></section>`;
}

/** Says the rating to machines too, as review sites do. */
function ratingData(title: Title, { average, count }: PageRating): string {
  const data = {
    "@context": "https://schema.org",
    "@type": title.kind === "movie" ? "Movie" : "TVSeries",
    name: title.title.es,
    aggregateRating: { "@type": "AggregateRating", ratingValue: average, ratingCount: count, bestRating: 10 },
  };
  // A "</script>" inside a name would otherwise end the script element early. JSON readers turn
  // the escape back into "<", so the data stays the same.
  return JSON.stringify(data).replaceAll("<", "\\u003c");
}

/** A title's page on one of the sites that know titles. `pathOf` is where that site has the page of another. */
export function titlePage(
  title: Title,
  language: Language,
  site: { name: string; rating: PageRating; pathOf(title: Title): string },
): string {
  const say = (es: string, en: string) => ({ es, en })[language];
  const { near, paper, accent, glow } = palettes[lookOf(title).palette];
  const name = title.title[language];
  const { average, count } = site.rating;
  // These go into the list without escaping, because the first one contains markup. Whatever is
  // added here must therefore be ready for HTML. The rating keeps at least one decimal in the
  // page's language: 7 becomes "7,0" in Spanish and "7.0" in English.
  const facts = [
    `<span class="rating">★ ${average.toLocaleString(language, { minimumFractionDigits: 1 })}</span> · ${count.toLocaleString(language)} ${say("votos", "votes")}`,
    title.year,
    title.kind === "movie"
      ? `${title.minutes} min`
      : `${title.seasonCount} ${title.seasonCount === 1 ? say("temporada", "season") : say("temporadas", "seasons")}`,
    title.genres.map((genre) => textOf(genreNames[genre]!)[language]).join(", "),
    textOf(countryNames[title.country]!)[language],
  ];
  // Returning an empty list for an unknown job lets flatMap filter and convert in one pass while
  // keeping the crew's order.
  const makers = title.crew.flatMap(({ job, person }) => {
    const known = jobNames[job];
    return known ? [`<li><span>${known[language]}</span>${escaped(person.name)}</li>`] : [];
  });
  const cast = title.cast
    .slice(0, shownPeople)
    .map(({ person, character }) => ({ picture: portraitPath(person), name: person.name, note: character }));
  // Links stay on the site being visited through its pathOf, and carry the language so that the
  // viewer's choice survives the click.
  const similar = similarTo(title, 6).map((other) => ({
    picture: posterPath(other, language),
    name: other.title[language],
    note: String(other.year),
    link: `${site.pathOf(other)}?lang=${language}`,
  }));
  // Only the first video is linked; with none, this is undefined and the link is left out.
  const [trailer] = title.videoKeys;
  // The language that the page is not in, for the switch in the bar. Its label is written in that
  // language too.
  const other = say("en", "es");
  return `<!doctype html>
<html lang="${language}" style="--near: ${near}; --paper: ${paper}; --accent: ${accent}; --glow: ${glow}">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escaped(name)} (${title.year}) · ${site.name}</title>
<style>${style}</style>
<script type="application/ld+json">${ratingData(title, site.rating)}</script>
<header class="hero">
  <img class="hero__picture" src="/t/p/w1280${backdropPath(title)}" alt="">
  <nav class="site-bar"><span>${site.name}</span><a href="?lang=${other}" lang="${other}">${say("English", "Español")}</a></nav>
  <div class="hero__content">
    <img class="hero__poster" src="/t/p/w500${posterPath(title, language)}" alt="">
    <div class="hero__words">
      <h1>${escaped(name)}</h1>
      <p class="hero__tagline">${escaped(title.tagline[language])}</p>
      <ul class="facts">${facts.map((fact) => `<li>${fact}</li>`).join("")}</ul>
      ${trailer ? `<a class="trailer" href="/watch?v=${trailer}">${say("Ver el tráiler", "Watch the trailer")}</a>` : ""}
    </div>
  </div>
</header>
<main>
  <section class="story">
    <div><h2>${say("De qué trata", "The story")}</h2><p>${escaped(title.overview[language])}</p></div>
    <ul class="makers">${makers.join("")}</ul>
  </section>
  ${cards(say("Reparto", "Cast"), cast)}
  ${cards(say("También te puede gustar", "You may also like"), similar)}
</main>
<footer>${say(
    "Este título es inventado, como todo en el catálogo de muestra de Lumora. La página vive en este equipo.",
    "This title is invented, like everything in Lumora's sample catalogue. The page lives on this computer.",
  )}</footer>
</html>
`;
}
