import type { TarvixController } from "../../page_player/controller/tarvix_controller.ts";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";

const delayMs = 300;

/** For the player on the page, once it plays. `isWanted` is asked again after a moment. */
export function takeWholeScreen(controller: TarvixController, isWanted: () => boolean): void {
  const { isTv, fullscreenOnPlay } = find("appStateController");
  void find("engineActionService").changeDisplayCutout("shortEdges").catch(noteFailure);
  if (isTv || !fullscreenOnPlay.peek()) return;
  setTimeout(() => isWanted() && controller.enterFullScreen(), delayMs);
}

/** The screen as it is without a player. */
export function giveScreenBack(): void {
  const actions = find("engineActionService");
  Promise.all([actions.restoreOrientation(), actions.changeDisplayCutout("default")]).catch(noteFailure);
}

function noteFailure(error: unknown): void {
  log(`The screen could not be changed for the player: ${errorText(error)}`);
}
