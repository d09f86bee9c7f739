/*
 * Plays episodes through the player page with a scripted title in place of the device and the
 * site. A test starts with `title.play`, sends in through `title.report` what a player would
 * report, and takes what the page told that player from the queue `title.calls`. Stored places are
 * read back from `persistentBox`, so order matters: a position has to be reported before the step
 * that should store it or hand it on.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { readOptions } from "../../content_engine/options/option_resolver.ts";
import { Navigator } from "../../navigation/navigator.ts";
import { platform, setPlatform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { progressItemId } from "../../shared/items/index.ts";
import { itemBoxToJson } from "../../shared/items/item_box_json.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { playSingleOption } from "../choosing/open_player.ts";
import { createScriptedTitle, offered } from "../testing/scripted_title.ts";
import { miniPlayerSession } from "./open_player_page.ts";

const minutes = 60_000;
const episode = (season: number, number: number) =>
  ItemBox.make({
    id: `show-${season}x${number}`,
    title: `Capítulo ${season}x${number}`,
    type: "episode",
    updatedAt: 0,
    idProvPairsSlug: '{"site":"x"}',
    ...{ season, episode: number },
  });
/**
 * `getPageEpisodes` looks up `indexPage` here from zero: page 0 holds 1x1 and 1x2, so the episode
 * after 1x2 is found only on page 1.
 */
const seasons = [[episode(1, 1), episode(1, 2)], [episode(2, 1)]];

let title: Awaited<ReturnType<typeof createScriptedTitle>>;
beforeEach(async () => {
  title = await createScriptedTitle({
    methods: {
      getDataDetails: () => ({ itemBox: itemBoxToJson(episode(1, 1)), pages: ["1", "2"] }),
      getPageEpisodes: ({ indexPage }: { indexPage: number }) => seasons[indexPage]!.map(itemBoxToJson),
    },
  });
});
afterEach(() => title.close());

/**
 * Waits for a call and takes the oldest off the queue. What a test doesn't take stays there for
 * the next `told()`, so calls have to be read in the order they were made.
 */
async function told(): Promise<string> {
  await vi.waitFor(() => expect(title.calls).not.toEqual([]));
  return title.calls.shift()!;
}

async function playTo(positionMs: number): Promise<void> {
  await title.report({ type: "initialized", durationMs: 40 * minutes, width: 16, height: 9 });
  await title.report({ type: "progress", positionMs, durationMs: 40 * minutes, bufferedMs: 0 });
}

const ask = (name: "nextEpisode" | "previousEpisode" | "minimize" | "expand" | "back") =>
  title.report({ type: "command", name });

/**
 * Places are stored in seconds but reported in milliseconds: 11 * minutes is stored as 660, and
 * 660 / 60 gives 11. Null means that no place was stored, which is not the same as 0.
 */
async function savedMinutes(item: ItemBox): Promise<number | null> {
  const progress = await find("persistentBox").readProgress(progressItemId(item));
  return progress && progress.seconds / 60;
}

test.each([
  ["when nobody was there meanwhile", true, 25 * minutes],
  ["but not when others may have gone on with it", false, 10 * minutes - 5000],
])("after a restart of the host the film goes on where it was, %s", async (_, isFirstPage, startMs) => {
  // Ten minutes in, of forty. A start from this place goes back five seconds, 600,000 - 5,000 =
  // 595,000 ms, whereas the lost place of 25 minutes is taken as it is.
  await find("persistentBox").saveProgress(progressItemId(episode(1, 1)), 600, 0.25);
  const before = platform();
  // Has to be set before `play`, since the page reads `isFirstPage` while it starts.
  setPlatform({ ...before, isFirstPage });
  void title.play(episode(1, 1), ["/good/1"], { lostPlaceMs: 25 * minutes });
  await told();
  expect(title.launches.at(-1)!.startPositionMs).toBe(startMs);
  setPlatform(before);
});

test("the next episode follows across seasons; each keeps its own place, also when it never starts", async () => {
  const closed = title.play(episode(1, 2), ["/good/2"]);
  await told();
  await playTo(10 * minutes);
  // The neighbours are looked up after the start without the start waiting for them; until they
  // are known there is no next episode to ask for.
  await vi.waitFor(() => expect(title.controller!.episodeSteps.value).toEqual({ hasPrevious: true, hasNext: true }));

  await ask("nextEpisode");
  await vi.waitFor(() => expect(title.engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(1));
  // The old episode may have something to say until it is gone
  await playTo(11 * minutes);
  expect(title.controller!.status.value).toBe("switching");
  await title.engine.sendOptions(offered(["/good/3"]), { isLast: true });
  expect(await told()).toMatch("load /good/3");
  expect(title.launches.at(-1)).toMatchObject({ title: "Capítulo 2x1", startPositionMs: 0 });
  // 2x1 was loaded but reported no progress, so closing now must leave it without a place; 1x2
  // keeps the 11 minutes of its late report.
  await ask("back");
  await closed;
  expect([await savedMinutes(episode(1, 2)), await savedMinutes(episode(2, 1))]).toEqual([11, null]);
});

test("the mini window outlives its page, comes back without a new start, and ends for another title", async () => {
  const closed = title.play(episode(1, 1), ["/good/a", "/good/b"]);
  await told();
  await ask("minimize");
  expect(title.calls).toEqual([]);
  await playTo(5 * minutes);
  await ask("minimize");
  await closed;
  expect(miniPlayerSession().showing.value).toBe(true);

  // Another title is chosen while the mini window still plays 1x1. The reports below must go on
  // counting for 1x1, and its address be renewed although its page has closed.
  find("mediaOptionsController").setNowPlaying(episode(2, 1));
  await title.report({ type: "progress", positionMs: 8 * minutes, durationMs: 40 * minutes, bufferedMs: 0 });
  await title.report({ type: "authFailure", code: 403 });
  expect([await told(), await told()]).toEqual(["minimize", "renew /good/a?2"]);

  void ask("expand");
  expect(await told()).toBe("load /good/a?2");
  expect(title.launches.at(-1)).toMatchObject({ adopt: true, title: "Capítulo 1x1", startPositionMs: 8 * minutes });
  // Its address is only for what plays: the site is asked for the next one
  expect(find("mediaOptionsController").options.value.map(({ url }) => url)).toEqual([null, null]);
  await playTo(9 * minutes);
  await ask("minimize");
  await vi.waitFor(() => expect(title.controller).toBeUndefined());
  // The title chosen during the mini window is back in the controller once the page that took the
  // window back has gone.
  expect(find("mediaOptionsController").item).toEqual(episode(2, 1));

  void title.play(episode(2, 1), ["/good/c"]);
  // The first call is still that of the minimize above; then the mini window is closed before the
  // new title opens.
  expect([await told(), await told(), await told()]).toEqual([
    "minimize",
    "close",
    expect.stringMatching("open /good/c"),
  ]);
  expect(await savedMinutes(episode(1, 1))).toBe(9);
});

test("what breaks off in the mini window comes to the front to say so, and asks the site for another address", async () => {
  const closed = title.play(episode(1, 1), ["/good/a"]);
  await told();
  await playTo(5 * minutes);
  await ask("minimize");
  await closed;
  const findAgain = title.lose("/good/a");
  await title.report({ type: "error", code: 2004, name: "ERROR_CODE_IO", message: "" });
  // Drops the calls up to here, so that the next one taken is the answer to expand.
  title.calls.length = 0;
  void ask("expand");
  expect(await told()).toBe("resume");
  await vi.waitFor(() => expect(title.controller?.status.value).toBe("failedAll"));
  findAgain();
  await title.report({ type: "command", name: "retry" });
  expect(await told()).toBe("load /good/a?2");
  expect(title.launches.at(-1)).toMatchObject({ startPositionMs: 5 * minutes });
});

test.each([
  ["a title", episode(1, 2)],
  ["what belongs to none", null],
])("%s plays on after each reload", async (_, item) => {
  const options = find("mediaOptionsController");
  const closed = item
    ? title.play(item, ["/good/a", "/good/b"])
    : playSingleOption(readOptions(offered(["/good/a"]))[0]!);
  expect(await told()).toMatch("open /good/a");
  await playTo(10 * minutes);

  for (let reload = 0; reload < 2; reload++) {
    // A second navigator over the same history reads the kept pages as a reload would, with the
    // arguments the playing page last stored.
    const page = new Navigator(title.services.device.platform.history);
    const kept = page.keptPages.at(-1)!;
    page.dispose();
    await ask("back");
    await closed;
    await vi.waitFor(() => expect(title.controller).toBeUndefined());
    title.calls.length = 0;
    // Leaves the controller without a title, so the page has to get it back from `kept.arguments`.
    options.setNowPlaying(null);

    void find("navigator").toNamed(kept.name, kept.arguments);
    if (item) {
      await vi.waitFor(() => expect(title.engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(reload + 1));
      // Sites answer in any order
      await title.engine.sendOptions(offered(["/good/b"]));
      // With b already first in the list, index 0 is now the wrong source; a has to be found again
      // by what was kept of it.
      await title.engine.sendOptions(offered(["/good/a"]), { isLast: true });
    }
    expect(await told()).toMatch("open /good/a");
    expect(title.controller!.item.value).toEqual(item);
    await playTo(10 * minutes);
  }
});
