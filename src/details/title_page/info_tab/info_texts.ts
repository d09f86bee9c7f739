/*
 * Turns the raw fields of a title into short texts in Spanish or English, chosen by pick at each
 * call. Most of the functions hold no state and answer null or an empty text for what isn't known,
 * so that callers can leave out the line.
 */
import { itemExtras } from "../../../shared/items/index.ts";
import type { Episode, ItemBox, MediaType } from "../../../shared/messages/index.ts";
import { formatDate, pick } from "../../../ui_kit/index.ts";
import { isoDate } from "../../iso_date.ts";

export const noOverviewText = () => pick("No hay descripción disponible.", "No description is available.");

export const viewCollectionText = () => pick("Ver colección", "View collection");

/**
 * Anything but "movie" is worded as a series in Spanish, while the English heading is made from
 * the type itself: "tv" gives "Tv information".
 */
export function informationHeading(type: MediaType): string {
  const ofWhat = type === "movie" ? "de la película" : "de la serie";
  return pick(`Información ${ofWhat}`, `${titleCaseWords(type)} information`);
}

/**
 * "2024-05-01" gives the text "2024". A missing or empty date falls back to the item's own year,
 * so callers may get a text, a number or null.
 */
export function releaseYear(item: ItemBox): string | number | null {
  return item.releaseDate?.split("-")[0] || item.year;
}

/** Who made a title, and where; null for what isn't known. */
export function originFacts(item: ItemBox): [label: string, value: string | null][] {
  const extras = itemExtras(item);
  // An empty list joins to an empty text, which becomes null here.
  const list = (key: string) => extras.extraStringList(key).join(", ") || null;
  return [
    [pick("Dirección", "Direction"), list("directorNames")],
    [pick("Creación", "Creation"), list("creatorNames")],
    [pick("Lenguaje Original", "Original language"), extras.extraString("originalLanguage")?.toUpperCase() ?? null],
    [pick("Países de origen", "Countries of origin"), list("originCountries")],
  ];
}

/** Takes minutes. */
export function formatRuntime(runtime: number | null): string | null {
  if (runtime === null) return null;
  const hours = Math.floor(runtime / 60);
  const minutes = runtime % 60;
  // The space in the middle stays even if a part is missing: 135 gives "2 hs 15 mins", 45 gives "
  // 45 mins", and 0 a lone space, which InfoRow treats as blank.
  return `${hours > 0 ? `${hours} hs` : ""} ${minutes > 0 ? `${minutes} mins` : ""}`;
}

/**
 * Knows two codes; any other gives an empty text, which the facts table turns into no row.
 */
export function languageDisplayName(code: string | null): string {
  if (code === "en") return pick("ingles", "english");
  return code === "es" ? pick("español", "spanish") : "";
}

/** Takes a whole amount from 1 on. */
export function formatMoneyShort(amount: number): string {
  if (amount < 1_000) return String(amount);
  // The decimal is dropped from 100,000 on: 1,500 gives "1.5 K", 250,000 gives "250 K".
  if (amount < 1_000_000) return `${(amount / 1_000).toFixed(amount < 100_000 ? 1 : 0)} K`;
  if (amount < 1_000_000_000) return `${(amount / 1_000_000).toFixed(1)} M`;
  return `${(amount / 1_000_000_000).toFixed(1)} B`;
}

function titleCaseWords(text: string): string {
  if (!text.trim()) return text;
  return text
    .split(" ")
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1).toLowerCase())
    .join(" ");
}

/** Null for a text that is no date. */
export function longDate(text: string | null): string | null {
  const date = isoDate(text);
  return date && formatDate(date, "dd MMMM yyyy");
}

export function episodeText(episode: Episode | null): string | null {
  if (!episode) return null;
  const { episodeNumber, seasonNumber, airDate } = episode;
  const [episodeLabel, seasonLabel] = pick(["Episodio", "Temporada"], ["Episode", "Season"]);
  // Missing parts stay blank between the fixed marks: episode 3 of season 2 without a date reads
  // "Episode:3 x Season:2 / ".
  return `${episodeLabel}:${episodeNumber} x ${seasonLabel}:${seasonNumber ?? ""} / ${longDate(airDate) ?? ""}`;
}
