/** "01:02:05", without parts of a second. */
export function transportTime(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  // 3,725,900 ms are 3725 whole seconds and give 1, 2 and 5; hours aren't wrapped at a day.
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  return parts.map((part) => String(part).padStart(2, "0")).join(":");
}

/** In milliseconds; 0 for whatever is no time. */
export function readTransportTime(text: string | null): number {
  const parts = (text ?? "").split(":");
  if (parts.length !== 3) return 0;
  // A part that is no number counts as 0, so "x:01:02.5" still gives 62,500 ms.
  const [hours = 0, minutes = 0, seconds = 0] = parts.map((part) => Number.parseFloat(part) || 0);
  return Math.trunc(hours) * 3_600_000 + Math.trunc(minutes) * 60_000 + Math.round(seconds * 1000);
}
