import { plainCueText } from "../../../shared/subtitles/cue_text.ts";
import type { TarvixSubtitle } from "../../../shared/subtitles/parse_subtitles.ts";
import { positionOfSubtitle, type SubtitleSync } from "../../../shared/subtitles/subtitle_sync.ts";
import { formatDuration } from "../../controls/format_duration.ts";

/** The last cue that has begun at this position; 0 before the first. */
export function currentCueIndex(cues: readonly TarvixSubtitle[], position: number, sync: SubtitleSync): number {
  const next = cues.findIndex(({ start }) => position < positionOfSubtitle(start, sync));
  return Math.max(0, (next < 0 ? cues.length : next) - 1);
}

/** On one line, without marks such as <i>. */
export function cleanCueText({ texts }: TarvixSubtitle): string {
  return plainCueText(texts.join(" ")).replace(/\s+/g, " ").trim();
}

/** "01:05", and from an hour on "1:02:03". */
export function formatCueTime(milliseconds: number): string {
  return formatDuration(milliseconds).replace(/^0(?=\d:\d\d:)/, "");
}
