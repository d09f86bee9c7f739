/*
 * Turns numeric genre and category ids into names, using two fixed tables and the language set at
 * that moment. A ref for a chip gets a name even for an unknown id, whereas knownGenres drops such
 * ids. The name is stored in the result, so one made before a change of language keeps its old
 * wording.
 */
import type { Genre } from "../messages/index.ts";
import { inNameLanguage } from "./name_language.ts";

/**
 * Rows are read by position, so Spanish has to stay before English.
 */
type Names = readonly (readonly [id: number, spanish: string, english: string])[];

/**
 * These ids run from 900001 to 900029, well above the highest in the TMDB table, 10770, so no id
 * stands in both. The order of rows has no effect on the lookup.
 */
const categoryNames: Names = [
  [900001, "Anime", "Anime"],
  [900002, "K-Drama", "K-Drama"],
  [900003, "Superhéroes", "Superheroes"],
  [900004, "Telenovelas", "Soap operas"],
  [900005, "Tokusatsu", "Tokusatsu"],
  [900006, "Kaiju", "Kaiju"],
  [900007, "Zombis", "Zombies"],
  [900029, "Independiente", "Independent"],
  [900008, "Marvel", "Marvel"],
  [900009, "DC", "DC"],
  [900010, "Star Wars", "Star Wars"],
  [900011, "Disney", "Disney"],
  [900012, "Pixar", "Pixar"],
  [900013, "DreamWorks", "DreamWorks"],
  [900014, "Illumination", "Illumination"],
  [900015, "Paramount Pictures", "Paramount Pictures"],
  [900016, "Warner Bros.", "Warner Bros."],
  [900017, "Universal Pictures", "Universal Pictures"],
  [900018, "Sony / Columbia", "Sony / Columbia"],
  [900019, "Lionsgate", "Lionsgate"],
  [900020, "A24", "A24"],
  [900021, "Netflix Original", "Netflix Original"],
  [900022, "Prime Video Original", "Prime Video Original"],
  [900023, "Apple TV+", "Apple TV+"],
  [900024, "Disney+", "Disney+"],
  [900025, "HBO / Max", "HBO / Max"],
  [900026, "Hulu Original", "Hulu Original"],
  [900027, "Paramount+ Original", "Paramount+ Original"],
  [900028, "Peacock Original", "Peacock Original"],
];

const tmdbGenreNames: Names = [
  [28, "Acción", "Action"],
  [12, "Aventura", "Adventure"],
  [16, "Animación", "Animation"],
  [35, "Comedia", "Comedy"],
  [80, "Crimen", "Crime"],
  [99, "Documental", "Documentary"],
  [18, "Drama", "Drama"],
  [10751, "Familiar", "Family"],
  [14, "Fantasía", "Fantasy"],
  [36, "Historia", "History"],
  [27, "Terror", "Horror"],
  [10402, "Música", "Music"],
  [9648, "Misterio", "Mystery"],
  [10749, "Romance", "Romance"],
  [878, "Ciencia ficción", "Science fiction"],
  [10770, "Película de TV", "TV movie"],
  [53, "Suspenso", "Thriller"],
  [10752, "Bélica", "War"],
  [37, "Western", "Western"],
  [10759, "Acción y aventura", "Action and adventure"],
  [10762, "Infantil", "Kids"],
  [10763, "Noticias", "News"],
  [10764, "Reality", "Reality"],
  [10765, "Ciencia ficción y fantasía", "Science fiction and fantasy"],
  [10766, "Telenovela", "Soap opera"],
  [10767, "Conversación", "Talk"],
  [10768, "Guerra y política", "War and politics"],
];

/**
 * Null for an unknown id leaves the choice to the caller: a numbered name or no entry.
 */
function nameOf(names: Names, id: number): string | null {
  const row = names.find(([known]) => known === id);
  return row ? inNameLanguage(row[1], row[2]) : null;
}

/** A genre or category chip; one of the two ids is set. */
export interface GenreRef {
  readonly name: string;
  readonly genreId: number | null;
  readonly categoryId: number | null;
}

/**
 * An id without a row still gives a usable chip: 5 becomes "Genre 5", or "Género 5" in Spanish.
 */
export function genreRefFromId(id: number): GenreRef {
  const name = nameOf(tmdbGenreNames, id) ?? `${inNameLanguage("Género", "Genre")} ${id}`;
  return { name, genreId: id, categoryId: null };
}

export function categoryRefFromId(id: number): GenreRef {
  const name = nameOf(categoryNames, id) ?? `${inNameLanguage("Categoría", "Category")} ${id}`;
  return { name, genreId: null, categoryId: id };
}

/**
 * Spreading false adds nothing, so only the id that is set is written, as in {"genreId": 28}. The
 * name is left out.
 */
export function genreRefToJson(genre: GenreRef): Record<string, number> {
  return {
    ...(genre.genreId !== null && { genreId: genre.genreId }),
    ...(genre.categoryId !== null && { categoryId: genre.categoryId }),
  };
}

/** The known genres among the ids, in order. */
export function knownGenres(ids: readonly number[]): Genre[] {
  // An empty list makes flatMap skip the id: [28, 5, 12] gives Action and Adventure. Repeated ids
  // stay repeated.
  return ids.flatMap((id) => {
    const name = nameOf(tmdbGenreNames, id);
    return name === null ? [] : [{ id, name }];
  });
}
