import { readTimingLine } from "./subtitle_times.ts";
import { formatSrtTimestamp } from "./write_srt.ts";

/**
 * One WebVTT text of the pieces that a server sends. Each of them has a beginning of its own, and a line that lasts into
 * the next piece stands in both. Null when they are something else.
 */
export function joinSubtitles(pieces: readonly string[]): string | null {
  if (!/^\uFEFF?WEBVTT/.test(pieces[0] ?? "")) return null;
  const seen = new Set<string>();
  let firstOffset: number | null = null;
  for (const piece of pieces) {
    const blocks = piece
      .replace(/^\uFEFF/, "")
      .replaceAll("\r\n", "\n")
      .split(/\n{2,}/);
    const head = blocks[0]!.startsWith("WEBVTT") ? blocks.shift()! : "";
    const offset = offsetOf(head);
    firstOffset ??= offset;
    for (const block of blocks) if (block.trim() !== "") seen.add(moved(block.trim(), offset - firstOffset));
  }
  return `WEBVTT\n\n${[...seen].join("\n\n")}\n`;
}

/** Milliseconds from the times of a piece to those of the film, as its head gives them. */
function offsetOf(head: string): number {
  const clock = /X-TIMESTAMP-MAP=(.*)/.exec(head)?.[1] ?? "";
  const ticks = /MPEGTS:(\d+)/.exec(clock);
  const local = /LOCAL:([\d:.]+)/.exec(clock);
  const start = local ? (readTimingLine(`${local[1]} --> ${local[1]}`)?.start ?? 0) : 0;
  return ticks ? Number(ticks[1]) / 90 - start : 0;
}

function moved(block: string, byMs: number): string {
  if (Math.abs(byMs) < 1) return block;
  return block.replace(/^(\S+)( +--> +)(\S+)/m, (line, _start, arrow, _end) => {
    const times = readTimingLine(line);
    if (!times) return line;
    const written = (time: number) => formatSrtTimestamp(Math.round(time + byMs)).replace(",", ".");
    return `${written(times.start)}${arrow}${written(times.end)}`;
  });
}
