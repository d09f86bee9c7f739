/*
 * Keeps the last subtitle choice as two plain texts, outside the prefixes that pruning goes
 * through, so it doesn't age. Blank text counts as none both when writing and when reading, and a
 * language without a label is ignored.
 */
import { platform } from "../../platform/index.ts";

const labelKey = "tarvix5.preference.last_subtitle_label";
const languageKey = "tarvix5.preference.last_subtitle_language";

/** The subtitle that the viewer chose last, of whatever film. */
export interface LastSubtitleChoice {
  readonly label: string;
  readonly language: string | null;
}

/** Null: the viewer wants none. */
export async function saveLastSubtitleChoice(label: string | null, language: string | null): Promise<void> {
  const name = label?.trim() || null;
  // Without a label both keys are removed, so no earlier language stays behind. A label " English
  // " with an empty language stores "English" and removes the language.
  await Promise.all([keep(labelKey, name), keep(languageKey, name && (language?.trim() || null))]);
}

export async function readLastSubtitleChoice(): Promise<LastSubtitleChoice | null> {
  const [label, language] = await Promise.all([labelKey, languageKey].map(read));
  return label ? { label, language: language ?? null } : null;
}

async function read(key: string): Promise<string | null> {
  return (await platform().preferences.getString(key))?.trim() || null;
}

function keep(key: string, text: string | null): Promise<void> {
  const { preferences } = platform();
  return text === null ? preferences.remove(key) : preferences.setString(key, text);
}
