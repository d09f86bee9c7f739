/*
 * Runs the navigator against a history kept in memory, with faked timers because the browser
 * arrives only some time after it is sent. Page changes are made without waiting, then the clock
 * is moved on, and both the open pages and the browser's places are compared. A reload is played
 * by making a second navigator on the same history. The last test needs none of this and checks
 * the matching of routes alone.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createMemoryHistory } from "../platform/testing/memory_history.ts";
import { backPriority, Navigator } from "./navigator.ts";
import { matchRoute, type Route } from "./route_table.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());
/**
 * Moves the faked clock and lets promises run in between, so that journeys, and the further ones
 * they set off, come to an end.
 */
const settle = () => vi.advanceTimersByTimeAsync(50);
const names = (navigator: Navigator) => navigator.pages.value.map((page) => page.name);

test("the browser's places follow the pages, also through replacing and closing several", async () => {
  const browser = createMemoryHistory();
  const navigator = new Navigator(browser.history);
  void navigator.toNamed("/");
  void navigator.offAllNamed("/mainlayout");
  // The first interaction lifts the lowest page from place 0 to place 1, which leaves a place
  // below it for the back button to land on.
  browser.interact();
  const closed = navigator.toNamed("/details/1", { id: "1" });
  void navigator.toNamed("/playervideo");
  // The mirror sets off from place 3 to 2, so the page opened next can't be written yet. On
  // arrival it goes forward to 3 again and writes "/webViewPage" over "/playervideo".
  navigator.back();
  void navigator.toNamed("/webViewPage");
  await settle();
  expect(browser.places.slice(-3)).toEqual(["/mainlayout", "/details/1", "/webViewPage"]);
  // Two pages close at once, a single journey from place 3 to 1. "/details/2" then takes over
  // place 2.
  navigator.closeUntil((page) => page.name === "/mainlayout");
  void navigator.toNamed("/details/2");
  await settle();
  expect(await closed).toBeNull();
  expect(names(navigator)).toEqual(["/mainlayout", "/details/2"]);
  expect(browser.history.path).toBe("/details/2");
});

test("the browser's back and forward buttons close a page and open it again", async () => {
  const browser = createMemoryHistory();
  const navigator = new Navigator(browser.history);
  void navigator.toNamed("/mainlayout");
  browser.interact();
  void navigator.toNamed("/details/1", { id: "1" });
  browser.history.go(-1);
  await settle();
  expect(names(navigator)).toEqual(["/mainlayout"]);
  // The place ahead still holds its list of pages. The last of them is opened as a new page, with
  // the arguments written there.
  browser.history.go(1);
  await settle();
  expect(navigator.pages.value.at(-1)).toMatchObject({ name: "/details/1", arguments: { id: "1" } });
});

test("a page says what a reload is to open it with, also while the browser travels", async () => {
  const browser = createMemoryHistory();
  const navigator = new Navigator(browser.history);
  void navigator.toNamed("/mainlayout");
  browser.interact();
  const { key } = navigator.pages.value[0]!;
  // Called when the browser has already gone back to place 0. The new arguments can't be written
  // there, so the mirror returns to place 1 first and writes tab 0 on arrival.
  const handle = () => {
    navigator.keepArguments(key, { tab: 0 });
    return true;
  };
  navigator.onBack({ name: "tab", priority: backPriority.page, handle });
  navigator.keepArguments(key, { tab: 3 });
  const reloaded = () => new Navigator(browser.history).keptPages;
  expect(reloaded()).toEqual([{ name: "/mainlayout", arguments: { tab: 3 } }]);
  const film = { name: "/playervideo", arguments: { at: 5 } };
  // Adds to what a reload finds but opens nothing: the depth stays 1, so the current place is
  // rewritten and none is added.
  navigator.keepPage(film);
  expect(reloaded()).toEqual([{ name: "/mainlayout", arguments: { tab: 3 } }, film]);
  navigator.keepPage(null);
  browser.history.go(-1);
  await settle();
  expect(reloaded()).toEqual([{ name: "/mainlayout", arguments: { tab: 0 } }]);
});

test("a press of back right after a page closed itself closes the one below, too", async () => {
  const browser = createMemoryHistory();
  const navigator = new Navigator(browser.history);
  for (const name of ["/mainlayout", "/details/1", "/playervideo"]) void navigator.toNamed(name);
  await settle();
  navigator.back();
  // The navigator's own step aims at place 1. Ending at 0 is further back than that, so it counts
  // as a press and closes "/details/1" as well.
  browser.history.go(-1);
  await settle();
  expect([names(navigator), browser.history.path]).toEqual([["/mainlayout"], "/mainlayout"]);
});

test("a handler keeps the page, and the browser returns to it", async () => {
  const browser = createMemoryHistory();
  const navigator = new Navigator(browser.history);
  void navigator.toNamed("/mainlayout");
  browser.interact();
  const place = browser.at;
  let asked = 0;
  // Answers true, but only through a promise. The mirror doesn't wait for it: one page still wants
  // place 1, so the browser is sent back there at once. Reaching its aim is no new press, hence a
  // single question.
  navigator.onBack({ name: "exit", priority: backPriority.page, handle: async () => ++asked > 0 });
  browser.history.go(-1);
  await settle();
  expect([asked, browser.at, names(navigator)]).toEqual([1, place, ["/mainlayout"]]);
});

test("a second press closes the question that the first one raised", async () => {
  const navigator = new Navigator(createMemoryHistory().history);
  void navigator.toNamed("/mainlayout");
  void navigator.toNamed("/details/1");
  const log: string[] = [];
  // Replaced as soon as the page's handler builds its promise, which is before a second press can
  // call it.
  let answer: (stay: boolean) => void = () => {};
  navigator.onBack({
    name: "page",
    priority: backPriority.page,
    handle() {
      log.push("asked");
      const stop = navigator.onBack({
        name: "dialog",
        priority: backPriority.overlay,
        handle() {
          log.push("dialog closed");
          stop();
          answer(true);
          return true;
        },
      });
      return new Promise((resolve) => {
        answer = resolve;
      });
    },
  });
  void navigator.requestBack();
  // Not awaited, since the first request ends only through the second. That one asks the dialog at
  // priority 100, above the waiting page's 10, and the dialog's answer then settles the first with
  // true.
  void navigator.requestBack();
  await settle();
  expect(log).toEqual(["asked", "dialog closed"]);
  expect(names(navigator)).toEqual(["/mainlayout", "/details/1"]);
});

test("a reload finds the open pages again, an address alone its page", async () => {
  const browser = createMemoryHistory();
  const before = new Navigator(browser.history);
  void before.toNamed("/mainlayout");
  // A Map shows that arguments are kept as structured clones; JSON would lose its entries.
  void before.toNamed("/details/1", new Map([["id", "1"]]));
  await settle();
  // Stops the old mirror from listening to the history that the next navigator takes over.
  before.dispose();
  const after = new Navigator(browser.history);
  expect(after.keptPages).toEqual([
    { name: "/mainlayout", arguments: null },
    { name: "/details/1", arguments: new Map([["id", "1"]]) },
  ]);
  expect(new Navigator(createMemoryHistory("/details/7").history).keptPages).toEqual([
    { name: "/details/7", arguments: null },
  ]);
});

test("routes are found by their pattern", () => {
  // Matching reads nothing but the pattern, so the other fields can be left out.
  const routes = ["/", "/details/:id", "/genre/:genre/:mediaType"].map((pattern) => ({ pattern }) as Route);
  expect(matchRoute(routes, "/genre/Ciencia%20ficci%C3%B3n/movie?x=1")?.parameters).toEqual({
    genre: "Ciencia ficción",
    mediaType: "movie",
  });
  // Some sites name their titles by a whole path.
  expect(matchRoute(routes, "/details/films/42")?.parameters).toEqual({ id: "films/42" });
  expect(matchRoute(routes, "/")?.route.pattern).toBe("/");
  // "/details" has no segment for the id, and "/genre/drama" is one short of its pattern.
  for (const name of ["/nowhere", "/details", "/genre/drama"]) expect(matchRoute(routes, name)).toBeNull();
});
