import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { OptionOrigin } from "../../content_engine/options/media_options_controller.ts";
import { find, findOrNull, put } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { MiniPlayerSession, type PlayerSession } from "../mini/mini_player_session.ts";

export interface PlayerPageArguments {
  /** Which of the loaded options to begin with. */
  readonly indexSelectedPlayOpt: number;
  /** After a reload: what played. The options are asked for anew, and may come in another order. */
  readonly played?: OptionOrigin;
  readonly itemBox?: ItemBox;
  /** Of something that belongs to no title, so that nobody could find it again after a reload. */
  readonly option?: InfoMedia;
  /** In milliseconds: where the film was when its page was loaded anew because the host had ended. */
  readonly lostPlaceMs?: number;
}

let isOpen = false;

/**
 * Ends with the page's result when it is closed; null at once when a player is open already. What plays in the mini window
 * ends first, unless the page is for it.
 */
export async function openPlayerPage(args: PlayerPageArguments, keepMiniPlayer = false): Promise<unknown> {
  const navigator = find("navigator");
  if (isOpen || navigator.currentRoute.value === "/playervideo") return null;
  isOpen = true;
  try {
    if (!keepMiniPlayer) await miniPlayerSession().closeMiniPlayer();
    return await navigator.toNamed("/playervideo", args);
  } finally {
    isOpen = false;
  }
}

/** The one of the application. */
export function miniPlayerSession(): MiniPlayerSession {
  return findOrNull("miniPlayerSession") ?? put("miniPlayerSession", new MiniPlayerSession(openSessionInPlayerPage));
}

/** The title and options that were chosen meanwhile are there again afterwards. */
async function openSessionInPlayerPage(session: PlayerSession): Promise<void> {
  const { item, seriesItem, options, selectedIndex, option } = session;
  const controller = find("mediaOptionsController");
  const before = controller.saveState();
  controller.setNowPlaying(item);
  controller.seriesItem = seriesItem;
  controller.setOptions(options);
  try {
    const found = item ? { itemBox: item } : { option: options[selectedIndex] ?? option };
    await openPlayerPage({ indexSelectedPlayOpt: selectedIndex, ...found }, true);
  } finally {
    controller.restoreState(before);
  }
}
