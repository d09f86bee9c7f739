/*
 * Draws the film's timeline as a slider and turns pointer events into calls to the scrubber. A
 * press captures the pointer, holds the bars in view and sends the scrubber to that place;
 * movement beyond the slack makes it a drag, and letting go or a cancelled pointer ends both. The
 * place that is shown comes back through the player's signals, not from the pointer events. A
 * mouse that merely hovers moves the preview and leaves the film alone.
 */
import { useSignal } from "@preact/signals";
import { useRef } from "preact/hooks";
import { pick } from "../../../ui_kit/index.ts";
import type { ControlledPlayer } from "../controlled_player.ts";
import { formatDuration } from "../format_duration.ts";
import { ScrubPreview } from "./scrub_preview.tsx";
import { shownPosition, whileInView } from "./shown_position.ts";
import "./seek_bar.css";

/** A movement below this is a tap that wasn't quite still. */
const slackPx = 3;

interface SeekBarProps {
  readonly player: ControlledPlayer;
  /** Default: what there is at the place that the viewer points to is shown above it. */
  readonly hasPreview?: boolean;
  /** The times that it tells have them, however short the film is. */
  readonly hasHours?: boolean;
}

export function SeekBar({ player, hasPreview = true, hasHours }: SeekBarProps) {
  const { playback, scrubber, bars } = player;
  const bar = useRef<HTMLDivElement>(null);
  const hover = useSignal<number | null>(null);
  const isDragged = useSignal(false);
  /** Where the pointer went down; null once it has moved. */
  const pressedAt = useRef<number | null>(null);
  // What `bars.hold()` answered at the last press; `end` calls it to let the bars go again.
  const releaseBars = useRef(() => {});
  const { durationMs } = playback;
  const shown = shownPosition(player);
  // From 0 to 1, and 0 while the length isn't known, which avoids a division by zero.
  const share = (ms: number) => (durationMs > 0 ? Math.min(1, Math.max(0, ms / durationMs)) : 0);
  const timeAt = ({ clientX }: PointerEvent) => {
    // Held to the bar's ends, as a captured pointer can be far outside. With the bar 400 px wide
    // from x = 100, x = 200 is a quarter of the film.
    const { left, width } = bar.current!.getBoundingClientRect();
    return durationMs * Math.min(1, Math.max(0, (clientX - left) / width));
  };
  const drag = (event: PointerEvent) => {
    // Until the pointer has moved 3 px from where it went down, `begin` isn't called, so a plain
    // tap seeks without pausing the film. After that, even the smallest movement counts.
    if (pressedAt.current !== null) {
      if (Math.abs(event.clientX - pressedAt.current) < slackPx) return;
      pressedAt.current = null;
      scrubber.begin();
    }
    scrubber.dragTo(timeAt(event));
  };
  const end = () => {
    // A pointer can also go up after a press that was turned down, such as one with another
    // button; nothing was held or begun then.
    if (!isDragged.value) return;
    isDragged.value = false;
    releaseBars.current();
    scrubber.end();
  };
  // A drag or steps by key win over the place under a resting mouse.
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
      aria-valuetext={formatDuration(shown, hasHours)}
      onPointerDown={(event) => {
        if (event.button !== 0 || !scrubber.canSeek) return;
        // Moves and the release reach the bar even when the pointer has left it.
        bar.current!.setPointerCapture(event.pointerId);
        isDragged.value = true;
        releaseBars.current = bars.hold();
        pressedAt.current = event.clientX;
        // Before any movement, so that a tap alone has a target for `end` to arrive at.
        scrubber.dragTo(timeAt(event));
      }}
      onPointerMove={(event) => {
        // A finger doesn't hover, so it moves the preview just by dragging.
        if (isDragged.value) drag(event);
        else if (event.pointerType === "mouse" && scrubber.canSeek) hover.value = timeAt(event);
        bars.show();
      }}
      onPointerLeave={() => {
        hover.value = null;
      }}
      onPointerUp={end}
      onPointerCancel={end}
    >
      <div class="seek-bar__track">
        {whileInView(player, playback.buffered).map(([from, to]) => (
          <div
            key={from}
            class="seek-bar__buffered"
            style={{ left: `${share(from) * 100}%`, right: `${(1 - share(to)) * 100}%` }}
          />
        ))}
        <div class="seek-bar__played" style={{ clipPath: `inset(0 ${(1 - share(shown)) * 100}% 0 0 round 9px)` }} />
      </div>
      <div class="seek-bar__thumb" style={{ left: `${share(shown) * 100}%` }} />
      {hasPreview && pointed !== null && (
        <ScrubPreview playback={playback} positionMs={pointed} share={share(pointed)} hasHours={hasHours} />
      )}
    </div>
  );
}
