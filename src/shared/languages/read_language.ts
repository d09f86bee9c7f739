import { plainWords, tagOfCode, tagOfUsualCode, tagOfWords } from "./language_words.ts";

interface Word {
  /** In its plain form. */
  readonly text: string;
  readonly start: number;
  readonly end: number;
}

interface NamedTag {
  readonly tag: string;
  /** The first of its words, and the one after its last. */
  readonly from: number;
  readonly to: number;
}

/** Where they speak otherwise than in all other countries of the language. */
const ownSpeech: Readonly<Record<string, string>> = { es: "ES", fr: "CA", pt: "BR" };
const longestPhrase = 4;
/** Each is looked up, and a film may name a track with megabytes. */
const mostWords = 128;
/** After the language in the name of a file: what kind of subtitle it is, or its number. */
const furtherMarks = /^(forced|forzados?|sdh|cc|full|\d{1,2})$/;
/** Ron, Dan and May are languages too. */
const folderOfUser = /^(?:[a-z]:)?[\\/](?:home|users)[\\/][^\\/]*/i;

/** A tag or a name as a tag: "es" for "spa", "pt-BR" for "pt_br" and "Português (Brasil)". Null for what is more, or none. */
export function languageTag(text: string | null): string | null {
  const written = (text ?? "").trim().replaceAll("_", "-");
  const { language, rest } = splitLabel(written);
  return (
    (/^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i.test(written) ? tagOfCode(written) : null) ?? (rest === "" ? language : null)
  );
}

/**
 * The language in the label of a track, and what it says besides: "SDH" for "English (SDH)". `known`: the language that
 * the track has for certain, of which the label may name the country.
 */
export function splitLabel(
  label: string,
  known: string | null = null,
): { readonly language: string | null; readonly rest: string } {
  const whole = tagOfUsualCode(asCode(label));
  if (whole && (!known || isSameLanguage(whole, known)))
    return { language: known && isOpen(whole) ? known : whole, rest: "" };
  const words = wordsOf(label);
  let named = findTags(words, tagOfWords);
  if (named.length === 0) named = findTags(words, (word) => (word.length === 3 ? tagOfUsualCode(word) : null));
  const first = known ?? named.find(({ tag }) => !isPlace(tag))?.tag ?? (named[0] && withLanguage(named[0].tag));
  if (!first) return { language: null, rest: label.trim() };
  const own = named.filter(({ tag }) => isPlace(tag) || isSameLanguage(tag, first));
  const exact = isOpen(first) ? own.find(({ tag }) => !isOpen(tag))?.tag : undefined;
  return { language: exact?.replace(/^[a-z]+/, baseLanguage(first)!) ?? first, rest: without(label, words, own) };
}

/**
 * By its last words, as the others may belong to a title: "pt-BR" for "Film.2020.pt-BR.forced.srt". Else by those of the two
 * folders above it.
 */
export function languageOfFileName(path: string): string | null {
  const names = path
    .replace(folderOfUser, "")
    .replace(/\.[^.\\/]*$/, "")
    .split(/[\\/]/)
    .slice(-3)
    .reverse();
  return names.map(languageAtEnd).find((tag) => tag !== null) ?? null;
}

function languageAtEnd(whole: string): string | null {
  // No more words than are read
  const name = whole.slice(-2 * mostWords);
  const words = wordsOf(name);
  while (words.length > 1 && furtherMarks.test(words.at(-1)!.text)) words.pop();
  // For the hearing impaired, unless it is Hindi
  if (words.at(-1)?.text === "hi" && tagOfUsualCode(words.at(-2)?.text ?? "")) words.pop();
  const [before, last] = [words.at(-2), words.at(-1)];
  if (!last) return null;
  const isJoined = before && /^[-_]$/.test(name.slice(before.end, last.start));
  const code = tagOfUsualCode(last.text);
  const both = before && (isJoined || !code) ? tagOfUsualCode(`${before.text}-${last.text}`) : null;
  if (both) return both;
  const named = findTags(words, tagOfWords).reverse();
  const beforeLast = named.find(({ to }) => to === words.length - 1);
  if (code) return withSpeechBefore(code, beforeLast);
  let from = words.length;
  for (const found of named) if (found.to === from) from = found.from;
  const isLanguage = named.some((found) => found.from >= from && !isCountry(found.tag));
  return isLanguage ? splitLabel(name.slice(words[from]!.start, last.end)).language : null;
}

/** "pt-BR" for "pt" after "Brazilian". A mere country may be the end of a title. */
function withSpeechBefore(code: string, before: NamedTag | undefined): string {
  const tag = before?.tag.replace("und", code) ?? code;
  const isSpeech = isOpen(code) && !isOpen(tag) && !isCountry(before!.tag) && isSameLanguage(tag, code);
  return isSpeech ? tag : code;
}

/** As tags are written, if it is one. */
function asCode(text: string): string {
  const code = text.trim().replaceAll("_", "-");
  return /^[a-z]{2,3}(-[a-z0-9]{2,8})*$/i.test(code) ? code : "";
}

/** "es" for "es-419". Norwegian has a code of its own for the way in which nearly all of it is written. */
export function baseLanguage(tag: string): string {
  const { language } = new Intl.Locale(tag);
  return language === "nb" ? "no" : language;
}

export function isSameLanguage(a: string, b: string): boolean {
  return baseLanguage(a) === baseLanguage(b);
}

/** Whether two tags mean the speech or script of the same place; "open" where one of them doesn't tell. */
export function compareSpeech(a: string | null, b: string | null): "same" | "different" | "open" {
  const [one, other] = [a, b].map((tag) => tag && speechOf(tag));
  if (!one || !other) return "open";
  return one === other ? "same" : "different";
}

function speechOf(tag: string): string | null {
  if (isOpen(tag)) return null;
  const locale = new Intl.Locale(tag);
  const { language, region } = locale;
  if (language === "zh") return locale.maximize().script!;
  const ownRegion = ownSpeech[language];
  return ownRegion ? String(region === ownRegion) : (locale.script ?? region ?? null);
}

/** Without a country or a script. */
export function isOpen(tag: string): boolean {
  return !tag.includes("-");
}

function isCountry(tag: string): boolean {
  return /^und-([A-Z]{2}|\d+)$/.test(tag);
}

/** A country or a script, whatever the language. */
function isPlace(tag: string): boolean {
  return tag.startsWith("und-");
}

function withLanguage(tag: string): string {
  return tag.replace(/^und/, new Intl.Locale(tag).maximize().language);
}

/** The first of them. */
function wordsOf(text: string): Word[] {
  const words: Word[] = [];
  for (const { 0: word, index: start } of text.matchAll(/[\p{L}\p{M}\p{N}]+/gu)) {
    if (words.length === mostWords) break;
    words.push({ text: plainWords(word), start, end: start + word.length });
  }
  return words;
}

/** The longest phrases that name something, from the first word on. */
function findTags(words: readonly Word[], tagOf: (phrase: string) => string | null): NamedTag[] {
  const found: NamedTag[] = [];
  for (let from = 0; from < words.length; from++) {
    for (let to = Math.min(words.length, from + longestPhrase); to > from; to--) {
      const phrase = words.slice(from, to).map(({ text }) => text);
      const tag = tagOf(phrase.join(" "));
      if (!tag) continue;
      found.push({ tag, from, to });
      from = to - 1;
      break;
    }
  }
  return found;
}

function without(label: string, words: readonly Word[], named: readonly NamedTag[]): string {
  let rest = "";
  let at = 0;
  for (const { from, to } of named) {
    rest += label.slice(at, words[from]!.start);
    at = words[to - 1]!.end;
  }
  rest = `${rest}${label.slice(at)}`.replace(/[([（［]\s*[)\]）］]/g, " ").replace(/\s+/g, " ");
  rest = rest.replace(/^[\s\-–—·:,/|)\]）］]+/, "").replace(/(?<![\s\-–—·:,/|([（［])[\s\-–—·:,/|([（［]+$/, "");
  return /^[([]([^()[\]]*)[)\]]$/.exec(rest)?.[1] ?? rest;
}
