import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { infoMediaFromJson, infoMediaToJson } from "../../content_engine/options/info_media_json.ts";
import type { MediaOptionsController, SavedPlayState } from "../../content_engine/options/media_options_controller.ts";
import { itemBoxFromJson, itemBoxToJson } from "../../shared/items/index.ts";
import { log } from "../../shared/log.ts";

interface SavedSources extends SavedPlayState {
  readonly selectedIndex: number;
  /** The selected one, with the address that the receiver has. */
  readonly current: InfoMedia;
}

/** For the next page, which goes on with them. Holds headers, which are secret. */
export function encodeSources(sources: MediaOptionsController): string {
  const { item, seriesItem, selectedIndex } = sources;
  const encode = (option: InfoMedia) => ({ ...infoMediaToJson(option), isLive: option.isLive });
  const current = sources.currentOption.peek();
  return JSON.stringify({
    item: itemBoxToJson(item),
    seriesItem: itemBoxToJson(seriesItem),
    options: sources.options.peek().map(encode),
    selectedIndex,
    current: current && encode(current),
  });
}

/** Null when there is nothing to go on with. */
export function decodeSources(text: unknown): SavedSources | null {
  if (typeof text !== "string") return null;
  try {
    const { item, seriesItem, options, selectedIndex, current } = JSON.parse(text);
    return {
      item: item && itemBoxFromJson(item),
      seriesItem: seriesItem && itemBoxFromJson(seriesItem),
      options: options.map(infoMediaFromJson),
      selectedIndex,
      current: infoMediaFromJson(current ?? options[selectedIndex]),
    };
  } catch (error) {
    log(`The sources of what is cast are lost: ${error}`);
    return null;
  }
}
