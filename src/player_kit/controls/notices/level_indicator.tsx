/*
 * Shows a level as an icon, a bar and a percentage. The bar is scaled by the raw level, so that
 * has to lie within 0 and 1.
 */
import { BrightnessIcon, VolumeHighIcon, VolumeLowIcon, VolumeOffIcon } from "../../../ui_kit/index.ts";
import "./level_indicator.css";

export type LevelKind = "brightness" | "volume";

interface LevelIndicatorProps {
  readonly kind: LevelKind;
  /** 0 to 1. */
  readonly level: number;
}

/** While it is being changed. */
export function LevelIndicator({ kind, level }: LevelIndicatorProps) {
  const Glyph = kind === "brightness" ? BrightnessIcon : volumeIcon(level);
  return (
    <div class="level" role="status">
      <Glyph size={20} aria-hidden="true" />
      <span class="level__track">
        <span style={{ transform: `scaleX(${level})` }} />
      </span>
      <b>{Math.round(level * 100)}</b>
    </div>
  );
}

export function volumeIcon(volume: number) {
  // Only exactly 0 looks muted: 0.004 still gets the low icon though the number reads 0, and 0.5
  // already gets the high one.
  return volume === 0 ? VolumeOffIcon : volume < 0.5 ? VolumeLowIcon : VolumeHighIcon;
}
