/** Milliseconds; the end may be missing. */
export interface ConvertedCue {
  readonly start: number;
  readonly end: number | null;
  readonly text: string;
}

const usualLength = 4000;

/** In the order of time. A cue without a usable end lasts until the next one, at most 4 s. */
export function writeConvertedCuesAsSrt(cues: readonly ConvertedCue[]): string {
  return cues
    .toSorted((a, b) => a.start - b.start)
    .map(({ start, end, text }, place, sorted) => {
      const next = sorted[place + 1]?.start ?? Number.POSITIVE_INFINITY;
      const usable =
        end !== null && end > start ? end : next > start && next < start + usualLength ? next : start + usualLength;
      return `${place + 1}\n${formatSrtTimestamp(start)} --> ${formatSrtTimestamp(usable)}\n${text}\n\n`;
    })
    .join("");
}

export function formatSrtTimestamp(milliseconds: number): string {
  const time = Math.max(0, milliseconds);
  const digits = (value: number, length = 2) => String(Math.trunc(value)).padStart(length, "0");
  const [hours, minutes, seconds] = [time / 3_600_000, (time / 60_000) % 60, (time / 1000) % 60];
  return `${digits(hours)}:${digits(minutes)}:${digits(seconds)},${digits(time % 1000, 3)}`;
}
