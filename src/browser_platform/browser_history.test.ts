/*
 * Tests how the browser history treats moves that a taker claims, against a fake history: `places`
 * holds the states, `at` is the current one, and `moveTo` plays a popstate event.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createBrowserHistory, takeMoves } from "./browser_history.ts";

let places: unknown[];
let at: number;
let arrive: (event: { state: unknown }) => void;

function moveTo(place: number): void {
  at = place;
  arrive({ state: places[at] });
}

beforeEach(() => {
  places = ["title", "player"];
  at = 1;
  // Keeps the popstate listener that `onTraverse` registers, so `moveTo` needs that call first.
  vi.stubGlobal("addEventListener", (_name: string, listener: typeof arrive) => {
    arrive = listener;
  });
  vi.stubGlobal("history", {
    replaceState: (state: unknown) => {
      places[at] = state;
    },
  });
});
afterEach(() => vi.unstubAllGlobals());

test("what is written while the browser is led back from a taken move goes to its own place", () => {
  const pages = createBrowserHistory();
  const heard = vi.fn();
  pages.onTraverse(heard);
  const end = new AbortController();
  takeMoves(() => true, end.signal);
  moveTo(0);
  pages.replace("player with another source", "/playervideo");
  // This is the move back. The replacement waited for it, so it lands in place 1 and leaves
  // "title" alone.
  moveTo(1);
  expect(places).toEqual(["title", "player with another source"]);
  expect(heard).not.toHaveBeenCalled();
  end.abort();
});

test("who takes moves learns how far they went, and in which direction", () => {
  places = [{ index: 3 }, { index: 4 }, { index: 5 }];
  at = 0;
  const pages = createBrowserHistory();
  pages.replace({ index: 3 }, "/");
  pages.onTraverse(() => {});
  const steps: number[] = [];
  const end = new AbortController();
  // `push` returns the new length, which is above 0, so each move counts as taken.
  takeMoves((count) => steps.push(count) > 0, end.signal);
  for (const place of [2, 0, 1]) moveTo(place);
  // Starting from index 3, the moves reach 5, 3 and 4.
  expect(steps).toEqual([2, -2, 1]);
  end.abort();
});
