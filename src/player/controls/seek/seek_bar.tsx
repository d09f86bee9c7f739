/*
 * Draws the film's progress as a slider and turns pointer movements into seeking. A press holds
 * the bars in view and begins a scrub, moves drag its target, and release or cancellation ends
 * both. The scrubber's target takes precedence over the playing position, so the thumb follows the
 * viewer and not the film.
 */
import { useSignal } from "@preact/signals";
import { useRef } from "preact/hooks";
import { pick } from "../../../ui_kit/index.ts";
import type { ControlledPlayer } from "../controlled_player.ts";
import { timeText } from "../time_text.ts";
import { ScrubPreview } from "./scrub_preview.tsx";

export function SeekBar({ player }: { readonly player: ControlledPlayer }) {
  const { playback, scrubber, bars } = player;
  const bar = useRef<HTMLDivElement>(null);
  const hover = useSignal<number | null>(null);
  const isDragged = useSignal(false);
  // Kept in a ref so that the release function from `hold` survives redrawing until the drag ends.
  const releaseBars = useRef(() => {});
  const { durationMs } = playback;
  const shown = scrubber.target.value ?? playback.positionMs.value;
  // An unknown duration is 0, so the check avoids a division by zero.
  const share = (ms: number) => (durationMs > 0 ? Math.min(1, Math.max(0, ms / durationMs)) : 0);
  const timeAt = ({ clientX }: PointerEvent) => {
    const { left, width } = bar.current!.getBoundingClientRect();
    // Limited because a captured pointer can leave the bar. With the bar 400 wide from 100, a
    // pointer at 200 means a quarter of the film; one at 50 means its start.
    return durationMs * Math.min(1, Math.max(0, (clientX - left) / width));
  };
  const end = () => {
    // Also reached by a release that began no drag, which must not resume playback.
    if (!isDragged.value) return;
    isDragged.value = false;
    releaseBars.current();
    scrubber.end();
  };
  const pointed = scrubber.target.value ?? hover.value;
  return (
    <div
      ref={bar}
      class="seek-bar"
      data-dragged={isDragged.value || undefined}
      data-autofocus
      role="slider"
      tabIndex={0}
      aria-label={pick("Posición", "Position")}
      aria-valuemin={0}
      aria-valuemax={Math.round(durationMs / 1000)}
      aria-valuenow={Math.round(shown / 1000)}
      aria-valuetext={timeText(shown)}
      onPointerDown={(event) => {
        if (event.button !== 0 || !scrubber.canSeek) return;
        // Keeps moves and the release coming here when the pointer slides off the bar.
        bar.current!.setPointerCapture(event.pointerId);
        isDragged.value = true;
        releaseBars.current = bars.hold();
        // Must precede `dragTo`: it notes whether the film was playing and pauses it before the
        // first seek.
        scrubber.begin();
        scrubber.dragTo(timeAt(event));
      }}
      onPointerMove={(event) => {
        if (isDragged.value) scrubber.dragTo(timeAt(event));
        else if (event.pointerType === "mouse" && scrubber.canSeek) hover.value = timeAt(event);
        // Each move restarts the countdown after which the bars hide.
        bars.show();
      }}
      onPointerLeave={() => {
        hover.value = null;
      }}
      onPointerUp={end}
      onPointerCancel={end}
    >
      <div class="seek-bar__track">
        {playback.buffered.value.map(([from, to]) => (
          <div
            key={from}
            class="seek-bar__buffered"
            style={{ left: `${share(from) * 100}%`, right: `${(1 - share(to)) * 100}%` }}
          />
        ))}
        <div class="seek-bar__played" style={{ clipPath: `inset(0 ${(1 - share(shown)) * 100}% 0 0 round 9px)` }} />
      </div>
      <div class="seek-bar__thumb" style={{ left: `${share(shown) * 100}%` }} />
      {pointed !== null && <ScrubPreview playback={playback} positionMs={pointed} share={share(pointed)} />}
    </div>
  );
}
