/*
 * Gathers an entry's catalogue data from its JSON, gives typed access to it and packs it back into
 * the extra data as text. extrasOfJson merges the two places where the data can stand, and
 * ItemExtras checks values only when they are asked for. itemDataExtraFromJson then stores the
 * merged result under "catalogV3", where a later extrasOfJson finds it again.
 */
import { decodeJsonIfText, jsonMapOrEmpty, textMap, textOrJson } from "../json/json_in_text.ts";
import { entriesOf, type JsonObject, jsonText, objectFromEntries } from "../json/ordered_json.ts";
import type { Genre, ItemBox } from "../messages/index.ts";
import { knownGenres } from "./genres.ts";
import { tmdbImageUrl } from "./tmdb_images.ts";

/**
 * Only these keys are lifted from an entry's top level; one missing here is not picked up from
 * there.
 */
const catalogueKeys = [
  "genresTmdb",
  "categoryIds",
  "logoPath",
  "directorTmdbIds",
  "directorNames",
  "creatorTmdbIds",
  "creatorNames",
  "originalLanguage",
  "originCountries",
  "tmdbEnrichmentVersion",
  "tmdbEnrichedAt",
  "revision",
  "dataVersion",
  "optionsVersion",
];
const listKeys = [
  "genresTmdb",
  "categoryIds",
  "directorTmdbIds",
  "creatorTmdbIds",
  "directorNames",
  "creatorNames",
  "originCountries",
];

/**
 * Takes a list or its JSON text, so "[28,12]" and [28,12] are equal; anything else gives an empty
 * list.
 */
function listOf(value: unknown): unknown[] {
  const decoded = decodeJsonIfText(value);
  return Array.isArray(decoded) ? [...decoded] : [];
}

/** The catalogue data of one entry, read-only. */
export class ItemExtras {
  readonly #data: JsonObject;

  constructor(data: JsonObject) {
    this.#data = data;
  }

  get entries(): [key: string, value: unknown][] {
    return entriesOf(this.#data);
  }

  extraString(key: string): string | null {
    const value = this.#data[key];
    return typeof value === "string" && value.trim() ? value.trim() : null;
  }

  extraStringList(key: string): string[] {
    return listOf(this.#data[key])
      .filter((item) => typeof item === "string")
      .map((item) => item.trim())
      .filter(Boolean);
  }

  /** Whole numbers from 1, each once. */
  extraIntList(key: string): number[] {
    const numbers = listOf(this.#data[key])
      .map((item) => String(item).trim())
      .filter((text) => /^\+?\d+$/.test(text))
      .map(Number);
    // Duplicates are removed after conversion, so "28" and 28 merge: ["28", 28, 0, "x", 5] gives
    // [28, 5].
    return [...new Set(numbers.filter((number) => number >= 1 && Number.isSafeInteger(number)))];
  }

  get categoryIds(): number[] {
    return this.extraIntList("categoryIds");
  }

  get genresTmdb(): number[] {
    return this.extraIntList("genresTmdb");
  }

  get tmdbGenreLabels(): Genre[] {
    return knownGenres(this.genresTmdb);
  }

  /** Whole address of the title's logo; https only. */
  get logoUrl(): string | null {
    const path = this.extraString("logoPath");
    if (path === null) return null;
    // One leading slash marks a TMDB image path. Two would begin an address without a scheme,
    // which URL.parse can't read alone, so it gives null.
    if (path.startsWith("/") && !path.startsWith("//")) return tmdbImageUrl(path, "w500");
    const address = URL.parse(path);
    return address?.protocol === "https:" && address.host ? path : null;
  }
}

/** Trimmed; null when it is blank, or the word that some sites have stored in place of nothing. */
export function extraTextOf(item: ItemBox, key: string): string | null {
  const text = item.dataExtra?.get(key)?.trim();
  return text && text !== "null" ? text : null;
}

/** `object` is an entry's JSON form; keys at its top level win over those in its extra data. */
export function extrasOfJson(object: JsonObject): ItemExtras {
  const found = new Map(entriesOf(jsonMapOrEmpty(jsonMapOrEmpty(object.dataExtra).catalogV3)));
  for (const key of catalogueKeys) {
    // Presence decides, not value: a top-level null also replaces what was stored.
    if (Object.hasOwn(object, key)) found.set(key, object[key]);
  }
  for (const key of listKeys) {
    // Absent keys stay absent, so an entry without catalogue data doesn't gain empty lists.
    if (found.has(key)) found.set(key, listOf(found.get(key)));
  }
  return new ItemExtras(objectFromEntries(found));
}

/** The entry's extra data as texts; null when there is none. */
export function itemDataExtraFromJson(
  raw: unknown,
  additional: Readonly<Record<string, unknown>>,
  extras: ItemExtras,
): ReadonlyMap<string, string> | null {
  const texts = textMap(jsonMapOrEmpty(raw), textOrJson);
  for (const [key, value] of Object.entries(additional)) {
    if (value !== null && value !== undefined) texts.set(key, textOrJson(value));
  }
  // Set last to replace the raw "catalogV3" with the merged one.
  if (extras.entries.length > 0) texts.set("catalogV3", jsonText(objectFromEntries(extras.entries)));
  return texts.size > 0 ? texts : null;
}
