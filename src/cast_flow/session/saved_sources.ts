import { infoMediaFromJson, infoMediaToJson } from "../../content_engine/options/info_media_json.ts";
import type { MediaOptionsController, SavedPlayState } from "../../content_engine/options/media_options_controller.ts";
import { itemBoxFromJson, itemBoxToJson } from "../../shared/items/index.ts";
import { log } from "../../shared/log.ts";

interface SavedSources extends SavedPlayState {
  readonly selectedIndex: number;
}

/** For the next page, which goes on with them. Holds headers, which are secret. */
export function encodeSources(sources: MediaOptionsController): string {
  const { item, seriesItem, selectedIndex } = sources;
  const current = sources.currentOption.peek();
  const options = sources.options
    .peek()
    .map((option, index) => (index === selectedIndex && current ? current : option))
    .map((option) => ({ ...infoMediaToJson(option), isLive: option.isLive }));
  return JSON.stringify({ item: itemBoxToJson(item), seriesItem: itemBoxToJson(seriesItem), options, selectedIndex });
}

/** Null when there is nothing to go on with. */
export function decodeSources(text: unknown): SavedSources | null {
  if (typeof text !== "string") return null;
  try {
    const { item, seriesItem, options, selectedIndex } = JSON.parse(text);
    return {
      item: item && itemBoxFromJson(item),
      seriesItem: seriesItem && itemBoxFromJson(seriesItem),
      options: options.map(infoMediaFromJson),
      selectedIndex,
    };
  } catch (error) {
    log(`The sources of what is cast are lost: ${error}`);
    return null;
  }
}
