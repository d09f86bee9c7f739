/*
 * Drives the options controller with running services and a scripted engine. A test requests
 * options, lets the engine send them in parts, and looks at what was played, what is selected and
 * which calls the engine got. Much depends on order: waiting for options begins before they are
 * sent, and an engine call must have arrived before the test answers it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type RunningServices, startServices } from "../../app/testing/running_services.ts";
import { find } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { ScriptedEngine } from "../testing/scripted_engine.ts";
import type { MediaOptionsController } from "./media_options_controller.ts";

let engine: ScriptedEngine;
let services: RunningServices;
let options: MediaOptionsController;
/**
 * Shared by all tests, so both this list and the mock are emptied before each.
 */
const played: string[] = [];
const noMoreOptions = vi.fn();
const film = ItemBox.make({ id: "1", title: "Órbita", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });

/** An address of the engine's answer by the option's own; without one the option leads nowhere. */
const addresses: Record<string, string> = {
  second: "https://media.test/second.mp4",
  late: "https://media.test/late",
  slow: "https://media.test/slow.mp4",
  quick: "https://media.test/quick.mp4",
};
let answerSlowly: () => void;
/** Of the search for options. */
let failure: Error | null;

beforeEach(async () => {
  // A new promise for each test: once resolved, the old one would answer "slow" at once.
  const slow = Promise.withResolvers<void>();
  answerSlowly = slow.resolve;
  failure = null;
  engine = new ScriptedEngine({
    getInfoMediasOptOrDeepLinks: () => {
      if (failure) throw failure;
    },
    getIfoMediasExtractors: async ({ infoMedia }: { infoMedia: { urlOpt: string } }) => {
      // Holds back this one option until the test calls answerSlowly; the others are answered
      // right away.
      if (infoMedia.urlOpt === "slow") await slow.promise;
      const url = addresses[infoMedia.urlOpt];
      return url ? [{ urlOpt: infoMedia.urlOpt, url }] : [];
    },
  });
  services = await startServices({ handlers: engine.handlers });
  options = find("mediaOptionsController");
  played.length = 0;
  noMoreOptions.mockClear();
  options.setNowPlaying(film, {
    onPlayOption: ({ label, url }) => played.push(`${label} ${url}`),
    onNoMoreOptions: noMoreOptions,
  });
});

afterEach(async () => {
  await services.close();
});

const option = (urlOpt: string) => ({ urlOpt, label: urlOpt });

test("Options come in parts and are tried in order; one that leads nowhere or can't be read costs no other", async () => {
  options.requestPlayOptions();
  await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
  // Starts while the list is still empty, so it has to wait for the first part. Awaiting it before
  // sending would block the test.
  const playing = options.playSelectedOption();
  // "first" resolves to nothing, the entry without urlOpt can't be read, and "second" plays.
  await engine.sendOptions([option("first"), { label: "no address" }, option("second")]);
  await playing;
  expect(played).toEqual(["second https://media.test/second.mp4"]);
  // The unreadable entry is gone, but "first" stays listed although it failed, so positions don't
  // shift.
  expect(options.options.value.map(({ label }) => label)).toEqual(["first", "second"]);

  // The next one isn't there yet.
  const next = options.advanceOption();
  await engine.sendOptions([option("late")]);
  await next;
  expect(played.at(-1)).toBe("late https://media.test/late");

  const last = options.advanceOption();
  await engine.sendOptions([], { isLast: true });
  await last;
  expect(noMoreOptions).toHaveBeenCalledOnce();
});

test("A request that brings nothing is reported once, whether or not somebody waits for its options", async () => {
  for (const isWaiting of [false, true]) {
    // Both rounds run within one test, so the set-up's clearing doesn't happen between them.
    noMoreOptions.mockClear();
    options.requestPlayOptions();
    const waiting = isWaiting ? options.playSelectedOption() : null;
    await vi.waitFor(() => expect(engine.calls.at(-1)?.method).toBe("getInfoMediasOptOrDeepLinks"));
    // A text where a list is expected brings no options, and being the last part it also ends the
    // search.
    await engine.sendOptions("nonsense", { isLast: true });
    await waiting;
    expect(noMoreOptions).toHaveBeenCalledOnce();
    await engine.sendOptions([], { isLast: true });
  }
});

test("Another title or a cancellation ends a request: the engine is told, late options are refused", async () => {
  const giveUps = [
    () => options.cancelPlayOptions(),
    () => options.setNowPlaying({ ...film, id: "2" }, { onNoMoreOptions: noMoreOptions }),
  ];
  for (const giveUp of giveUps) {
    // Forgets the round before, so that the counts of one below concern this request alone.
    engine.calls.length = 0;
    options.requestPlayOptions();
    await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
    const playing = options.playSelectedOption();
    giveUp();
    await playing;
    // "null" means that no handler took the result: the request's channel no longer listens for
    // its id.
    expect(await engine.sendOptions([option("second")], { isLast: true })).toBe("null");
    expect(engine.countOf("cancelInfoMediasOptOrDeepLinks")).toBe(1);
    expect(options.options.value).toEqual([]);
  }
  expect(noMoreOptions).not.toHaveBeenCalled();
  expect(played).toEqual([]);
});

test("A choice by hand wins over an option that is still being resolved", async () => {
  options.requestPlayOptions();
  await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
  await engine.sendOptions([option("slow"), option("quick")], { isLast: true });
  const [slow, quick] = options.options.value;
  const byItself = options.loadPlayOption(slow!, true);
  // The slow option must already be with the engine, or the choice by hand would have nothing to
  // overtake.
  await vi.waitFor(() => expect(engine.countOf("getIfoMediasExtractors")).toBe(1));
  await options.loadPlayOption(quick!, false);
  // The overtaken answer arrives only now, after "quick" has played, and must neither play nor
  // move the selection.
  answerSlowly();
  await byItself;
  expect(played).toEqual(["quick https://media.test/quick.mp4"]);
  expect(options.selectedIndex).toBe(1);
  expect(engine.countOf("cancelIfoMediasExtractors")).toBe(1);
});

// The columns are the arriving options, the index selected before, the position chosen by hand,
// and the index that selectAgain should reach. Null in the last one means that it reports false
// and the choice by hand stands.
test.each([
  ["The option that played before is selected where it comes now", ["first", "second"], 2, null, 1],
  ["one that stays away holds nothing up", ["first", "late"], 2, null, 0],
  ["what the viewer chooses meanwhile stays", ["first", "late"], 0, 1, null],
])("%s", async (_, arriving, index, chosen, selected) => {
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  options.selectedIndex = index;
  options.requestPlayOptions();
  await vi.waitFor(() => expect(engine.calls).toHaveLength(1));
  // Looks for the option by what it is, not by its old position: index 2 is out of date once
  // "second" arrives at 1.
  const selecting = options.selectAgain({ provId: "", urlOpt: "second", label: "second" });
  for (const urlOpt of arriving) await engine.sendOptions([option(urlOpt)]);
  if (chosen !== null) await options.loadPlayOption(options.options.value[chosen]!, false);
  // In the second row "second" never comes, so the wait has to run out within this time; the
  // selection then falls to 0.
  await vi.advanceTimersByTimeAsync(5000);
  expect(await selecting).toBe(selected !== null);
  expect(options.selectedIndex).toBe(selected ?? chosen);
  vi.useRealTimers();
});

test("A search that the engine can't begin is over at once", async () => {
  // The engine throws before any part is sent, so no last part will ever end the request; the
  // failure itself has to.
  failure = new Error("no such method");
  options.requestPlayOptions();
  await vi.waitFor(() => expect(noMoreOptions).toHaveBeenCalledOnce());
  expect(options.isRequestRunning).toBe(false);
});
