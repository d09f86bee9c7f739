/*
 * Draws the frame that every set of controls shares and turns touch, mouse and keys into calls on
 * the controls state. Signals decide what is drawn: an error replaces everything else, a lock
 * swaps the bars for an unlock button, and hidden bars stay in the page but inert. Drags over the
 * picture go to the adjustments, whose level comes back as an indicator. Starting and stopping the
 * controls state is tied to this component being mounted.
 */
import { useComputed } from "@preact/signals";
import type { ComponentChildren } from "preact";
import { useEffect, useLayoutEffect, useRef } from "preact/hooks";
import { draggedLevel } from "../../player_kit/controls/dragged_level.ts";
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { listenToKeys } from "../../player_kit/controls/keys.ts";
import { LevelIndicator } from "../../player_kit/controls/notices/level_indicator.tsx";
import { lineText } from "../../player_kit/controls/notices/line_text.ts";
import { SkipHint } from "../../player_kit/controls/notices/skip_hint.tsx";
import { RevealControls } from "../../player_kit/controls/reveal_controls.tsx";
import { type Side, TouchLayer } from "../../player_kit/controls/touch_layer.tsx";
import { isVisible, overlays, ProgressRing, pick, UnlockIcon } from "../../ui_kit/index.ts";
import { filmPanels } from "../menus/settings_menu.ts";
import type { ControlsStateBase } from "./controls_state_base.ts";
import { NextVideo } from "./next_video.tsx";
import { PlaybackError } from "./playback_error.tsx";
import "../../player_kit/controls/look.css";
import "./controls_layer.css";

interface ControlsLayerProps {
  readonly controls: ControlsStateBase;
  /**
   * Written to data-set; "tv" alone also turns on leadsToPlay for the keys.
   */
  readonly set: "premium" | "material" | "cupertino" | "tv";
  /** What a second tap there does; null: it shows the bars. */
  readonly doubleTap: (side: Side) => (() => void) | null;
  /** The bars, which come and go together. */
  readonly children: ComponentChildren;
}

/** What every set of controls has around its bars: something to touch, keys, and what the player says by itself. */
export function ControlsLayer({ controls, set, doubleTap, children }: ControlsLayerProps) {
  const root = useRef<HTMLElement>(null);
  const { controller, bars, scrubber, playback, adjustments } = controls;
  // The display value also carries the position, which moves on as the film plays. Computing the
  // error alone keeps this whole layer from being drawn again each time.
  const error = useComputed(() => controller.displayValue.value.errorDescription).value;
  // start() returns the function that stops the controls, which thereby becomes the clean-up of
  // the effect.
  useLayoutEffect(() => controls.start(), [controls]);
  // Set up once for each controls state, not on every render. The handlers therefore read signals
  // and the root at the moment of the key press instead of values from the render.
  useEffect(() => {
    const { subtitles, audio } = filmPanels(controller);
    return listenToKeys({
      window,
      root: root.current!,
      player: controls,
      leadsToPlay: set === "tv",
      hasKeys: () => hasKeys(root.current!),
      // True means that going back was used up here. A jump being aimed at is dropped first; while
      // locked, the bars are shown, so the viewer sees the unlock button instead of leaving.
      goBack() {
        // Noted before forget(), so the answer below still counts the jump that was dropped.
        const isScrubbing = scrubber.target.value !== null;
        if (isScrubbing) scrubber.forget();
        if (bars.isLocked.value) bars.show();
        return isScrubbing || bars.isLocked.value;
      },
      shortcuts: {
        m: () => controls.toggleMute(),
        f: () => controls.toggleFullScreen(),
        c: subtitles.choose,
        s: subtitles.choose,
        a: audio.choose,
      },
    });
  }, [controls]);

  const areShown = bars.areShown.value;
  const isLocked = bars.isLocked.value;
  // The section can take the focus only because of its tabIndex of -1. It lies within the root
  // that hasKeys() checks, so keys go on working after the bars have left.
  useLayoutEffect(() => {
    // What can't be reached any more loses the focus, and keys with it
    if (!areShown && root.current?.contains(document.activeElement)) root.current.focus({ preventScroll: true });
  }, [areShown]);

  const [accent, accentEnd] = controller.controlsConfiguration.progressGradientColors ?? ["#fff", "#fff"];
  const level = adjustments.changing.value;
  const isPlaying = playback.isPlaying.value;
  // The data attributes fall back to undefined, which leaves them out; Preact would write false as
  // the text "false", and a selector for the bare attribute would still match.
  return (
    <section
      ref={root}
      class="player player-look page-player"
      aria-label={pick("Reproductor", "Player")}
      tabIndex={-1}
      data-set={set}
      data-bars={areShown ? (isLocked ? "locked" : "shown") : undefined}
      data-peek={(!areShown && scrubber.target.value !== null) || undefined}
      data-full-screen={controller.state.isFullScreen.value || undefined}
      data-loading={controls.isLoading.value || undefined}
      style={{ "--accent": accent, "--accent-end": accentEnd }}
    >
      {error === null ? (
        <>
          <TouchLayer
            class="page-player__picture"
            isQuiet={!areShown && isPlaying}
            tap={() => (areShown ? bars.hide() : bars.show())}
            click={() => {
              if (isLocked) bars.show();
              else controls.togglePlay();
            }}
            doubleClick={() => isLocked || controls.toggleFullScreen()}
            hover={() => bars.show()}
            doubleTap={(side) => {
              // While locked, or where this set has no action for that side, a second tap just
              // shows the bars.
              const own = isLocked ? null : doubleTap(side);
              if (own) own();
              else bars.show();
            }}
            drag={(half, y) => {
              const kind = draggedLevel(half);
              if (isLocked || !kind) return null;
              // Not awaited: reading the volume of the device takes a moment, and moves that come
              // before the level is known change nothing.
              void adjustments.beginAdjustment(kind, y);
              return { move: (to) => adjustments.updateAdjustment(to), end: () => adjustments.endAdjustment() };
            }}
          />
          {!areShown && <RevealControls />}
          <div class="page-player__shade" />
          {controls.isLoading.value && (
            <div class="page-player__waiting">
              <ProgressRing size={52} />
              <p role="status">{lineText()}</p>
            </div>
          )}
          <SkipHint scrubber={scrubber} />
          {level && <LevelIndicator {...level} />}
          <div class="page-player__bars" data-focus-group="nearest" inert={!areShown}>
            {isLocked ? (
              <IconButton
                class="page-player__unlock"
                icon={UnlockIcon}
                label={pick("Desbloquear", "Unlock")}
                press={() => bars.lock(false)}
              />
            ) : (
              controller.state.controlsEnabled.value && children
            )}
          </div>
          <NextVideo controller={controller} />
        </>
      ) : (
        <PlaybackError controls={controls} error={error} />
      )}
    </section>
  );
}

/** While they belong to nothing else: to a field, a dialog, or a page in front. */
function hasKeys(root: HTMLElement): boolean {
  // With nothing focused the browser reports the body, which contains the root, so keys work then
  // too. A field or dialog elsewhere in the page neither contains the root nor lies in it, and
  // keeps its keys.
  const focused = document.activeElement;
  // What lies over the film beside its controls, such as a notice, answers its keys itself
  const isFree = !focused || root.contains(focused) || focused.contains(root);
  // A page in front may leave this one mounted but inert or hidden; its keys must not reach the
  // film behind.
  const isInFront = !root.closest("[inert]") && isVisible(root);
  return isFree && isInFront && !overlays.isAnyOpen.value;
}
