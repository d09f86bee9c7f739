/*
 * Puts the whole player together: picture, dimmer, subtitles and either the mini controls or the
 * full set of bars, notices and panel. PlayerView provides the player to all views below it, so
 * they read its signals themselves. On mounting it places the video element in the page and starts
 * the keys; on unmounting the keys stop. Most of its state reaches the styles as data attributes
 * on the root.
 */
import { useComputed } from "@preact/signals";
import { useLayoutEffect, useRef } from "preact/hooks";
import { dimmingOf } from "../../browser_platform/brightness.ts";
import { RevealControls } from "../../player_kit/controls/reveal_controls.tsx";
import { cssColor, SubtitleLayer } from "../../ui_kit/index.ts";
import type { NativePlayer } from "../native_player.ts";
import { BottomBar } from "./bottom_bar.tsx";
import { CentreButtons } from "./centre_buttons.tsx";
import { MiniControls } from "./mini_controls.tsx";
import { Notices } from "./notices.tsx";
import { Panel } from "./panels/panel.tsx";
import { PlayerContext } from "./player_context.ts";
import { listenToPlayerKeys } from "./player_keys.ts";
import { Surface } from "./surface.tsx";
import { TopBar } from "./top_bar.tsx";

interface PlayerViewProps {
  readonly player: NativePlayer;
  readonly frameWindow: Window;
}

/** Everything in the player's own document. */
function PlayerView({ player, frameWindow }: PlayerViewProps) {
  const root = useRef<HTMLDivElement>(null);
  const picture = useRef<HTMLDivElement>(null);
  const { bars, playback, scrubber, levels } = player;
  // Without a launch, or without an accent in it, the list is empty and the colours fall back
  // further down.
  const accent = useComputed(() => (player.launch.value?.accent ?? []).map(cssColor));
  // A layout effect, since both refs are set by then and the picture is in place before the first
  // paint. It runs once and returns the function that stops the keys as its cleanup.
  useLayoutEffect(() => {
    // The video element belongs to the playback and isn't drawn here. Its container has no
    // children in the markup, so later renders leave it alone.
    picture.current!.append(playback.video);
    return listenToPlayerKeys(frameWindow, root.current!, player);
  }, []);

  const isMini = player.window.place.value === "mini";
  // The mini window counts as having no bars, whatever their signal says. Hidden bars also make
  // the controls inert, so they stay in the page but can't take the focus.
  const areBarsShown = bars.areShown.value && !isMini;
  // One colour serves for both ends of the accent, and none gives white for both.
  const [first = "#ffffff", second = first] = accent.value;
  // In the attributes below, "|| undefined" removes a false one altogether; written as "false" it
  // would still match a selector that only asks for its presence.
  return (
    <PlayerContext.Provider value={player}>
      <div
        ref={root}
        class="player player-look"
        data-bars={areBarsShown ? (bars.isLocked.value ? "locked" : "shown") : undefined}
        data-peek={(!areBarsShown && scrubber.target.value !== null) || undefined}
        data-scrubbing={scrubber.target.value !== null || undefined}
        data-panel={(bars.panel.value !== null && !isMini) || undefined}
        data-mini={isMini || undefined}
        style={{ "--accent": first, "--accent-end": second }}
      >
        <div ref={picture} class="player__picture" data-scale={player.scale.value} />
        <div class="player__dimmer" style={{ opacity: dimmingOf(levels.brightness.value) }} />
        <div class="player__shade" />
        <SubtitleLayer
          shown={playback.subtitles.value}
          style={player.subtitles.style.value}
          pictureSize={playback.medium.value}
          scale={player.scale.value}
        />
        {isMini ? (
          <MiniControls />
        ) : (
          <>
            <Surface />
            {!areBarsShown && <RevealControls />}
            <Notices />
            <div class="player__controls" inert={!areBarsShown}>
              <TopBar />
              <CentreButtons />
            </div>
            <BottomBar />
            <Panel />
          </>
        )}
      </div>
    </PlayerContext.Provider>
  );
}

export function drawPlayer(player: NativePlayer, frameWindow: Window) {
  return <PlayerView player={player} frameWindow={frameWindow} />;
}
