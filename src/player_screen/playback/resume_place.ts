import { loadPlaybackProgress } from "../../player_kit/memory/playback_progress.ts";
import { resumePosition } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { progressItemId, resumePositionOf } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { RememberedSource } from "../../shared/native_player.ts";

/** Where the viewer left the title, in milliseconds; 0 when it is to begin anew. */
export async function resumePlaceOf(item: ItemBox): Promise<number> {
  if (!find("appStateController").seekOpt.peek()) return 0;
  const progress = await find("persistentBox").readProgress(progressItemId(item));
  return (resumePositionOf(progress) ?? 0) * 1000;
}

/** The same for what belongs to no title. */
export async function resumePlaceIn(source: RememberedSource): Promise<number> {
  const saved = await loadPlaybackProgress(source);
  return saved ? resumePosition(saved.position) : 0;
}
