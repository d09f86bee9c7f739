import type { PageHistory } from "../platform/history.ts";

/** Answers whether a move by the user was for it. */
type Taker = () => boolean;

let taker: Taker | null = null;
let isOwnMove = false;

/** Hears of the user's moves before the application does, until the signal. */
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
    push: (state, path) => history.pushState(state, "", path),
    replace: (state, path) => history.replaceState(state, "", path),
    go(steps) {
      isOwnMove = true;
      history.go(steps);
    },
    onTraverse(listener) {
      const hear = (event: PopStateEvent) => {
        const isTaken = !isOwnMove && taker?.();
        isOwnMove = false;
        if (!isTaken) listener(event.state);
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
