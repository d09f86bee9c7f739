import { useSignal } from "@preact/signals";
import { useEffect, useRef } from "preact/hooks";
import { pick } from "../../ui_kit/index.ts";
import type { LevelKind } from "./levels.ts";
import { usePlayer } from "./player_context.ts";

const holdMs = 450;
const doubleTapMs = 280;
const chainMs = 650;
const slackPx = 12;

type Touch = { x: number; y: number; level: { kind: LevelKind; start: number } | null; moved: boolean };

/** The picture as something to touch: taps, double taps, a long press, and drags for brightness and volume. */
export function Surface() {
  const player = usePlayer();
  const { bars, scrubber, playback, levels } = player;
  const fastFrom = useSignal<number | null>(null);
  const touch = useRef<Touch | null>(null);
  const timers = useRef({ hold: 0, tap: 0 });
  const isMouse = useRef(true);
  const lastTap = useRef({ at: 0, side: 0 });
  useEffect(() => () => Object.values(timers.current).forEach(clearTimeout), []);

  const endFast = () => {
    clearTimeout(timers.current.hold);
    if (fastFrom.value === null) return false;
    playback.setSpeed(fastFrom.value);
    fastFrom.value = null;
    return true;
  };

  const toggleBars = () => {
    if (bars.panel.value) bars.closePanel();
    else if (bars.areShown.value) bars.hide();
    else bars.show();
  };

  const tapped = (event: PointerEvent) => {
    if (bars.isLocked.value || bars.panel.value) return toggleBars();
    if (event.pointerType === "mouse") {
      // A second click takes the pause of the first one back
      if (playback.phase.value === "ready" || playback.phase.value === "ended") player.togglePlay();
      return bars.show();
    }
    const width = (event.currentTarget as HTMLElement).clientWidth;
    const side = event.clientX < width / 3 ? -1 : event.clientX > (width * 2) / 3 ? 1 : 0;
    const { at, side: lastSide } = lastTap.current;
    const now = performance.now();
    const isNext = side !== 0 && side === lastSide && now - at < (scrubber.hint.value ? chainMs : doubleTapMs);
    lastTap.current = { at: now, side };
    clearTimeout(timers.current.tap);
    if (isNext && scrubber.canSeek) scrubber.skip(10 * side);
    else timers.current.tap = window.setTimeout(toggleBars, side === 0 ? 0 : doubleTapMs);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: keys do the same, wherever the focus is
    <div
      class="surface"
      data-quiet={(!bars.areShown.value && playback.isPlaying.value) || undefined}
      onPointerDown={(event) => {
        if (event.button !== 0) return;
        isMouse.current = event.pointerType === "mouse";
        event.currentTarget.setPointerCapture(event.pointerId);
        touch.current = { x: event.clientX, y: event.clientY, level: null, moved: false };
        if (bars.isLocked.value || !playback.isPlaying.value || !scrubber.canSeek) return;
        timers.current.hold = window.setTimeout(() => {
          fastFrom.value = playback.speed.value;
          playback.setSpeed(2);
        }, holdMs);
      }}
      onPointerMove={(event) => {
        const start = touch.current;
        if (!start) {
          if (event.pointerType === "mouse") bars.show();
          return;
        }
        const [byX, byY] = [event.clientX - start.x, event.clientY - start.y];
        if (!start.moved && Math.hypot(byX, byY) > slackPx && fastFrom.value === null) {
          clearTimeout(timers.current.hold);
          start.moved = true;
          if (event.pointerType !== "mouse" && Math.abs(byY) > Math.abs(byX) && !bars.isLocked.value) {
            const kind = start.x < event.currentTarget.clientWidth / 2 ? "brightness" : "volume";
            start.level = { kind, start: levels[kind].value };
            start.y = event.clientY;
          }
        }
        if (start.level) {
          const share = (start.y - event.clientY) / (event.currentTarget.clientHeight * 0.7);
          levels.set(start.level.kind, start.level.start + share);
        }
      }}
      onPointerUp={(event) => {
        const start = touch.current;
        touch.current = null;
        if (!endFast() && start && !start.moved) tapped(event);
      }}
      onPointerCancel={() => {
        touch.current = null;
        endFast();
      }}
      onDblClick={() => {
        // A finger's double tap is a jump
        if (isMouse.current && !bars.panel.value && !bars.isLocked.value) void player.fullscreen.toggle();
      }}
      onWheel={(event) => levels.set("volume", levels.volume.value - Math.sign(event.deltaY) * 0.05)}
      onContextMenu={(event) => event.preventDefault()}
    >
      {fastFrom.value !== null && (
        <span class="surface__speed">
          2× <small>{pick("Suelta para volver", "Release to go back")}</small>
        </span>
      )}
    </div>
  );
}
