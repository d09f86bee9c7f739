/*
 * Turns touches, clicks, the wheel and long presses on the picture into calls on the player's
 * bars, scrubber, playback and levels. Most gestures look at the lock and the open panel first, so
 * a locked player answers them by changing its bars at most. Drags and holds work in two steps:
 * the start returns what handles the rest, or null to refuse.
 */
import { useSignal } from "@preact/signals";
import { draggedLevel } from "../../player_kit/controls/dragged_level.ts";
import { TouchLayer } from "../../player_kit/controls/touch_layer.tsx";
import { pick } from "../../ui_kit/index.ts";
import { usePlayer } from "./player_context.ts";

/** The picture as something to touch: taps, double taps, a long press, and drags for brightness and volume. */
export function Surface() {
  const player = usePlayer();
  const { bars, scrubber, playback, levels } = player;
  const isFast = useSignal(false);

  const toggleBars = () => {
    if (bars.panel.value) bars.closePanel();
    else if (bars.areShown.value) bars.hide();
    else bars.show();
  };
  return (
    <TouchLayer
      class="surface"
      isQuiet={!bars.areShown.value && playback.isPlaying.value}
      tap={toggleBars}
      click={() => {
        // With an open panel the click closes that first; playback isn't touched.
        if (bars.isLocked.value || bars.panel.value) return toggleBars();
        // A second click takes the pause of the first one back
        const phase = playback.phase.value;
        // The phase was read beforehand because playing after the end seeks to 0 and makes the
        // phase "ready" at once. The next check would then show the bars that togglePlay() had
        // just hidden.
        if (phase === "ready" || phase === "ended") player.togglePlay();
        if (phase !== "ended") bars.show();
      }}
      doubleClick={() => {
        if (!bars.panel.value && !bars.isLocked.value) void player.window.fullscreen.toggle();
      }}
      hover={() => bars.show()}
      doubleTap={(side) => {
        if (bars.panel.value) return bars.closePanel();
        if (side !== 0 && !bars.isLocked.value && scrubber.canSeek) scrubber.skip(10 * side);
        else bars.show();
      }}
      drag={(half, y, height) => {
        const kind = draggedLevel(half);
        if (bars.isLocked.value || !kind) return null;
        // Taken once per drag, so moves don't add up: with a height of 500, going from 400 to 225
        // adds 175 / 350 = 0.5 to this value.
        const from = levels[kind].value;
        return { move: (to) => levels.set(kind, from + (y - to) / (height * 0.7)) };
      }}
      hold={() => {
        if (bars.isLocked.value || !playback.isPlaying.value || !scrubber.canSeek) return null;
        // Kept for the release, so a film at 1.25 goes back to 1.25 and not to 1.
        const speed = playback.speed.value;
        playback.setSpeed(2);
        isFast.value = true;
        return () => {
          playback.setSpeed(speed);
          isFast.value = false;
        };
      }}
      wheel={(direction) => levels.set("volume", levels.volume.value - direction * 0.05)}
    >
      {isFast.value && (
        <span class="surface__speed">
          2× <small>{pick("Suelta para volver", "Release to go back")}</small>
        </span>
      )}
    </TouchLayer>
  );
}
