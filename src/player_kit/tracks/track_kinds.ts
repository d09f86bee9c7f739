import { isSubtitleFileName, withoutSubtitleExtension } from "../../shared/subtitles/files/subtitle_file_names.ts";
import { audienceMarks } from "../../shared/track_audience.ts";
import { isMarkedForced } from "./track_labels.ts";

/** Whom a sound or subtitle is for: everybody, those who miss a few foreign words, the deaf, or those who know the film. */
export type TrackKind = "normal" | "forced" | "deaf" | "commentary";

const { deaf: forTheDeaf, commentary } = audienceMarks;

/** The label may be the name of a file, which tells it at its end. */
export function kindOfTrack(label: string, forced = false): TrackKind {
  const isFile = isSubtitleFileName(label);
  const text = isFile
    ? (/(?<![^\s._-])[^\s._-]+[\s._-]+[^\s._-]+$/.exec(withoutSubtitleExtension(label))?.[0] ?? "")
    : label;
  if (forced || isMarkedForced(text)) return "forced";
  return commentary.test(text) ? "commentary" : forTheDeaf.test(text) ? "deaf" : "normal";
}
