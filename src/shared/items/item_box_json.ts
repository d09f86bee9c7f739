/*
 * Converts an entry's JSON to an ItemBox and back. On reading, catalogue fields from the top level
 * and from the extra data are merged and kept as one text inside dataExtra; on writing they are
 * spread over the top level again. Values that hold nothing are left out of the written form, and
 * the reader puts null or a default in their place. Entries without a time share one module-wide
 * value.
 */
import { textMap, textOrJson } from "../json/json_in_text.ts";
import { entriesOf, isJsonObject, type JsonObject, jsonText, objectFromEntries } from "../json/ordered_json.ts";
import {
  readInteger,
  readText,
  requireMember,
  requireObject,
  requireText,
  requireTextValue,
} from "../json/read_json.ts";
import { ItemBox, mediaTypes } from "../messages/index.ts";
import { extrasOfJson, type ItemExtras, itemDataExtraFromJson } from "./item_extras.ts";

/** The time of entries that name none: the first such reading of the run, for all of them. */
let defaultUpdatedAt: number | null = null;

/**
 * Takes a whole number, a date text or nothing; a text that is no time fails the whole entry.
 */
function readUpdatedAt(object: JsonObject): number {
  const value = object.updatedAt ?? null;
  // Only the first entry without a time reads the clock, so two such entries read five seconds
  // apart still get equal times.
  if (value === null) return (defaultUpdatedAt ??= Date.now());
  if (typeof value !== "string") return readInteger(object, "updatedAt")!;
  // A date alone is local time here, though the language's own reader takes it as universal time.
  const text = /^\d{4}-\d{2}-\d{2}$/.test(value.trim()) ? `${value.trim()}T00:00` : value.trim();
  // The pattern asks for a year and month first, because Date.parse may accept looser texts. The
  // first space becomes "T", so "2024-01-02 03:04" is read as "2024-01-02T03:04"; "soon" becomes
  // NaN and throws.
  const time = /^[+-]?\d{4,6}-?\d{2}/.test(text) ? Date.parse(text.replace(" ", "T")) : Number.NaN;
  if (Number.isNaN(time)) throw new TypeError('"updatedAt" is no time');
  return time;
}

/**
 * Absent stays null, but text that is no number counts as 0: "7.5" gives 7.5, "" and "n/a" give 0.
 */
function readVoteAverage(value: unknown): number | null {
  if (value === null || value === undefined) return null;
  const text = String(value).trim();
  const number = text ? Number(text) : Number.NaN;
  return Number.isNaN(number) ? 0 : number;
}

/**
 * Pairs are kept as text because their order matters: a plain object would move a key such as "10"
 * ahead of "b".
 */
function readPairs(object: JsonObject): string {
  const value = object.idProvPairsSlug ?? null;
  return isJsonObject(value) ? jsonText(value) : (readText(object, "idProvPairsSlug") ?? "{}");
}

/**
 * The callback decides how strict the map is: dataInfoExtra turns 7 into "7", while headersImg
 * fails on it.
 */
function readTextMap(object: JsonObject, key: string, toText: (value: unknown) => string) {
  const value = object[key] ?? null;
  return value === null ? null : textMap(requireObject(value, key), toText);
}

/** Fails when "id", "title" or "type" is missing, or a value is of the wrong kind. */
export function itemBoxFromJson(value: unknown): ItemBox {
  const object = requireObject(value, "item");
  return ItemBox.make({
    id: requireText(object, "id"),
    title: requireText(object, "title"),
    type: requireMember(mediaTypes, object.type, "type"),
    updatedAt: readUpdatedAt(object),
    overview: readText(object, "overview"),
    imageUrl: readText(object, "imageUrl") ?? "",
    idTmdb: readInteger(object, "idTmdb"),
    year: readInteger(object, "year"),
    genres: readText(object, "genres"),
    posterPath: readText(object, "posterPath"),
    voteAverage: readVoteAverage(object.voteAverage),
    releaseDate: readText(object, "releaseDate"),
    originalTitle: readText(object, "originalTitle"),
    backdropPath: readText(object, "backdropPath"),
    idProvPairsSlug: readPairs(object),
    idSite: readText(object, "idSite"),
    season: readInteger(object, "season"),
    episode: readInteger(object, "episode"),
    dataInfoExtra: readTextMap(object, "dataInfoExtra", textOrJson),
    dataExtra: itemDataExtraFromJson(object.dataExtra, { idImdb: object.idImdb }, extrasOfJson(object)),
    headersImg: readTextMap(object, "headersImg", requireTextValue),
    optionsMovieEnc: readText(object, "optionsMovieEnc"),
    lastUpdateEpisode: readText(object, "lastUpdateEpisode"),
  });
}

/**
 * The reader has already folded top-level catalogue fields into dataExtra, so that map alone is
 * enough here.
 */
export function itemExtras(item: ItemBox): ItemExtras {
  return extrasOfJson({ dataExtra: item.dataExtra });
}

export function itemBoxToJson(item: ItemBox): JsonObject;
export function itemBoxToJson(item: ItemBox | null): JsonObject | null;
export function itemBoxToJson(item: ItemBox | null): JsonObject | null {
  if (!item) return null;
  const mapOrNull = (map: ReadonlyMap<string, string> | null) => map && objectFromEntries(map);
  const written = new Map<string, unknown>(
    Object.entries({
      id: item.id,
      title: item.title,
      type: item.type,
      updatedAt: item.updatedAt,
      idProvPairsSlug: item.idProvPairsSlug,
      imageUrl: item.imageUrl,
      overview: item.overview,
      idTmdb: item.idTmdb,
      year: item.year,
      genres: item.genres,
      posterPath: item.posterPath,
      voteAverage: item.voteAverage,
      releaseDate: item.releaseDate,
      originalTitle: item.originalTitle,
      backdropPath: item.backdropPath,
      idSite: item.idSite,
      season: item.season,
      episode: item.episode,
      dataInfoExtra: mapOrNull(item.dataInfoExtra),
      dataExtra: mapOrNull(item.dataExtra),
      idImdb: item.dataExtra?.get("idImdb") ?? null,
      headersImg: mapOrNull(item.headersImg),
      optionsMovieEnc: item.optionsMovieEnc,
      lastUpdateEpisode: item.lastUpdateEpisode,
    }),
  );
  // Written last, so catalogue data replaces a field of the same name.
  for (const [key, value] of itemExtras(item).entries) written.set(key, value);
  return objectFromEntries([...written].filter(([, value]) => !isNothing(value)));
}

/**
 * An empty map counts as nothing, so empty headers come back as null after a round trip. Empty
 * strings and 0 are kept.
 */
function isNothing(value: unknown): boolean {
  if (value === null || value === undefined || value === "runtimeType") return true;
  return isJsonObject(value) && entriesOf(value).length === 0;
}
