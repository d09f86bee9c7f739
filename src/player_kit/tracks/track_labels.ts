import { normaliseLanguage, type TrackLanguage } from "./languages.ts";

/** Also "Forcé", after which no word boundary is seen. */
const forced = /(?<![\p{L}\p{N}])(?:forced|forzado|forzados|forzada|forzadas|forc[eé])(?!\p{L})/iu;
/** Of films in another language that is spoken all the same: what is written in the picture, and what is sung. */
const signsAndSongs = /(?<!\p{L})(?:signs? ?(?:&|and|\/|\+) ?songs?|songs? ?(?:&|and|\/|\+) ?signs?)(?!\p{L})/iu;

export function isMarkedForced(label: string | null): boolean {
  return forced.test(label ?? "") || signsAndSongs.test(label ?? "");
}

/** What else a label says. */
export function withoutForcedMark(label: string): string {
  return label.replace(forced, "").trim();
}

/** The part in brackets at the end of a label, and what stands before it. */
export function bracketOf(label: string | null): { readonly before: string; readonly content: string } | null {
  const text = (label ?? "").trimEnd();
  if (!text.endsWith("]")) return null;
  const start = text.indexOf("[", text.lastIndexOf("]", text.length - 2) + 1);
  const content = start < 0 ? "" : text.slice(start + 1, -1);
  if (content === "") return null;
  const before = text
    .slice(0, start)
    .trim()
    .replace(/[-–—·]$/, "");
  return { before: before.trim(), content };
}

/** The name and the language in a label such as "Latino - [lat]" or "English"; null when it names no language. */
export function labelLanguage(
  label: string | null,
): { readonly name: string; readonly language: TrackLanguage } | null {
  const bracket = bracketOf(label);
  const inBrackets = bracket && normaliseLanguage(bracket.content);
  if (inBrackets) return { name: bracket.before || inBrackets.name, language: inBrackets };
  const language = normaliseLanguage(label);
  return language && { name: language.name, language };
}

export function withLanguage(label: string, language: TrackLanguage | null): string {
  return language ? `${label} - [${language.name}]` : label;
}

/** What an engine reports of a text; "" counts as nothing. */
export function reportedText(value: unknown): string | null {
  return value == null ? null : String(value).trim() || null;
}

/** The index that an engine reports for a track, else the track's place in the list. */
export function reportedIndex(value: unknown, position: number): number {
  const index =
    typeof value === "number" ? Math.trunc(value) : /^\s*[-+]?\d+\s*$/.test(String(value)) ? Number(value) : position;
  return Number.isSafeInteger(index) ? index : position;
}
