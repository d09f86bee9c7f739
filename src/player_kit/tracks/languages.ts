import { languageTag } from "../../shared/languages/read_language.ts";

/** What the labels and tags of tracks are understood as. */
export interface TrackLanguage {
  readonly code: string;
  /** In English. */
  readonly name: string;
}

const englishNames = new Intl.DisplayNames("en", { type: "language", style: "short", languageDisplay: "standard" });

/** From a tag or a name, such as "spa", "pt_BR" or "Latino"; null for what is no known language. */
export function normaliseLanguage(text: string | null): TrackLanguage | null {
  const code = languageTag(text);
  if (!code) return null;
  // Stored choices carry this name
  return { code, name: code === "es-419" ? "Latin Spanish" : englishNames.of(code)! };
}
