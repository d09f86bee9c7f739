/*
 * Writes cues as SRT text with a sync already applied to their times, and builds the name under
 * which such a file is saved. Players that know nothing of the sync can then show it in step.
 */
import { cleanFileName } from "../../shared/clean_file_name.ts";
import type { TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import { positionOfSubtitle, type SubtitleSync } from "../../shared/subtitles/subtitle_sync.ts";
import { formatSrtTimestamp } from "../../shared/subtitles/write_srt.ts";

/** The cues at the times at which they show; those that would end before the film begins are left out. */
export function writeSyncedSrt(cues: readonly TarvixSubtitle[], sync: SubtitleSync): string {
  const blocks: string[] = [];
  for (const { start, end, texts } of cues) {
    const shownUntil = positionOfSubtitle(end, sync);
    const lines = texts.map((line) => line.trim()).filter((line) => line !== "");
    // The end decides, so a cue that is under way when the film begins is kept.
    if (shownUntil <= 0 || lines.length === 0) continue;
    const times = [positionOfSubtitle(start, sync), shownUntil].map(formatSrtTimestamp).join(" --> ");
    // Numbered by what was written, so skipped cues leave no gap.
    blocks.push(`${blocks.length + 1}\n${times}\n${lines.join("\n")}\n\n`);
  }
  return blocks.join("");
}

/** "Film.English.synced.srt". */
export function syncedSubtitleFileName(subtitle: string | null, title: string | null): string {
  // `||` also catches a title of which cleaning leaves nothing.
  const parts = [cleanFileName(title ?? "") || "subtitle", cleanFileName(subtitle ?? ""), "synced"];
  return `${parts.filter((part) => part !== "").join(".")}.srt`;
}
