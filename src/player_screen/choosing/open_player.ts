import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { find } from "../../services/registry.ts";
import { detailsRoutePath } from "../../shared/items/index.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { openPlayerPage } from "../page/open_player_page.ts";

/** Plays one of the loaded options; ends when the player is closed. The viewer of an episode then finds its series. */
export async function openItemRoute(index: number, item: ItemBox, seriesItem: ItemBox | null = null): Promise<void> {
  await openPlayerPage({ indexSelectedPlayOpt: index, itemBox: item });
  const navigator = find("navigator");
  const route = navigator.currentRoute.value;
  if (!seriesItem || route === "/playervideo" || route.startsWith("/details/")) return;
  await Promise.resolve();
  void navigator.toNamed(detailsRoutePath(seriesItem.id), seriesItem);
}

/** Plays something that belongs to no title; what was chosen before is there again when the player is closed. */
export async function playSingleOption(option: InfoMedia): Promise<void> {
  const controller = find("mediaOptionsController");
  const before = controller.saveState();
  controller.setNowPlaying(null);
  controller.setOptions([option]);
  controller.selectedIndex = 0;
  try {
    await openPlayerPage({ indexSelectedPlayOpt: 0, option });
  } finally {
    controller.restoreState(before);
  }
}

/** Finds the option's address for a download, beside whatever plays; null when there is none. */
export async function downloadSource(option: InfoMedia, item: ItemBox): Promise<InfoMedia | null> {
  const controller = new MediaOptionsController({ tag: "downloadSource" });
  try {
    return await controller.reresolveOption(option, item);
  } finally {
    controller.dispose();
  }
}
