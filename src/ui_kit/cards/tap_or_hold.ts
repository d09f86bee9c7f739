import { useRef } from "preact/hooks";
import { isSelectKey } from "../controls/select_key.ts";

const holdMs = 500;

/** Handlers for a button that can also be held; without `onHold` it is an ordinary one. */
export function useTapOrHold(onTap: () => void, onHold?: (() => void) | null) {
  const timer = useRef<ReturnType<typeof setTimeout> | null>(null);
  if (!onHold) return { onClick: onTap };

  const stop = () => {
    const wasRunning = timer.current !== null;
    if (timer.current) clearTimeout(timer.current);
    timer.current = null;
    return wasRunning;
  };
  const start = () => {
    stop();
    timer.current = setTimeout(() => {
      timer.current = null;
      onHold();
    }, holdMs);
  };
  return {
    onClick: onTap,
    onContextMenu: (event: Event) => {
      event.preventDefault();
      // A finger that rests brings up the menu too, on some systems before the time is over.
      if (stop() || !("pointerType" in event) || event.pointerType !== "touch") onHold();
    },
    onTouchStart: start,
    onTouchMove: stop,
    onTouchEnd: (event: Event) => {
      if (!stop()) event.preventDefault();
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (!isSelectKey(event)) return;
      event.preventDefault();
      if (!event.repeat) start();
    },
    onKeyUp: (event: KeyboardEvent) => {
      if (!isSelectKey(event)) return;
      event.preventDefault();
      if (stop()) onTap();
    },
    onBlur: stop,
  };
}
