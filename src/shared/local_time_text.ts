/** A moment as the clock on the wall shows it: "2026-01-31T20:15:00.000", read back in the same time zone. */
export function localTimeText(timeMs: number): string {
  const offsetMs = new Date(timeMs).getTimezoneOffset() * 60_000;
  return new Date(timeMs - offsetMs).toISOString().slice(0, -1);
}

/** Also reads texts that name their zone. Null for anything else. */
export function timeOfText(text: unknown): number | null {
  const time = typeof text === "string" ? Date.parse(text) : Number.NaN;
  return Number.isNaN(time) ? null : time;
}
