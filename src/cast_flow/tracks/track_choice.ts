/*
 * Works out which audio track and subtitle are marked at first, and turns the marks that stand at
 * the end into a selection for the receiver. On the way in, a remembered preference is compared
 * with the offered tracks, and whatever it leaves open is filled from the film's own defaults. On
 * the way out, the marks are resolved against the same lists, so a subtitle index holds only for
 * the entries it was made with. Whether the preference matched at first must be passed on to the
 * second step, which decides from it about forgetting.
 */
import type { CastSubtitleTrack } from "../../cast/models/cast_media_request.ts";
import type { CastGatewayTrack } from "../../cast/models/cast_services.ts";
import { closestTrack } from "../../player_kit/tracks/closest_track.ts";
import type { CastSubtitleFile } from "../subtitles/subtitle_files.ts";
import { type CastTrackPreference, type NamedTrack, trackMatchesPreference } from "./track_preference.ts";

/** What is marked in the sheet. */
interface TrackMarks {
  /** Null: what the receiver plays by itself. */
  readonly audioTrackId: string | null;
  /** -1: none. */
  readonly subtitleIndex: number;
  readonly remember: boolean;
}

interface FirstTrackMarks extends TrackMarks {
  /** Everything that is remembered was offered. */
  readonly preferenceMatched: boolean;
}

/** What the receiver shall play, and what to remember of it. */
export interface CastTrackSelection {
  /** Files for the receiver; the chosen one is the default. */
  readonly subtitles: readonly CastSubtitleTrack[];
  readonly audioTrackId: string | null;
  /** A subtitle inside the film. */
  readonly hlsSubtitleTrackId: string | null;
  /** The film has subtitles, but none of them was chosen. */
  readonly disableHlsSubtitles: boolean;
  readonly preference: CastTrackPreference;
  readonly rememberPreference: boolean;
  /**
   * False together with `rememberPreference` when the old preference didn't fit this film and
   * nothing new is to be remembered.
   */
  readonly forgetPreference: boolean;
}

/** The last choice where it fits, else what the film suggests. */
export function firstTrackMarks(
  audioTracks: readonly CastGatewayTrack[],
  entries: readonly CastSubtitleFile[],
  preference: CastTrackPreference | null,
  areSubtitlesDoubtful = false,
): FirstTrackMarks {
  const suggested = {
    audioTrackId: audioTracks.find(({ isDefault }) => isDefault)?.id ?? null,
    subtitleIndex: suggestedSubtitle(entries, areSubtitlesDoubtful),
  };
  // Without a preference nothing can have matched, so leaving `remember` off later doesn't ask to
  // forget anything.
  if (!preference) return { ...suggested, remember: false, preferenceMatched: false };
  const audio = preferredAudio(audioTracks, preference);
  const subtitle = preferredSubtitle(entries, preference);
  const preferenceMatched = audio.isExact && subtitle.isExact;
  // Null is a real audio choice (automatic), so only undefined may fall back to the suggestion;
  // `??` would lose it. For subtitles `??` is enough, since "none" is -1.
  return {
    audioTrackId: audio.choice === undefined ? suggested.audioTrackId : audio.choice,
    subtitleIndex: subtitle.choice ?? suggested.subtitleIndex,
    remember: preferenceMatched,
    preferenceMatched,
  };
}

/**
 * Tries in this order: the last kept translation, a default among the separate files, a default
 * inside the film, then the first entry. Doubtful subtitles lose only that last step: two entries
 * without a default or kept translation give 0, or -1 when doubtful.
 */
function suggestedSubtitle(entries: readonly CastSubtitleFile[], areDoubtful: boolean): number {
  const kept = entries.findLastIndex(({ keptTranslation }) => keptTranslation);
  if (kept >= 0) return kept;
  const ownDefault = entries.findIndex(({ track, hlsTrackId }) => track.isDefault && hlsTrackId === null);
  if (ownDefault >= 0) return ownDefault;
  const hlsDefault = entries.findIndex(({ track }) => track.isDefault);
  return hlsDefault >= 0 ? hlsDefault : entries.length > 0 && !areDoubtful ? 0 : -1;
}

/** `choice`: undefined when nothing is like it. `isExact`: this is what was remembered, and no other stands for it. */
interface Preferred<T> {
  readonly choice: T | undefined;
  readonly isExact: boolean;
}

function preferredAudio(
  tracks: readonly CastGatewayTrack[],
  { automaticAudio, audioLabel: label, audioLanguage: language }: CastTrackPreference,
): Preferred<string | null> {
  if (automaticAudio) return { choice: null, isExact: true };
  const { choice, isExact } = preferredTrack(tracks, { label, language });
  return { choice: choice?.id, isExact };
}

function preferredSubtitle(
  entries: readonly CastSubtitleFile[],
  { subtitlesDisabled, subtitleLabel: label, subtitleLanguage: language }: CastTrackPreference,
): Preferred<number> {
  if (subtitlesDisabled) return { choice: -1, isExact: true };
  // Subtitles were wanted but no name is known: the suggestion decides, and this doesn't count as
  // a mismatch.
  if (label === null) return { choice: undefined, isExact: true };
  const tracks = entries.map(({ track }) => track);
  // Subtitles of another video are never picked by preference. Filtering shifts positions, so the
  // choice is looked up again in the full list: with [other, A, B], A is 0 in `own` but must be
  // returned as 1.
  const own = tracks.filter(({ isOfOtherVideo }) => !isOfOtherVideo);
  const { choice, isExact } = preferredTrack(own, { label, language });
  return { choice: choice && tracks.indexOf(choice), isExact };
}

/**
 * Exact matches, if there are any, are the only candidates; otherwise all tracks compete for the
 * closest one and `isExact` stays false, which keeps `remember` off at first.
 */
function preferredTrack<T extends NamedTrack>(tracks: readonly T[], wanted: NamedTrack): Preferred<T> {
  const exact = tracks.filter((track) => trackMatchesPreference(track, wanted));
  const isExact = exact.length > 0;
  return { choice: closestTrack(isExact ? exact : tracks, wanted), isExact };
}

export function trackSelection(
  audioTracks: readonly CastGatewayTrack[],
  entries: readonly CastSubtitleFile[],
  marks: TrackMarks,
  preferenceMatched: boolean,
): CastTrackSelection {
  const audio = audioTracks.find(({ id }) => id === marks.audioTrackId);
  // Index -1 reads as undefined, which below means that no subtitle was chosen.
  const chosen = entries[marks.subtitleIndex];
  const hlsSubtitleTrackId = chosen?.hlsTrackId ?? null;
  // With [film subtitle, file] and index 1, the file is sent as default and the film's subtitles
  // are disabled. With index 0 the file is still sent, but not as default, and the film subtitle's
  // id is set instead.
  return {
    subtitles: entries
      .filter(({ hlsTrackId }) => hlsTrackId === null)
      .map((entry) => ({ ...entry.track, isDefault: entry === chosen })),
    audioTrackId: marks.audioTrackId,
    hlsSubtitleTrackId,
    disableHlsSubtitles: hlsSubtitleTrackId === null && entries.some(({ hlsTrackId }) => hlsTrackId !== null),
    preference: {
      audioLabel: audio?.label ?? null,
      audioLanguage: audio?.language ?? null,
      automaticAudio: audio === undefined,
      subtitleLabel: chosen?.track.label ?? null,
      subtitleLanguage: chosen?.track.language ?? null,
      subtitlesDisabled: chosen === undefined,
    },
    rememberPreference: marks.remember,
    forgetPreference: preferenceMatched && !marks.remember,
  };
}
