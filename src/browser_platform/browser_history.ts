import type { PageHistory } from "../platform/history.ts";

/** Answers whether a move by the user was for it. Steps back are below 0. */
type Taker = (steps: number) => boolean;

let taker: Taker | null = null;
let isOwnMove = false;
/** The browser's place as far as the application has numbered it. */
let place = 0;
/** What the application wanted while the browser was elsewhere for the taker; null while it is where it should be. */
let waiting: (() => void)[] | null = null;

/**
 * Hears of the user's moves before the application does, until the signal. Who takes one leads the browser back, and takes
 * that move too.
 */
export function takeMoves(take: Taker, signal: AbortSignal): void {
  taker = take;
  signal.addEventListener("abort", () => {
    if (taker === take) taker = null;
  });
}

export function createBrowserHistory(): PageHistory {
  place = placeOf(history.state) ?? 0;
  return {
    get state() {
      return history.state;
    },
    get path() {
      return location.pathname + location.search;
    },
    push: (state, path) =>
      whenInPlace(() => {
        history.pushState(state, "", path);
        place = placeOf(state) ?? place + 1;
      }),
    replace: (state, path) =>
      whenInPlace(() => {
        history.replaceState(state, "", path);
        place = placeOf(state) ?? place;
      }),
    go: (steps) =>
      whenInPlace(() => {
        isOwnMove = true;
        history.go(steps);
      }),
    onTraverse(listener) {
      const hear = (event: PopStateEvent) => {
        const from = place;
        place = placeOf(event.state) ?? from - 1;
        const isTaken = !isOwnMove && taker?.(place - from) === true;
        isOwnMove = false;
        const late = waiting ?? [];
        waiting = isTaken && !waiting ? [] : null;
        if (!isTaken) listener(event.state);
        for (const act of late) act();
      };
      addEventListener("popstate", hear);
      return () => removeEventListener("popstate", hear);
    },
    onInteraction(listener) {
      const events = ["pointerup", "keydown"] as const;
      const stop = () => {
        for (const name of events) removeEventListener(name, hear, true);
      };
      const hear = () => {
        stop();
        listener();
      };
      for (const name of events) addEventListener(name, hear, true);
      return stop;
    },
  };
}

/** Null for a place that isn't the application's. */
function placeOf(state: unknown): number | null {
  const index = (state as { index?: unknown } | null)?.index;
  return Number.isInteger(index) ? (index as number) : null;
}

function whenInPlace(act: () => void): void {
  if (waiting) waiting.push(act);
  else act();
}
