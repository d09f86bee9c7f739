import { languageTag, splitLabel } from "../../shared/languages/read_language.ts";
import { isSubtitleFileName } from "../../shared/subtitles/files/subtitle_file_names.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import { appStrings, pick } from "../../ui_kit/index.ts";
import { bracketOf, isMarkedForced, withoutForcedMark } from "./track_labels.ts";

/** "Portugués de Brasil" for "pt-BR", "por-BR" or "brazilian", in the application's language; null for what is no language. */
export function languageName(code: string | null): string | null {
  const tag = languageTag(code);
  if (!tag) return null;
  // English calls it "Portuguese (Brazil)", which stands beside "Portuguese" in a list
  const languageDisplay = pick("dialect", "standard");
  const names = new Intl.DisplayNames(appStrings().languageCode, { type: "language", style: "short", languageDisplay });
  const name = names.of(tag)!;
  return name[0]!.toUpperCase() + name.slice(1);
}

/** A track as the viewer reads it: its language in the application's language, and what its label says besides. */
export function trackNames(label: string | null, language: string | null) {
  const bracket = bracketOf(label);
  const added = bracket && languageTag(bracket.content);
  const name = (added ? bracket.before : label) ?? "";
  const tag = languageOfTrack(added ?? language, name);
  const rest = isSubtitleFileName(name) ? name : splitLabel(name, tag).rest;
  // Given to those without a name of their own
  const detail = tag && /^(audio|subtítulo|subtitle) \d+$/i.test(rest) ? "" : rest;
  return { name: languageName(tag), detail: detail || null };
}

/** Tracks of which nothing different is known are numbered. */
export function numberAlike<T extends { readonly label: string; readonly detail?: string | null }>(
  choices: readonly T[],
): T[] {
  const counts = new Map<string, number>();
  return choices.map((choice) => {
    const text = `${choice.label}\n${choice.detail ?? ""}`;
    const count = (counts.get(text) ?? 0) + 1;
    counts.set(text, count);
    return count === 1 ? choice : { ...choice, label: `${choice.label} ${count}` };
  });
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
  const further = detail && withoutForcedMark(detail);
  const text = (isNamed ? [detail] : [name, further]).filter(Boolean).join(" · ");
  if (text === "") return detail;
  return `${text}${forced || isMarkedForced(detail) ? pick(" (forzados)", " (forced)") : ""}`;
}
