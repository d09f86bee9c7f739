import { countryNames, genreNames, type Language, type Text, textOf } from "../catalogue/names.ts";
import { titles } from "../catalogue/titles.ts";
import { captionLines } from "../media/subtitles.ts";
import { commonWords } from "./words.ts";

const phrases: readonly Text[] = [
  ...captionLines,
  ...titles.flatMap((title) => [title.title, title.tagline, title.overview]),
  ...[...Object.values(genreNames), ...Object.values(countryNames)].map(textOf),
];

const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\d'’]+/gu) ?? [];
/** Case and punctuation make no difference. */
const keyOf = (text: string) => wordsIn(text).join(" ");

/** From the other language into this one; of several meanings the first counts. */
function dictionaryInto(language: Language, entries: readonly Text[]): ReadonlyMap<string, string> {
  const from = language === "es" ? "en" : "es";
  return new Map(entries.toReversed().map((entry) => [keyOf(entry[from]), entry[language]]));
}
const knownPhrases = { es: dictionaryInto("es", phrases), en: dictionaryInto("en", phrases) };
const knownWords = { es: dictionaryInto("es", commonWords), en: dictionaryInto("en", commonWords) };

const vocabularyOf = (language: Language) =>
  new Set([...phrases, ...commonWords].flatMap((entry) => wordsIn(entry[language])));
const vocabulary = { es: vocabularyOf("es"), en: vocabularyOf("en") };

/** The language that more of the words belong to. */
export function languageOfText(text: string): Language {
  const words = wordsIn(text);
  const count = (language: Language) => words.filter((word) => vocabulary[language].has(word)).length;
  return count("en") > count("es") ? "en" : "es";
}

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1);

function translateSentence(sentence: string, into: Language): string {
  const phrase = knownPhrases[into].get(keyOf(sentence));
  if (phrase) return phrase;
  const text = sentence.replace(/[\p{L}'’]+/gu, (word) => {
    const found = knownWords[into].get(word.toLowerCase()) ?? word;
    return /^\p{Lu}/u.test(word) ? capital(found) : found;
  });
  // Only Spanish says at the beginning that a question or a call follows.
  if (into === "en") return text.replace(/[¿¡]/g, "");
  const ending = /[?!]$/.exec(text.trim())?.[0];
  return ending ? text.replace(/[\p{L}\d]/u, `${ending === "?" ? "¿" : "¡"}$&`) : text;
}

/**
 * What the sample's own texts say in both languages is translated as they say it, anything else word by word. Marks such
 * as "<i>" stay where they are.
 */
export function translateLine(line: string, into: Language): string {
  return line
    .split(/(\s*(?:<[^>]*>|·)\s*)/)
    .map((part, index) => {
      if (index % 2 === 1 || keyOf(part) === "") return part;
      const whole = knownPhrases[into].get(keyOf(part));
      if (whole) return whole;
      return part
        .split(/(?<=[.!?…])\s+/)
        .map((sentence) => translateSentence(sentence, into))
        .join(" ");
    })
    .join("");
}
