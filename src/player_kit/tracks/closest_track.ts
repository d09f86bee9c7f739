import { labelForMatch } from "../sources/episode_names.ts";
import { baseLanguage, languageTag, normaliseLanguage } from "./languages.ts";
import { subtitleChoiceScore, variantOfLabel } from "./subtitle_matching.ts";
import { bracketOf, isMarkedForced } from "./track_labels.ts";

/** What is known of a sound or subtitle, in a player or on a receiver. */
export interface KnownTrack {
  readonly label?: string | null;
  readonly language?: string | null;
  readonly forced?: boolean;
  /** Its place in the film; none for what was chosen for another one. */
  readonly index?: number | null;
}

/**
 * The track that stands for one chosen before, here or in another film: in the same language, and of those the one of the
 * same name, else the most alike. A forced subtitle never stands for a normal one. Undefined when there is none.
 */
export function closestTrack<T extends KnownTrack>(tracks: readonly T[], wanted: KnownTrack): T | undefined {
  const language = languageOf(wanted);
  const name = nameOf(wanted);
  const isForced = isForcedTrack(wanted);
  const tag = languageTag(wanted.language ?? "").toLowerCase();
  const isNamedAlike = (track: T) => name !== "" && nameOf(track) === name;
  const isInSamePlace = ({ index }: T) => index != null && index === wanted.index;
  const isAlike = (track: T) => {
    const other = languageOf(track);
    return language !== null && other !== null ? other === language : isNamedAlike(track) || isInSamePlace(track);
  };

  let left = tracks.filter((track) => isAlike(track) && (isForced || !isForcedTrack(track)));
  const prefer = (isPreferred: (track: T) => boolean) => {
    const preferred = left.filter(isPreferred);
    if (preferred.length > 0) left = preferred;
  };
  prefer((track) => isForcedTrack(track) === isForced);
  prefer(isNamedAlike);
  const scores = new Map(left.map((track) => [track, likeness(wanted, track)]));
  const highest = Math.max(...scores.values());
  prefer((track) => scores.get(track) === highest);
  prefer((track) => tag !== "" && languageTag(track.language ?? "").toLowerCase() === tag);
  prefer(isInSamePlace);
  return left[0];
}

function likeness(wanted: KnownTrack, track: KnownTrack): number {
  const [a, b] = [wanted, track].map(({ label, language }) => ({
    label: label ?? "",
    language: language ? languageTag(language) : null,
  }));
  return subtitleChoiceScore(a!, b!.label, b!.language);
}

function languageOf({ language, label }: KnownTrack): string | null {
  return baseLanguage(language ?? null) ?? variantOfLabel(label ?? "")?.code ?? null;
}

/** Without the language that the menus add in brackets. */
function nameOf({ label }: KnownTrack): string {
  const bracket = bracketOf(label ?? null);
  const name = bracket && normaliseLanguage(bracket.content) ? bracket.before : (label ?? "");
  // Names in other letters than Latin have nothing left to compare
  return labelForMatch(name) || name.trim().toLowerCase();
}

function isForcedTrack({ forced, label }: KnownTrack): boolean {
  return forced || isMarkedForced(label ?? null);
}
