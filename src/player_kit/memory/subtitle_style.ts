import { platform } from "../../platform/index.ts";

const sizeKey = "tarvix5.subtitles.font_size";
const colorKey = "tarvix5.subtitles.font_color";
const smallest = 10;
const largest = 48;

/** Null: nothing usable is stored. `fontColor` is an ARGB number. */
export interface StoredSubtitleStyle {
  readonly fontSize: number | null;
  readonly fontColor: number | null;
}

/** For every film. `color`: an ARGB number; null keeps the one that is stored. */
export async function saveSubtitleStyle(color: number | null, fontSize: number): Promise<void> {
  if (!Number.isFinite(fontSize)) return;
  const { preferences } = platform();
  await Promise.all([
    preferences.setDouble(sizeKey, clamped(fontSize)),
    color === null ? null : preferences.setInt(colorKey, color),
  ]);
}

export async function loadSubtitleStyle(): Promise<StoredSubtitleStyle> {
  const { preferences } = platform();
  const [size, fontColor] = await Promise.all([preferences.getDouble(sizeKey), preferences.getInt(colorKey)]);
  return { fontSize: size === null || !Number.isFinite(size) ? null : clamped(size), fontColor };
}

function clamped(size: number): number {
  return Math.min(largest, Math.max(smallest, size));
}
