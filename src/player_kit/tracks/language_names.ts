import { appStrings, pick } from "../../ui_kit/index.ts";
import { baseLanguage, languageTag } from "./languages.ts";
import { bracketOf, labelLanguage } from "./track_labels.ts";

/** "Español" for "es", "spa" or "spanish", in the application's language; null for what is no language. */
export function languageName(code: string | null): string | null {
  if (!code) return null;
  try {
    const names = new Intl.DisplayNames(appStrings().languageCode, { type: "language", fallback: "none" });
    const name = names.of(Intl.getCanonicalLocales(languageTag(code))[0]!);
    return name ? name[0]!.toUpperCase() + name.slice(1) : null;
  } catch {
    return null;
  }
}

/** A track as the viewer reads it: its language in the application's language, and what its label says besides. */
export function trackNames(label: string | null, language: string | null) {
  const inLabel = labelLanguage(label);
  const rest = (inLabel ? bracketOf(label)?.before : label) || null;
  // "Latino" in Spanish says which Spanish it is
  const inRest = inLabel && labelLanguage(rest)?.language;
  const saysItAgain = !!inRest && baseLanguage(inRest.code) === baseLanguage(inLabel.language.code);
  const code = saysItAgain && inRest.code.includes("-") ? inRest.code : (inLabel?.language.code ?? language);
  return { name: languageName(code), detail: saysItAgain ? null : rest };
}

interface SubtitleTrackNames {
  readonly label: string | null;
  readonly language: string | null;
  readonly forced: boolean;
}

/** A subtitle inside a film, on one line; null when nothing is known of it. */
export function subtitleTrackLabel({ label, language, forced }: SubtitleTrackNames): string | null {
  const { name, detail } = trackNames(label, language);
  const isNamed = name && detail?.toLowerCase().includes(name.toLowerCase());
  const text = (isNamed ? [detail] : [name, detail]).filter(Boolean).join(" · ");
  return text === "" ? null : `${text}${forced ? pick(" (forzados)", " (forced)") : ""}`;
}
