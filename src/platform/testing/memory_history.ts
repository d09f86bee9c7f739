/*
 * Keeps places in an array with an index, and gives tests that list, the index and a way to play
 * an interaction beside the `PageHistory` itself. Pushing and replacing act at once and tell
 * nobody; only `go` reaches the traverse listeners, later.
 */
import type { PageHistory } from "../history.ts";

/** A browser's list of places for tests; like a real one it moves only after the current work, all steps at once. */
export function createMemoryHistory(path = "/", state: unknown = null) {
  const places = [{ state, path }];
  let at = 0;
  /** Steps still to be made. */
  let ahead = 0;
  const listeners = new Set<(state: unknown) => void>();
  const interactions = new Set<() => void>();
  const history: PageHistory = {
    get state() {
      return places[at]!.state;
    },
    get path() {
      return places[at]!.path;
    },
    push(state, path) {
      // Drops the places ahead: with a, b, c and index 0, pushing d leaves a, d and index 1.
      places.splice(++at, Number.POSITIVE_INFINITY, { state, path });
    },
    replace(state, path) {
      places[at] = { state, path };
    },
    go(steps) {
      // Two calls of `go(-1)` from index 2 share one timer, land on 0 and are told once.
      const isOnItsWay = ahead !== 0;
      ahead += steps;
      if (isOnItsWay) return;
      setTimeout(() => {
        const aim = at + ahead;
        ahead = 0;
        if (!places[aim]) return;
        at = aim;
        for (const listener of listeners) listener(places[at]!.state);
      });
    },
    onTraverse(listener) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    onInteraction(listener) {
      interactions.add(listener);
      return () => void interactions.delete(listener);
    },
  };
  return {
    ...history,
    history,
    get places() {
      return places.map((place) => place.path);
    },
    get at() {
      return at;
    },
    interact() {
      for (const listener of [...interactions]) listener();
      interactions.clear();
    },
  };
}
