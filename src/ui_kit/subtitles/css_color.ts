/**
 * Turns an ARGB number, even a negative one, into a CSS colour: 0x33FF0000 gives `rgb(255 0 0 /
 * 0.2)`.
 */
export function cssColor(argb: number): string {
  const value = argb >>> 0;
  return `rgb(${(value >> 16) & 255} ${(value >> 8) & 255} ${value & 255} / ${(value >>> 24) / 255})`;
}
