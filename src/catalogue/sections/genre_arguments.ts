import { find } from "../../services/registry.ts";
import {
  type CatalogueSite,
  catalogueSiteFromJson,
  catalogueSiteToJson,
  type GenreRef,
  genreRefToJson,
  isOwnCatalogueSite,
} from "../../shared/items/index.ts";
import { jsonMapOrEmpty, jsonObjectOrNone } from "../../shared/json/json_in_text.ts";
import type { JsonObject } from "../../shared/json/ordered_json.ts";
import { type ItemBox, type MediaType, mediaTypes } from "../../shared/messages/index.ts";

/** What the pages of one genre, and of all genres, are opened with. */
export interface GenreArguments {
  /** The genre's name, and the page's title. */
  readonly genreSelected: string;
  readonly mediaType: MediaType;
  readonly genres: readonly string[];
  readonly genreId: number | null;
  readonly categoryId: number | null;
  /** The genre is looked up by its id, not by its name. */
  readonly catalogV3: boolean;
  readonly sourceSiteId: string | null;
  readonly site: CatalogueSite | null;
}

/** In the form that `readGenreArguments` takes. */
type GenreRouteArguments = JsonObject & { readonly genreSelected: string };

const ownCatalogue = "Lumora1";

/** Takes a plain object or a map; what is missing or of another kind takes its default. */
export function readGenreArguments(value: unknown): GenreArguments {
  const args = jsonMapOrEmpty(value);
  const text = (key: string) => (typeof args[key] === "string" && args[key].trim() ? args[key] : null);
  const integer = (key: string) => (Number.isSafeInteger(args[key]) ? (args[key] as number) : null);
  const mediaType = mediaTypes.find((type) => type === args.mediaType) ?? "movie";
  return {
    genreSelected: text("genreSelected") ?? "Estrenos",
    mediaType: mediaType === "episode" ? "tv" : mediaType,
    genres: (Array.isArray(args.genres) ? args.genres : []).filter((genre) => typeof genre === "string"),
    genreId: integer("genreId"),
    categoryId: integer("categoryId"),
    catalogV3: args.catalogV3 === true,
    sourceSiteId: text("sourceSiteId"),
    site: readSite(args.site),
  };
}

function readSite(value: unknown): CatalogueSite | null {
  try {
    return catalogueSiteFromJson(jsonObjectOrNone(value));
  } catch {
    return null;
  }
}

/** Empty when there is no site at all. */
export function siteAskedFor({ sourceSiteId, site, catalogV3 }: GenreArguments): string {
  return (
    sourceSiteId ?? site?.id ?? (catalogV3 ? ownCatalogue : find("appStateController").currentSite.value?.id) ?? ""
  );
}

/** For a title's genre: the application's own catalogue has a page for it, whatever site the title is from. */
export function genreRouteArgs(genre: GenreRef, item: ItemBox): GenreRouteArguments {
  return {
    genreSelected: genre.name,
    ...genreRefToJson(genre),
    catalogV3: true,
    mediaType: item.type === "episode" ? "tv" : item.type,
    sourceSiteId: isOwnCatalogueSite(item.idSite) ? item.idSite : ownCatalogue,
  };
}

/** Tells genres and categories apart, whose ids may be the same. */
export function genreSelectionKey({ genreId, categoryId }: GenreRef): string {
  return genreId === null ? `category:${categoryId}` : `genre:${genreId}`;
}

export function openGenre(args: GenreRouteArguments): void {
  const { genreSelected, mediaType } = args;
  void find("navigator").toNamed(`/genre/${encodeURIComponent(genreSelected)}/${mediaType}`, args);
}

export function openGenrePicker(genres: readonly string[], mediaType: MediaType): void {
  const site = find("appStateController").currentSite.value;
  const args = { genres, mediaType, site: site && catalogueSiteToJson(site) };
  void find("navigator").toNamed("/genreSite", args);
}
