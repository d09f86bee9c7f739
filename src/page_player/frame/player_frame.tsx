/*
 * Ties a controller to the place where it is shown. While mounted, the frame registers it for its
 * page and runs followers for full screen, visibility, language and the screen's wake lock. These
 * are stopped and started anew when another controller comes, whereas disposal waits until the
 * frame itself goes.
 */
import { effect } from "@preact/signals";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { usePageOrNull } from "../../navigation/page_stack.tsx";
import { platform } from "../../platform/index.ts";
import { registerController, unregisterController } from "../../player_kit/settings/storage/open_players.ts";
import { appStrings } from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { PlayerControls } from "../controls/player_controls.tsx";
import { followPresence } from "./follow_presence.ts";
import { followFullScreen } from "./full_screen.ts";
import { TarvixControllerProvider } from "./picture/controller_provider.tsx";
import { TarvixPlayer } from "./picture/tarvix_player.tsx";
import { WakelockLease } from "./wakelock_lease.ts";
import "./player_frame.css";

/**
 * The player as every screen shows it, with its controls and its full screen. It fills the place that it is given, and
 * disposes of the controller when it goes.
 */
export function PlayerFrame({ controller }: { readonly controller: TarvixController }) {
  const page = usePageOrNull();
  const stage = useRef<HTMLDivElement>(null);
  const latest = useRef(controller);
  // The last effect below runs its cleanup with the closure of the first draw; through this ref it
  // still reaches the controller of the latest one.
  latest.current = controller;
  // Gives the stage the focus once, before the browser paints, without scrolling the page to it.
  useLayoutEffect(() => stage.current!.focus({ preventScroll: true }), []);
  // Effects run after mounting, so `stage.current` is set when the followers take it.
  useEffect(() => {
    registerController(page, controller);
    const stops = [
      followFullScreen(stage.current!, controller),
      followPresence(stage.current!, controller),
      effect(() => controller.setLocale(appStrings().languageCode)),
      keepScreenOn(controller),
    ];
    return () => {
      unregisterController(controller);
      for (const stop of stops) stop();
    };
  }, [controller]);
  // Empty dependencies keep this cleanup for unmounting. It stands after the effect above because
  // Preact cleans up in order: the followers stop before the controller is disposed of.
  useEffect(
    () => () => {
      platform().window.setBrightness(null);
      latest.current.dispose();
    },
    [],
  );
  return (
    <div class="player-frame">
      <div ref={stage} class="player-frame__stage" tabIndex={-1}>
        <TarvixControllerProvider value={controller}>
          <TarvixPlayer controls={<PlayerControls controller={controller} />} />
        </TarvixControllerProvider>
      </div>
    </div>
  );
}

function keepScreenOn(controller: TarvixController): () => void {
  const lease = new WakelockLease();
  const stop = effect(() => {
    const value = controller.state.videoController.value?.value.value;
    // Active just while the film plays without an error; with no engine's player the comparison
    // gives false and the screen may sleep.
    lease.setActive(value?.isPlaying === true && value.errorDescription === null);
  });
  // The effect stops first, so that it can't make the lease active again after the release.
  return () => {
    stop();
    lease.release();
  };
}
