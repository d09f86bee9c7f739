/** What the labels and tags of tracks are understood as. */
export interface TrackLanguage {
  readonly code: string;
  /** In English. */
  readonly name: string;
}

const languages: readonly (readonly [code: string, name: string, writtenAs: string])[] = [
  ["en", "English", "en|eng|english|ingles|inglés"],
  ["es", "Spanish", "es|esp|spa|spanish|espanol|español"],
  ["es-419", "Latin Spanish", "lat|latin|latino|latina|latin spanish|latin american spanish|es-419"],
  ["fr", "French", "fr|fra|fre|french|francais|français"],
  ["pt", "Portuguese", "pt|por|portuguese|portugues|português"],
  ["de", "German", "de|deu|ger|german|deutsch"],
  ["it", "Italian", "it|ita|italian|italiano"],
  ["ja", "Japanese", "ja|jpn|japanese"],
  ["ko", "Korean", "ko|kor|korean"],
  ["zh", "Chinese", "zh|zho|chi|chinese"],
  ["ru", "Russian", "ru|rus|russian"],
];

const known = new Map(
  languages.flatMap(([code, name, writtenAs]) => writtenAs.split("|").map((text) => [text, { code, name }] as const)),
);

const unknown = new Set(["", "und", "unknown", "null", "mis", "mul", "zxx"]);

/** From a tag or a name, such as "spa", "pt_BR" or "Latino"; null for what is no known language. */
export function normaliseLanguage(text: string | null): TrackLanguage | null {
  const written = plain(text);
  return known.get(written) ?? known.get(written.split("-")[0]!.trim()) ?? null;
}

export function languageCodeOf(text: string | null): string | null {
  return normaliseLanguage(text)?.code ?? null;
}

/** A tag that keeps its region, "es-419" for "lat"; what isn't known stays as it is. */
export function languageTag(text: string): string {
  return known.get(plain(text))?.code ?? text;
}

/** "es" for "es-419", "spa" and "Spanish"; null for what tells no language. */
export function baseLanguage(tag: string | null): string | null {
  if (tag === null || unknown.has(plain(tag))) return null;
  try {
    return new Intl.Locale(languageTag(tag)).language;
  } catch {
    return null;
  }
}

function plain(text: string | null): string {
  return (text ?? "").trim().toLowerCase().replaceAll("_", "-").replace(/\s+/g, " ");
}
