import type { PageHistory } from "../platform/history.ts";

/** Answers whether a move by the user was for it. */
type Taker = () => boolean;

let taker: Taker | null = null;
let isOwnMove = false;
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
  return {
    get state() {
      return history.state;
    },
    get path() {
      return location.pathname + location.search;
    },
    push: (state, path) => whenInPlace(() => history.pushState(state, "", path)),
    replace: (state, path) => whenInPlace(() => history.replaceState(state, "", path)),
    go: (steps) =>
      whenInPlace(() => {
        isOwnMove = true;
        history.go(steps);
      }),
    onTraverse(listener) {
      const hear = (event: PopStateEvent) => {
        const isTaken = !isOwnMove && taker?.() === true;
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

function whenInPlace(act: () => void): void {
  if (waiting) waiting.push(act);
  else act();
}
