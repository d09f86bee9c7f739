/*
 * Puts the window's own history and location behind `PageHistory`. Nothing is cached: state and
 * path are read anew at each access, and both kinds of listener are answered with a function that
 * ends them.
 */
import type { PageHistory } from "../history.ts";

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
    go: (steps) => history.go(steps),
    onTraverse(listener) {
      const hear = (event: PopStateEvent) => listener(event.state);
      addEventListener("popstate", hear);
      return () => removeEventListener("popstate", hear);
    },
    onInteraction(listener) {
      const events = ["pointerup", "keydown"] as const;
      const stop = () => {
        for (const name of events) removeEventListener(name, hear, true);
      };
      const hear = () => {
        // Both listeners go before the call, so a tap followed by a key is told once.
        stop();
        listener();
      };
      for (const name of events) addEventListener(name, hear, true);
      return stop;
    },
  };
}
