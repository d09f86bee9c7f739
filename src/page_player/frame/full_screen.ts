import { computed, effect, untracked } from "@preact/signals";
import { backPriority } from "../../navigation/navigator.ts";
import { findOrNull } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";
import { keepFocusInside, overlays, showAbovePage } from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { enterFullScreenSystemUi, restoreSystemUi } from "./system_ui.ts";

/** Until the answered function is called. */
export function followFullScreen(stage: HTMLElement, controller: TarvixController): () => void {
  let leave: (() => void) | null = null;
  const follow = (isFullScreen: boolean) => {
    if (isFullScreen) leave ??= fillScreen(stage, controller);
    else {
      leave?.();
      leave = null;
    }
  };
  const isFloating = computed(() => controller.displayValue.value.isPip);
  const stop = effect(() => {
    // With the film in a window of its own, the page is free for something else
    const isFullScreen = controller.state.isFullScreen.value && !isFloating.value;
    untracked(() => follow(isFullScreen));
  });
  return () => {
    stop();
    leave?.();
  };
}

/** One change of the system after the other, in the order in which they were wanted. */
let systemUi: Promise<unknown> = Promise.resolve();

/**
 * Gives the whole screen to a player, which stays where it is in the page: its film goes on without a break. The answered
 * function takes it back, with all that was opened over it.
 */
function fillScreen(stage: HTMLElement, controller: TarvixController): () => void {
  const { fullscreenOrientation, orientationAfterFullscreen } = controller.configuration;
  const below = overlays.shown.peek();
  const leave = () => controller.exitFullScreen();
  let isBrowserFull = false;
  const followBrowser = () => {
    const wasBrowserFull = isBrowserFull;
    isBrowserFull = document.fullscreenElement !== null;
    if (wasBrowserFull && !isBrowserFull) leave();
  };
  const stops = [
    showAbovePage(stage),
    keepFocusInside(stage),
    findOrNull("navigator")?.onBack({
      name: "full screen",
      priority: backPriority.player,
      handle() {
        leave();
        return true;
      },
    }),
  ];
  const changeSystemUi = (change: () => Promise<void>) => {
    systemUi = systemUi.then(change).catch((error) => log(`The system's bars did not follow: ${errorText(error)}`));
  };
  changeSystemUi(() => enterFullScreenSystemUi(fullscreenOrientation));
  // The browser has a way out of its own
  document.addEventListener("fullscreenchange", followBrowser);
  controller.postEvent("openFullscreen");
  return () => {
    document.removeEventListener("fullscreenchange", followBrowser);
    for (const stop of stops) stop?.();
    for (const overlay of overlays.shown.peek()) if (!below.includes(overlay)) overlay.close();
    changeSystemUi(() => restoreSystemUi(orientationAfterFullscreen));
    controller.postEvent("hideFullscreen");
  };
}
