import { plainWords } from "../../shared/languages/language_words.ts";

const episode = /\b(s\d{1,2} ?e\d{1,4}|\d{1,2}x\d{1,4}|(e|ep|episode|episodio|capitulo|cap|chapter) ?\d{1,4})\b/g;
const season = /\b(t|s|temp|temporada|season) ?\d{1,2}$/;

/** In plain lower-case words. */
export function foldForMatch(text: string): string {
  return text
    .toLowerCase()
    .replace(/[áàâäãéèêëíìîïóòôöõúùûüñç]/g, (letter) => letter.normalize("NFD")[0]!)
    .replace(/[^a-z0-9]+/g, " ")
    .trim();
}

/** The same for every episode of a series, and different for names in any letters. */
export function labelForMatch(text: string): string {
  const words = plainWords(text).replace(/[^\p{L}\p{M}\p{N}]+/gu, " ");
  return words.replace(episode, " ").trim().replace(/ +/g, " ");
}

/** What a series is remembered as, from the name of one of its episodes; null for any other name. */
export function seriesKeyOfName(name: string): string | null {
  const words = foldForMatch(name);
  const at = words.search(episode);
  const series = words.slice(0, Math.max(0, at)).trim().replace(season, "").trim();
  return series === "" ? null : `series:${series}`;
}
