import { canSetVolume } from "../../browser_platform/media_engine/loudness.ts";
import type { LevelKind } from "./notices/level_indicator.tsx";

/** What a finger changes that moves up or down in this half of the picture; null: nothing. */
export function draggedLevel(half: "left" | "right"): LevelKind | null {
  if (half === "left") return "brightness";
  return canSetVolume() ? "volume" : null;
}
