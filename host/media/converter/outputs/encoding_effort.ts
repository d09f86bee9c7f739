import type { Stream } from "node-av/lib";

/** How much work the pictures are worth. */
export interface Effort {
  readonly preset: "superfast" | "ultrafast";
  readonly maxWidth: number;
  readonly maxHeight: number;
}

/** Each takes less work than the one before. */
const efforts: readonly Effort[] = [
  { preset: "superfast", maxWidth: 1920, maxHeight: 1080 },
  { preset: "ultrafast", maxWidth: 1920, maxHeight: 1080 },
  { preset: "ultrafast", maxWidth: 1280, maxHeight: 720 },
  { preset: "ultrafast", maxWidth: 854, maxHeight: 480 },
];

export const fullEffort = efforts[0]!;

/** Null when nothing takes less work. */
export function cheaperEffort(effort: Effort, stream: Stream): Effort | null {
  const isOther = (other: Effort) =>
    other.preset !== effort.preset || encodedSize(stream, other).width !== encodedSize(stream, effort).width;
  return efforts.slice(efforts.indexOf(effort) + 1).find(isOther) ?? null;
}

/** The size a picture is brought to before it is turned: its own, or what fits. Even, as encoders need it. */
export function encodedSize({ codecpar }: Stream, { maxWidth, maxHeight }: Effort): { width: number; height: number } {
  const { width, height } = codecpar;
  const scale = Math.min(1, maxWidth / width, maxHeight / height);
  const even = (length: number) => Math.max(2, Math.round((length * scale) / 2) * 2);
  return { width: even(width), height: even(height) };
}
