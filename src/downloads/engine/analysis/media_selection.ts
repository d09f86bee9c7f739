/*
 * Keeps the choice of tracks for a download, turns it into JSON and back, and applies it to the
 * tracks of an analysis. A choice is held as ids and labels side by side: ids are tried first, and
 * a label helps when its track wasn't found that way. A video is needed, so its choice falls back
 * to the first track; sounds and subtitles that aren't found are left out.
 */
import { listOrEmpty, objectOrEmpty, textOr } from "../../../shared/json/value_or_default.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import type { MediaTrack } from "./media_analysis.ts";

/** What the user chose. The labels find the tracks again when a later analysis gives them other ids. */
export interface MediaTrackSelection {
  readonly videoId: string;
  readonly videoLabel: string;
  readonly audioIds: ReadonlySet<string>;
  readonly audioLabels: readonly string[];
  readonly subtitleIds: ReadonlySet<string>;
  readonly subtitleLabels: readonly string[];
}

/**
 * The sets become lists because JSON would write a set as an empty object.
 */
export function selectionToJson(selection: MediaTrackSelection): Record<string, unknown> {
  const { videoId, videoLabel, audioIds, audioLabels, subtitleIds, subtitleLabels } = selection;
  const ids = { audioIds: [...audioIds], audioLabels, subtitleIds: [...subtitleIds], subtitleLabels };
  return { videoId, videoLabel, ...ids };
}

/**
 * List entries that are no strings are dropped, so a damaged one doesn't spoil the others.
 */
export function selectionFromJson(value: unknown): MediaTrackSelection {
  const json = objectOrEmpty(value);
  const texts = (list: unknown) => listOrEmpty(list).filter((text) => typeof text === "string");
  return {
    videoId: textOr(json.videoId, ""),
    videoLabel: textOr(json.videoLabel, ""),
    audioIds: new Set(texts(json.audioIds)),
    audioLabels: texts(json.audioLabels),
    subtitleIds: new Set(texts(json.subtitleIds)),
    subtitleLabels: texts(json.subtitleLabels),
  };
}

/**
 * An empty list of tracks is the one case that fails.
 */
export function selectVideoTrack(tracks: readonly MediaTrack[], id: string, label: string): MediaTrack {
  const track = tracks.find((each) => each.id === id) ?? tracks.find((each) => each.label === label) ?? tracks[0];
  if (track) return track;
  throw new UnsupportedMediaSourceException(
    "No hay una pista de video seleccionable.",
    "There is no video track to choose.",
  );
}

/** Those with the ids in the order of the analysis, then for each label that none of them has the first track with it. */
export function selectTracks(
  tracks: readonly MediaTrack[],
  ids: ReadonlySet<string>,
  labels: readonly string[],
): MediaTrack[] {
  const chosen = new Set(tracks.filter((track) => ids.has(track.id)));
  for (const label of labels) {
    // A track chosen by its id also settles its label: with the id of "Voz" and the labels "Voz"
    // and "Otra", just "Otra" is searched for. A label without a track is passed over.
    const isFound = [...chosen].some((each) => each.label === label);
    const track = isFound ? null : tracks.find((each) => each.label === label);
    if (track) chosen.add(track);
  }
  return [...chosen];
}
