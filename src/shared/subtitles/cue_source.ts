import type { SubtitleCue } from "../media_service/index.ts";
import type { TarvixSubtitle } from "./parse_subtitles.ts";

/** Where the lines and pictures of a track come from. */
export interface CueSource {
  /** All cues that may show at this time, as far as they are known. */
  around(timeMs: number): readonly SubtitleCue[];
  /** Called whenever more is known, until the answered function is called. */
  onMore(listener: () => void): () => void;
  /** Of cues at the same time only the first shows. */
  readonly showsOneAtATime?: boolean;
}

const none: SubtitleCue["pictures"] = [];

export function cuesOfText(subtitles: readonly TarvixSubtitle[]): CueSource {
  const cues = subtitles.map(
    ({ start, end, texts }): SubtitleCue => ({ startMs: start, endMs: end, text: texts.join("\n"), pictures: none }),
  );
  return { around: () => cues, onMore: () => () => {}, showsOneAtATime: true };
}
