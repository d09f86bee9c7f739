import { displayScale, displaySize } from "../../../ui_kit/index.ts";

/** The screen that pictures are made for. */
export interface Display {
  /** Device pixels. */
  readonly width: number;
  readonly height: number;
  /** Device pixels for each logical pixel. */
  readonly scale: number;
}

/** Null without a screen of a known size. */
export function currentDisplay(): Display | null {
  if (typeof window === "undefined") return null;
  const scale = displayScale();
  const { width, height } = displaySize();
  const isKnown = width * height * scale > 0;
  return isKnown ? { width: width * scale, height: height * scale, scale } : null;
}
