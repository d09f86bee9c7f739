/*
 * Writes the current title to the history in `persistentBox`, without waiting for it. The
 * controller's `recordHistory` flag guards against repeats: it is cleared here and set again by
 * `loadPlayOption`.
 */
import { find } from "../../services/registry.ts";
import { progressItemId } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { MediaOptionsController } from "./media_options_controller.ts";

/** Once for each choice of an option. An episode brings its series along. */
export function recordHistory(options: MediaOptionsController): void {
  const { item, seriesItem } = options;
  if (!item || !options.recordHistory) return;
  options.recordHistory = false;
  recordItem(item);
  if (item.type === "episode" && seriesItem) void find("persistentBox").addHistory(seriesItem);
}

export function recordItem(item: ItemBox): void {
  // Stored as a copy, so the controller's item keeps its own id.
  void find("persistentBox").addHistory({ ...item, id: progressItemId(item) });
}
