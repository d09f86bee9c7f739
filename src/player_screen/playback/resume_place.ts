import { find } from "../../services/registry.ts";
import { progressItemId, resumePositionOf } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";

/** Where the viewer left the title, in milliseconds; 0 when it is to begin anew. */
export async function resumePlaceOf(item: ItemBox | null): Promise<number> {
  if (!item || !find("appStateController").seekOpt.peek()) return 0;
  const progress = await find("persistentBox").readProgress(progressItemId(item));
  return (resumePositionOf(progress) ?? 0) * 1000;
}
