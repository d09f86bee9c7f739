/** Those that films have sounds and subtitles in. */
const usualLanguages = new Set(
  `ar bg bn ca cs da de el en es et eu fa fi fil fr gl he hi hr hu id is it ja ko lt lv mk ml ms nb nl no pl pt ro ru
   sk sl sq sr sv ta te th tr uk ur vi yue zh`.split(/\s+/),
);
/** With a name of their own, such as "Brazilian Portuguese". */
const speeches = "en-CA en-GB en-US es-419 es-ES es-MX fr-CA nl-BE pt-BR pt-PT zh-Hans zh-Hant";
const regions = "419 AR AU BE BR CA CH CL CN CO ES FR GB HK MX PE PT SG TW US";

/** What no standard knows, but the names of tracks and files are full of. */
const otherWords: Readonly<Record<string, string>> = {
  es: "esp",
  "es-419": "lat, latin, latino, latina, latin american, latam, latinoamerica, latinoamericano, latinoamericana",
  "es-ES": "castellano, castilian, espana, spain",
  "en-GB": "british",
  "pt-BR": "pob, ptbr, brazilian, brasileiro",
  fr: "vf",
  "fr-CA": "vfq, quebec, quebecois, quebecoise, canadian, canadiense, canadien, canadienne",
  "fr-FR": "vff, truefrench",
  ja: "jap, jp",
  zh: "mandarin",
  "und-Hans": "chs, simplified, simplificado",
  "und-Hant": "cht, traditional, tradicional",
};

/** Nothing known, many, none, and what marks subtitles for the deaf. */
const noLanguages = ["und", "mul", "zxx", "sdh"];
const englishNames = new Intl.DisplayNames("en", { type: "language", fallback: "none" });
const longestName = 256;
let phrases: ReadonlyMap<string, string> | null = null;

/** Of words in their plain form; "und-BR" where they name a country or a script alone. Null for any others. */
export function tagOfWords(words: string): string | null {
  phrases ??= readPhrases();
  const tag = phrases.get(words);
  if (tag) return tag;
  // "简英" has both
  return /[简簡]/.test(words) ? "zh-Hans" : words.includes("繁") ? "zh-Hant" : null;
}

/** "es" for "spa"; null for what names no language. */
export function tagOfCode(code: string): string | null {
  // Nobody films in Latin
  if (code.toLowerCase() === "lat") return "es-419";
  try {
    const tag = Intl.getCanonicalLocales(code)[0]!;
    const { language } = new Intl.Locale(tag);
    return englishNames.of(language) && !noLanguages.includes(language) ? tag : null;
  } catch {
    return null;
  }
}

/** Like `tagOfCode`, for words that may be none: only languages that films usually come in. */
export function tagOfUsualCode(code: string): string | null {
  const tag = tagOfCode(code);
  return tag && usualLanguages.has(new Intl.Locale(tag).language) ? tag : null;
}

/** In lower case, and Latin letters without their accents. Of a text that is longer than any name, its beginning. */
export function plainWords(text: string): string {
  // A letter with thousands of accents takes minutes to normalise
  const letters = text
    .slice(0, longestName)
    .normalize("NFD")
    .replace(/(?<=[a-z])\p{M}+/giu, "");
  return letters.normalize("NFC").toLowerCase();
}

/** The names of languages and countries in English, in Spanish and in the language itself. */
function readPhrases(): ReadonlyMap<string, string> {
  const found = new Map<string, string>();
  const add = (name: string | undefined, tag: string) => {
    const words = plainWords(name ?? "").match(/[\p{L}\p{M}\p{N}]+/gu);
    if (words && !found.has(words.join(" "))) found.set(words.join(" "), tag);
  };
  for (const [tag, words] of Object.entries(otherWords)) for (const word of words.split(", ")) add(word, tag);
  for (const tag of [...usualLanguages, ...speeches.split(" ")]) {
    for (const locale of ["en", "es", tag]) add(new Intl.DisplayNames(locale, { type: "language" }).of(tag), tag);
  }
  for (const region of regions.split(" ")) {
    for (const locale of ["en", "es", "fr", "pt", "zh"]) {
      for (const style of ["short", "long"] as const) {
        add(new Intl.DisplayNames(locale, { type: "region", style }).of(region), `und-${region}`);
      }
    }
  }
  return found;
}
