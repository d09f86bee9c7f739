import { compareSpeech, isSameLanguage, languageTag } from "../../shared/languages/read_language.ts";
import { languageOfTrack } from "../../shared/subtitles/language_of_track.ts";
import { labelForMatch } from "../sources/episode_names.ts";
import { kindOfTrack } from "./track_kinds.ts";
import { bracketOf } from "./track_labels.ts";

/** What is known of a sound or subtitle, in a player or on a receiver. */
export interface KnownTrack {
  readonly label?: string | null;
  readonly language?: string | null;
  readonly forced?: boolean;
  /** Its place in the film; none for what was chosen for another one. */
  readonly index?: number | null;
}

/**
 * The track that stands for one chosen before, here or in another film: in the same language, and of those the one from
 * the same country, else the most alike. Undefined when there is none: what is forced or comments on the film only ever
 * stands for its like.
 */
export function closestTrack<T extends KnownTrack>(tracks: readonly T[], wanted: KnownTrack): T | undefined {
  const chosen = describe(wanted);
  const described = tracks.map((track) => ({ track, ...describe(track) }));
  type Described = (typeof described)[number];
  const isNamedAlike = ({ name }: Described) => name !== "" && name === chosen.name;
  const isInSamePlace = ({ track }: Described) => track.index != null && track.index === wanted.index;
  const isOfKind = ({ kind }: Described) => kind === chosen.kind;

  let left = described.filter((track) => {
    if (!isOfKind(track) && (track.kind === "forced" || track.kind === "commentary")) return false;
    if (!track.language || !chosen.language) return isNamedAlike(track) || isInSamePlace(track);
    return isSameLanguage(track.language, chosen.language);
  });
  const prefer = (isPreferred: (track: Described) => boolean) => {
    const preferred = left.filter(isPreferred);
    if (preferred.length > 0) left = preferred;
  };
  const speechOf = ({ language }: Described) => compareSpeech(language, chosen.language);
  if (chosen.kind === "forced" || chosen.kind === "commentary") prefer(isOfKind);
  prefer((track) => speechOf(track) !== "different");
  prefer((track) => speechOf(track) === "same");
  prefer(isOfKind);
  prefer(isNamedAlike);
  prefer(({ language }) => language === chosen.language);
  prefer(isInSamePlace);
  return left[0]?.track;
}

function describe({ label = null, language = null, forced }: KnownTrack) {
  // The menus add the language in brackets
  const bracket = bracketOf(label);
  const added = bracket && languageTag(bracket.content);
  const name = (added ? bracket.before : label) ?? "";
  return {
    language: languageOfTrack(language, name) ?? added,
    kind: kindOfTrack(name, forced),
    name: labelForMatch(name),
  };
}
