/** "01:05" or "01:02:05"; with `hasHours` always the latter. */
export function formatDuration(milliseconds: number, hasHours = false): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  // 3,725,000 ms gives 1, 2 and 5, so "01:02:05"; 65,000 ms loses its zero hour and gives "01:05".
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  if (parts[0] === 0 && !hasHours) parts.shift();
  return parts.map((part) => String(part).padStart(2, "0")).join(":");
}
