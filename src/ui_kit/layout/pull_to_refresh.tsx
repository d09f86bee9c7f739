/*
 * Turns a one-finger downward drag into a call of `onRefresh`. Touch listeners on the frame
 * measure the drag and write it straight to the `--pull` style property, so moving the finger
 * causes no render. Only a long enough drag goes through state, which marks the frame as
 * refreshing until the promise settles.
 */
import type { ComponentChildren } from "preact";
import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { ProgressRing } from "../controls/progress.tsx";
import { pick } from "../texts/app_localizations.ts";
import "./pull_to_refresh.css";

interface PullToRefreshProps {
  readonly onRefresh: () => Promise<unknown>;
  readonly children: ComponentChildren;
}

/**
 * Compared with half the finger's way: 144 pixels of travel give 144 * 0.5 = 72 and refresh, while
 * 72 give a `--pull` of 0.5.
 */
const neededPull = 72;

/** Around a view that scrolls: pulled down at its top, it refreshes. */
export function PullToRefresh({ onRefresh, children }: PullToRefreshProps) {
  const frame = useRef<HTMLDivElement>(null);
  const [isRefreshing, setIsRefreshing] = useState(false);
  // The listeners are attached once, so they reach the newest callback through this ref.
  const refresh = useRef(onRefresh);
  refresh.current = onRefresh;

  useLayoutEffect(() => {
    const element = frame.current!;
    let start: number | null = null;
    let pull = 0;
    const show = () => element.style.setProperty("--pull", String(Math.min(1, pull / neededPull)));
    const down = (event: TouchEvent) => {
      // A second finger sets `start` to null, and lifting then refreshes nothing.
      start = event.touches.length === 1 && isAtTop(event.target, element) ? event.touches[0]!.clientY : null;
      pull = 0;
    };
    const move = (event: TouchEvent) => {
      if (start === null) return;
      pull = Math.max(0, (event.touches[0]!.clientY - start) * 0.5);
      // Keeps the browser from scrolling along, which works only because this listener isn't
      // passive. Upward moves leave `pull` at 0 and scroll as usual.
      if (pull > 0 && event.cancelable) event.preventDefault();
      show();
    };
    const up = async () => {
      const isWanted = start !== null && pull >= neededPull;
      start = null;
      pull = 0;
      show();
      if (!isWanted) return;
      setIsRefreshing(true);
      // A rejection is swallowed here, so the sign goes away after a failure too.
      await refresh.current().catch(() => {});
      setIsRefreshing(false);
    };
    element.addEventListener("touchstart", down, { passive: true });
    element.addEventListener("touchmove", move, { passive: false });
    element.addEventListener("touchend", up);
    element.addEventListener("touchcancel", up);
    return () => {
      element.removeEventListener("touchstart", down);
      element.removeEventListener("touchmove", move);
      element.removeEventListener("touchend", up);
      element.removeEventListener("touchcancel", up);
    };
  }, []);

  return (
    <div ref={frame} class="pull-to-refresh" data-refreshing={isRefreshing || undefined}>
      <div class="pull-to-refresh__sign" aria-hidden={!isRefreshing}>
        <ProgressRing size={24} value={isRefreshing ? null : 0.8} label={pick("Actualizando", "Refreshing")} />
      </div>
      {children}
    </div>
  );
}

/**
 * One scrolled view between the touched element and the frame is enough to say no.
 */
function isAtTop(target: EventTarget | null, frame: HTMLElement): boolean {
  for (let view = target as HTMLElement | null; view && view !== frame; view = view.parentElement) {
    if (view.scrollTop > 0) return false;
  }
  return frame.scrollTop <= 0;
}
