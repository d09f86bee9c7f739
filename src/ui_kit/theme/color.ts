/** Red, green and blue from 0 to 1. */
export type Rgb = readonly [number, number, number];

export const black: Rgb = [0, 0, 0];
export const white: Rgb = [1, 1, 1];

const ink = parseColor("#10101A");

/** Reads "#RRGGBB". */
export function parseColor(text: string): Rgb {
  const value = Number.parseInt(text.slice(1), 16);
  return [(value >> 16) / 255, ((value >> 8) & 255) / 255, (value & 255) / 255];
}

/** Writes "#RRGGBB". */
export function colorText(color: Rgb): string {
  const digits = color.map((channel) =>
    Math.round(channel * 255)
      .toString(16)
      .padStart(2, "0"),
  );
  return `#${digits.join("")}`.toUpperCase();
}

/** The opaque colour as one number, alpha first, as platform channels take it. */
export function argbOf(text: string): number {
  return 0xff000000 + Number.parseInt(text.slice(1), 16);
}

export function mix(a: Rgb, b: Rgb, share: number): Rgb {
  const channel = (i: 0 | 1 | 2) => Math.min(1, Math.max(0, a[i] + (b[i] - a[i]) * share));
  return [channel(0), channel(1), channel(2)];
}

/** Relative luminance as WCAG defines it. */
export function luminance(color: Rgb): number {
  const linear = (channel: number) => (channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4);
  return 0.2126 * linear(color[0]) + 0.7152 * linear(color[1]) + 0.0722 * linear(color[2]);
}

/** From 1 to 21. */
export function contrastRatio(a: string, b: string): number {
  const [low, high] = [luminance(parseColor(a)), luminance(parseColor(b))].sort((x, y) => x - y) as [number, number];
  return (high + 0.05) / (low + 0.05);
}

export function contrastingTextColor(background: Rgb): Rgb {
  return luminance(background) > 0.45 ? ink : white;
}
