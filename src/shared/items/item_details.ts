/*
 * Derives what the pages show from a stored entry: its chips, and a provisional Item. Both read
 * the catalogue data out of the entry through itemExtras and request nothing.
 */
import { Item, type ItemBox } from "../messages/index.ts";
import { categoryRefFromId, type GenreRef, genreRefFromId } from "./genres.ts";
import { itemExtras } from "./item_box_json.ts";

/** TMDB genres first, then the application's own categories. */
export function itemGenres(item: ItemBox): GenreRef[] {
  const extras = itemExtras(item);
  return [...extras.genresTmdb.map(genreRefFromId), ...extras.categoryIds.map(categoryRefFromId)];
}

/** What a details page can show before the details arrive. */
export function itemFromItemBox(item: ItemBox): Item {
  const extras = itemExtras(item);
  // Without a TMDB id the Item gets -1, which externalLinkQueryFor passes over because it takes
  // only ids from 1.
  return Item.make({
    id: item.idTmdb ?? -1,
    title: item.title,
    type: item.type,
    posterPath: item.posterPath,
    originalTitle: item.originalTitle,
    releaseDate: item.releaseDate,
    backdropPath: item.backdropPath,
    overview: item.overview,
    voteAverage: item.voteAverage,
    idProvPairsSlug: item.idProvPairsSlug,
    originCountries: extras.extraStringList("originCountries"),
    genres: extras.tmdbGenreLabels,
    originalLanguage: extras.extraString("originalLanguage"),
  });
}
