/** "1:05" or "1:02:05". */
export function timeText(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000));
  // 3,905,000 ms gives [1, 1, 5] after hours, minutes and seconds are split.
  const parts = [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60];
  // Minutes stay even at zero: 5000 ms reads "0:05".
  if (parts[0] === 0) parts.shift();
  return parts.map((part, place) => (place === 0 ? String(part) : String(part).padStart(2, "0"))).join(":");
}
