import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { find } from "../../services/registry.ts";
import { progressItemId } from "../../shared/items/index.ts";

/** Once for each choice of an option. An episode brings its series along. */
export function recordHistory(options: MediaOptionsController): void {
  const { item, seriesItem } = options;
  if (!item || !options.recordHistory) return;
  options.recordHistory = false;
  const box = find("persistentBox");
  void box.addHistory({ ...item, id: progressItemId(item) });
  if (item.type === "episode" && seriesItem) void box.addHistory(seriesItem);
}
