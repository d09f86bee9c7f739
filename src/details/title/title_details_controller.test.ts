/*
 * Tests the controller of a title page against running services and a scripted engine whose answer
 * each test releases by hand. Fake timers make the provider's time limit testable without waiting.
 * The cases cover the wait before playing, leaving or covering the page meanwhile, and which page
 * sets the application's current title.
 */
import { signal } from "@preact/signals";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { ScriptedEngine } from "../../content_engine/testing/scripted_engine.ts";
import { find } from "../../services/registry.ts";
import { itemBoxToJson } from "../../shared/items/index.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { SeasonRanges } from "../../shared/seasons/season_ranges.ts";
import { overlays } from "../../ui_kit/index.ts";
import { TitleDetailsController } from "./title_details_controller.ts";

/**
 * Has no TMDB id, which gives it one tab; `providersFilm` below brings one, so the provider's
 * answer shows up as three tabs.
 */
const film = ItemBox.make({ id: "1", title: "Órbita", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
const providersFilm: ItemBox = { ...film, overview: "From the provider", idTmdb: 603 };

let services: RunningServices;
let engine: ScriptedEngine;
/** The engine's pending answer to "getDataDetails". */
let answer: PromiseWithResolvers<unknown>;

beforeEach(async () => {
  // Only these two are faked, since the provider's time limit is built on them.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  answer = Promise.withResolvers();
  // The arrow reads `answer` when the engine is asked, so each test gets the promise made for it
  // just above.
  engine = new ScriptedEngine({ getDataDetails: () => answer.promise });
  services = await startServices({ handlers: engine.handlers });
  find("appStateController").choiceOpt.value = true;
  void find("navigator").toNamed("/mainlayout");
});

afterEach(async () => {
  overlays.closeAll();
  // Lets timers due within a second run while the clock is still the fake one; the services are
  // closed after that.
  await vi.advanceTimersByTimeAsync(1000);
  vi.useRealTimers();
  await services.close();
});

/** The page as it lies in front. */
function open(item: ItemBox) {
  // Writable, so that a test can lay another page over this one by setting it to false.
  const isFront = signal(true);
  void find("navigator").toNamed(`/details/${item.id}`, item);
  return { isFront, details: new TitleDetailsController({ item, isFront }) };
}

test("The opener's title is there at once; two taps on play wait for the provider and open one sheet", async () => {
  const { details } = open(film);
  expect([details.currentItem.value, details.sourcesReady.value, details.tabs.value.length]).toEqual([film, false, 1]);

  // The first call sets `actionBusy` before its first await, so the second returns without doing
  // anything.
  const taps = [details.playFromDetails(), details.playFromDetails()];
  // Eight seconds are still within the limit of twelve, so the tap must go on waiting and no sheet
  // may show.
  await vi.advanceTimersByTimeAsync(8_000);
  expect(overlays.shown.value).toHaveLength(0);
  answer.resolve({ itemBox: itemBoxToJson(providersFilm), pages: ["1"] });
  await vi.waitFor(() => expect(overlays.shown.value).toHaveLength(1));

  expect(details.sourcesReady.value).toBe(true);
  expect(details.tabs.value.length).toBe(3);
  expect(details.page.value.pages).toEqual(["1"]);
  expect(find("mediaOptionsController").item?.overview).toBe("From the provider");
  // The constructor and the tap share one promise for the provider's details, hence a single
  // request.
  expect(engine.countOf("getDataDetails")).toBe(1);
  expect(engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(1);
  overlays.closeAll();
  await Promise.all(taps);
  expect(details.actionBusy.value).toBe(false);
  details.dispose();
});

test("A provider that never answers costs twelve seconds; then the opener's title plays", async () => {
  const { details } = open(film);
  void details.playFromDetails();
  // 11,900 ms is just short of the 12,000 ms limit; the 200 ms that follow pass it.
  await vi.advanceTimersByTimeAsync(11_900);
  expect(details.sourcesReady.value).toBe(false);
  await vi.advanceTimersByTimeAsync(200);
  expect(details.sourcesReady.value).toBe(true);
  await vi.waitFor(() => expect(overlays.shown.value).toHaveLength(1));
  // `toBe` asks for the very same object: after the time limit the controller falls back to the
  // item the page was opened with.
  expect(find("mediaOptionsController").item).toBe(film);
  details.dispose();
});

test("A tap on play that is answered when another page lies in front opens nothing there", async () => {
  const { details, isFront } = open(film);
  const tap = details.playFromDetails();
  // Set while the tap still waits; the controller looks at `isFront` only after the provider's
  // details are in.
  isFront.value = false;
  answer.resolve({ itemBox: itemBoxToJson(providersFilm) });
  await tap;
  expect(details.sourcesReady.value).toBe(true);
  expect(engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(0);
  details.dispose();
});

test("Leaving the page changes nothing later", async () => {
  const { details } = open(film);
  const tap = details.playFromDetails();
  details.dispose();
  answer.resolve({ itemBox: itemBoxToJson(providersFilm) });
  // Goes past the twelve seconds too, so neither the late answer nor the time limit may change a
  // page that is closed.
  await vi.advanceTimersByTimeAsync(13_000);
  await tap;
  expect([details.currentItem.value, details.sourcesReady.value]).toEqual([film, false]);
  expect(find("appStateController").currentTitle).toBeNull();
  expect(overlays.shown.value).toHaveLength(0);
});

test("A page that is opened behind another leaves that one's seasons alone", () => {
  const state = find("appStateController");
  // A page in front puts a new empty array here, so comparing the identity below shows whether
  // this one was touched.
  const servers = [new SeasonRanges()];
  state.titleServers = servers;
  const hidden = new TitleDetailsController({ item: film, isFront: signal(false) });
  expect(state.titleServers).toBe(servers);
  hidden.dispose();
});

test("The application's current title is that of the page in front, also on the way back", () => {
  const current = () => find("appStateController").currentTitle?.itemBox?.id;
  const below = open(film);
  below.isFront.value = false;
  const above = open({ ...film, id: "2" });
  expect(current()).toBe("2");
  // The page below comes back before the upper one is disposed. Disposing clears the current title
  // only if it is still the page's own, so title "1" must survive the next line.
  below.isFront.value = true;
  above.details.dispose();
  expect(current()).toBe("1");
  below.details.dispose();
  expect(current()).toBeUndefined();
});
