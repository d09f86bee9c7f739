/*
 * Plays a scripted title through the real playback code and checks which source follows when one
 * stays silent, breaks off, is refused or is replaced by the viewer. A test starts `title.play`
 * without awaiting it, feeds in player events through `title.report`, and reads what the player
 * was told from the shared list `title.calls`. `told` takes entries off that list in order, so an
 * empty list means that nothing unexpected was asked of the player. Time is faked and moved by
 * hand, which lets limits of many seconds pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { FullScreenPlayer } from "../players/full_screen_player.ts";
import { createScriptedTitle, offered } from "../testing/scripted_title.ts";

/**
 * The id is also the key under which the tests save and read watching progress.
 */
const film = ItemBox.make({ id: "1", title: "Órbita", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
const hour = 3_600_000;

let title: Awaited<ReturnType<typeof createScriptedTitle>>;
/** The next thing that the player is told. */
async function told(): Promise<string> {
  // Polling under fake timers moves the fake clock a little on each try, so the time checks below
  // leave some slack instead of hitting a limit exactly.
  await vi.waitFor(() => expect(title.calls).not.toEqual([]));
  return title.calls.shift()!;
}
/**
 * Stands for the first sign of a picture; an attempt counts as playing from here on.
 */
const start = () => title.report({ type: "initialized", durationMs: hour, width: 16, height: 9 });
const progress = (positionMs: number, bufferedMs = 0) =>
  title.report({ type: "progress", positionMs, durationMs: hour, bufferedMs });
/**
 * Without `httpStatus` it is a plain read error; with 403 it is a refusal of the address, which is
 * handled by renewal.
 */
const fail = (httpStatus?: number) =>
  title.report({ type: "error", code: 2004, name: "ERROR_CODE_IO", message: "", httpStatus });

beforeEach(async () => {
  // Set up before the clock is faked, so that whatever it waits for runs in real time.
  title = await createScriptedTitle();
  // Just these are faked; other ways of scheduling stay real, so requests can still complete while
  // the clock stands still.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] });
});
afterEach(async () => {
  // The real clock comes back first, or a timed step in `close` would wait for a clock that nobody
  // moves.
  vi.useRealTimers();
  await title.close();
});

test.each([
  ["from the beginning", 0, 12_000],
  ["from where it was left", 600, 20_000],
])("a source that never starts gives way to the next one, %s", async (_name, seconds, limitMs) => {
  // The last argument is the watched share of the hour: 600 s of 3600 s is one sixth.
  await find("persistentBox").saveProgress(film.id, seconds, seconds / 3600);
  void title.play(film, ["/good/silent", "/good/next"]);
  expect(await told()).toBe("open /good/silent?1");
  // One second before the limit nothing may have happened yet; the next 1.5 s cross it, for
  // example 11 s and then 12.5 s against 12 s.
  await vi.advanceTimersByTimeAsync(limitMs - 1000);
  expect(title.calls).toEqual([]);
  await vi.advanceTimersByTimeAsync(1500);
  // The first source is opened, later ones are loaded into the player that is there. The number
  // after the question mark grows with each address the site hands out.
  expect(await told()).toBe("load /good/next?2");
  // Resuming steps back five seconds: 600 s saved gives 595,000 ms, and 0 stays 0. Both launches
  // get the same place, since the silent source never moved it.
  expect(title.launches.map(({ startPositionMs }) => startPositionMs)).toEqual(
    Array(2).fill(Math.max(0, seconds - 5) * 1000),
  );
});

test("a clip in the place of the film leaves it where it was, for the next source too", async () => {
  void title.play(film, ["/good/film", "/good/clip"]);
  await told();
  await start();
  await progress(213_000);
  await title.report({ type: "command", name: "pickSource", index: 1 });
  // A string given to `toMatch` need just be contained, so the address number is left open here.
  expect(await told()).toMatch("load /good/clip");
  // Half a minute where an hour is expected: neither its position of 5 s nor its end may count for
  // the film.
  const clip = { durationMs: 30_000, bufferedMs: 0 };
  await title.report({ type: "initialized", ...clip, width: 16, height: 9 });
  await title.report({ type: "progress", positionMs: 5000, ...clip });
  await title.report({ type: "ended" });
  await title.report({ type: "command", name: "pickSource", index: 0 });
  expect(await told()).toMatch("load /good/film");
  // Exactly where the film was, without the five seconds back, because the place comes from this
  // viewing and not from saved progress. Had the clip's end counted, it would be 0.
  expect(title.launches.at(-1)!.startPositionMs).toBe(213_000);
  expect(await find("persistentBox").readProgress(film.id)).toMatchObject({ seconds: 213 });
});

test("while the line is gone no source is at fault: the same one goes on at its place when it is back", async () => {
  const { line } = platform();
  const back = Promise.withResolvers<void>();
  void title.play(film, ["/good/film", "/good/other"]);
  await told();
  await start();
  await progress(600_000);
  // Both answers of the line are replaced, so that the test decides when it is gone and when it
  // returns.
  const isGone = vi.spyOn(line, "isGone").mockResolvedValue(true);
  vi.spyOn(line, "back").mockReturnValue(back.promise);
  await fail();
  // Five minutes are far beyond any start limit used here; still neither the next source nor the
  // end of the search may come.
  await vi.advanceTimersByTimeAsync(300_000);
  // Any call to the player would show up as an extra entry behind the status.
  expect([title.controller!.status.value, ...title.calls]).toEqual(["switching"]);
  isGone.mockResolvedValue(false);
  back.resolve();
  expect(await told()).toMatch("load /good/film");
  expect(title.launches.at(-1)!.startPositionMs).toBe(600_000);
});

test("a source that gets on is waited for longer, and one that starts late is kept while nothing else plays", async () => {
  // Keeps the second source from being ready, so that the first can be given up while nothing has
  // taken its place.
  const release = title.hold("/good/second");
  void title.play(film, ["/good/slow", "/good/second"]);
  await told();
  const { status } = title.controller!;
  // The buffer grows every 10 s, up to 30 s in all. That is well past the 12 s limit, which shows
  // that growth extends the wait.
  for (let bufferedMs = 100; bufferedMs <= 300; bufferedMs += 100) {
    await vi.advanceTimersByTimeAsync(10_000);
    await progress(0, bufferedMs);
  }
  expect(status.value).toBe("loading");
  // Without growth 12.5 s are enough to give it up.
  await vi.advanceTimersByTimeAsync(12_500);
  expect(status.value).toBe("switching");

  // The start comes after the attempt was given up as late, and still brings it back to playing.
  await start();
  expect(status.value).toBe("playing");
  // The second source is ready now, but must not push out the one that plays. The selection has to
  // be back at 0 as well, or the next failure would continue from the wrong place.
  release();
  await vi.advanceTimersByTimeAsync(1000);
  expect(title.calls).toEqual([]);
  expect(find("mediaOptionsController").selectedIndex).toBe(0);
});

test("what only the probe rejected is tried in the end; then the search is over until the viewer begins it anew", async () => {
  void title.play(film, ["/good/a", "/gone/b", "/good/c"]);
  expect(await told()).toBe("open /good/a?1");
  await fail();
  // The probe turned down `/gone/b` because `/good/c` could still follow. Its address had been
  // handed out as number 2, hence the 3 here.
  expect(await told()).toBe("load /good/c?3");
  await fail();
  // With the last option failed, the rejected one gets its turn without another probe.
  expect(await told()).toMatch("load /gone/b");
  await fail();
  const { status, errorDetail } = title.controller!;
  await vi.waitFor(() => expect(status.value).toBe("failedAll"));
  // The reason of the last failure stays; the general text about all sources would hide it.
  expect(errorDetail.value).toBe("The source could not be read.");

  await title.report({ type: "command", name: "retry" });
  expect(await told()).toMatch("load /good/a");
  expect(status.value).toBe("loading");
});

test("a source that comes late is asked for before the rejected ones get their second try", async () => {
  void title.play(film, []);
  await vi.waitFor(() => expect(title.engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(1));
  await title.engine.sendOptions(offered(["/gone/a", "/good/b"]));
  expect(await told()).toMatch("open /good/b");
  await fail();
  await vi.waitFor(() => expect(title.controller!.status.value).toBe("switching"));
  // The search is still running, so the rejected source has to wait for what may yet arrive.
  expect(title.calls).toEqual([]);
  await title.engine.sendOptions(offered(["/good/late"]));
  expect(await told()).toMatch("load /good/late");
  await fail();
  // An empty last batch ends the search, which is what releases `/gone/a`.
  await title.engine.sendOptions([], { isLast: true });
  expect(await told()).toMatch("load /gone/a");
});

test("a search that begins anew and finds nothing says so", async () => {
  void title.play(film, []);
  // `count` is the total number of searches so far, so 2 waits for the second request and can't be
  // satisfied by the first.
  const endSearch = async (count: number) => {
    await vi.waitFor(() => expect(title.engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(count));
    await title.engine.sendOptions([], { isLast: true });
    await vi.waitFor(() => expect(title.controller!.status.value).toBe("failedAll"));
    return title.controller!.errorDetail.value;
  };
  expect(await endSearch(1)).toBe("Every source that is available was tried.");
  // Not awaited: the search it begins gets its answer from the `endSearch` call that follows.
  void title.controller!.retryAllSources();
  expect(await endSearch(2)).toBe("No available sources were found.");
});

test("a refused address is renewed once, whatever the player reports, and the film goes on", async () => {
  void title.play(film, ["/good/a", "/good/b"]);
  await told();
  await start();
  await progress(60_000);
  const asked = title.engine.countOf("getIfoMediasExtractors");
  // Three reports of one refusal arrive together; they must end in one renewal and one question to
  // the site.
  await Promise.all([title.report({ type: "authFailure", code: 403 }), fail(403), fail(403)]);
  expect([await told(), await told()]).toEqual(["renew /good/a?2", "retry"]);
  expect(title.engine.countOf("getIfoMediasExtractors")).toBe(asked + 1);

  // So soon after it, another address wouldn't help
  await fail(403);
  expect(await told()).toMatch("load /good/b");
  expect(title.launches.at(-1)!.startPositionMs).toBe(60_000);
});

test("a refusal before the start is remembered: what breaks off soon after gets a new address", async () => {
  void title.play(film, ["/good/a", "/good/b"]);
  await told();
  await title.report({ type: "authFailure", code: 403 });
  await start();
  await progress(10_000);
  // A refusal alone, while the source still gets on, changes nothing yet.
  expect(title.calls).toEqual([]);
  // This error carries no status, so the renewal that follows can come from the remembered refusal
  // alone.
  await fail();
  expect([await told(), await told()]).toEqual(["renew /good/a?2", "retry"]);
});

test("an address that failed is never tried again: the site is asked each time the viewer tries again", async () => {
  void title.play(film, ["/good/a"]);
  await told();
  await start();
  const { status } = title.controller!;
  const tryAgain = () => title.report({ type: "command", name: "retry" });
  const asked = () => title.engine.countOf("getIfoMediasExtractors");

  // Chosen by hand
  await title.report({ type: "command", name: "pickSource", index: 0 });
  // The address hasn't failed yet, so choosing the same source by hand may use number 1 again.
  expect(await told()).toBe("load /good/a?1");
  await fail();
  // A source chosen by hand doesn't give way to another one; the viewer is asked instead.
  await vi.waitFor(() => expect(status.value).toBe("failedManual"));
  await tryAgain();
  expect(await told()).toBe("load /good/a?2");

  await start();
  await title.report({ type: "authFailure", code: 403 });
  expect(await told()).toBe("renew /good/a?3");
  // From here the site has no address for this source until `findAgain` is called.
  const findAgain = title.lose("/good/a");
  await fail();
  await vi.waitFor(() => expect(status.value).toBe("failedAll"));
  const before = asked();
  await tryAgain();
  // The extra request proves that the old address wasn't simply taken up again.
  await vi.waitFor(() => expect([status.value, asked()]).toEqual(["failedAll", before + 1]));
  findAgain();
  await tryAgain();
  // Number 4 follows 3, as the vain question in between handed out no address.
  expect(await told()).toBe("load /good/a?4");
});

test("an address that came with the option plays at once; when it failed or was replaced, the site is asked first", async () => {
  const [option] = offered(["/good/a"]);
  const url = `${title.origin}/good/offered`;
  void title.play(film, []);
  await vi.waitFor(() => expect(title.engine.countOf("getInfoMediasOptOrDeepLinks")).toBe(1));
  await title.engine.sendOptions([{ ...option, url }], { isLast: true });
  expect(await told()).toBe("open /good/offered");
  expect(title.engine.countOf("getIfoMediasExtractors")).toBe(0);

  const failAndTryAgain = async () => {
    await fail();
    await vi.waitFor(() => expect(title.controller!.status.value).toBe("failedAll"));
    await title.report({ type: "command", name: "retry" });
    return told();
  };
  expect(await failAndTryAgain()).toBe("load /good/a?1");
  const findAgain = title.lose("/good/a");
  // The site is asked first but finds nothing, so the address that came with the option is the
  // last resort.
  expect(await failAndTryAgain()).toBe("load /good/offered");
  findAgain();

  await start();
  await title.report({ type: "authFailure", code: 403 });
  expect(await told()).toBe("renew /good/a?2");
  await vi.advanceTimersByTimeAsync(60_000);
  await title.report({ type: "command", name: "pickSource", index: 0 });
  // Neither the offered address nor the renewed number 2 is used; the site hands out a new one.
  expect(await told()).toBe("load /good/a?3");
});

test("a film that breaks off after a while is tried twice more before the next source", async () => {
  void title.play(film, ["/good/a", "/good/b"]);
  const tried = [await told()];
  for (let time = 0; time < 3; time++) {
    await start();
    // Position and clock advance together for 25 s in each round: over the 20 s that earn another
    // try, under the 60 s that would set the count of retries back.
    for (let second = 0; second <= 25; second++) {
      await progress(60_000 + (time * 30 + second) * 1000);
      vi.setSystemTime(Date.now() + 1000);
    }
    await fail();
    tried.push(await told());
  }
  expect(tried.map((call) => call.split("?")[0])).toEqual([
    "open /good/a",
    "load /good/a",
    "load /good/a",
    "load /good/b",
  ]);
});

test("what the viewer chooses while a failed source is let go stays", async () => {
  const letGo = Promise.withResolvers<void>();
  // Just the first release hangs; later ones run the real method.
  const release = vi.spyOn(FullScreenPlayer.prototype, "release").mockReturnValueOnce(letGo.promise);
  void title.play(film, ["/good/a", "/good/b", "/good/c"]);
  await told();
  await fail();
  await vi.waitFor(() => expect(release).toHaveBeenCalled());
  const options = find("mediaOptionsController");
  // The choice falls into the gap between the failure and the decision about what follows.
  void options.loadPlayOption(options.options.value[2]!, false);
  expect(await told()).toMatch("load /good/c");
  await start();
  letGo.resolve();
  await vi.advanceTimersByTimeAsync(1000);
  // The old failure wakes up late and must find that its attempt is no longer the present one.
  expect([title.calls, options.selectedIndex, title.controller!.status.value]).toEqual([[], 2, "playing"]);
});

test("nothing plays when the page was closed before", async () => {
  const release = title.hold("/good/a");
  const closed = title.play(film, ["/good/a"]);
  // The address has been asked for but not delivered when the page closes, so its late arrival is
  // what gets tested.
  await vi.waitFor(() => expect(title.engine.countOf("getIfoMediasExtractors")).toBe(1));
  await title.controller!.requestClose();
  await closed;
  release();
  await vi.advanceTimersByTimeAsync(5000);
  expect(title.calls).toEqual([]);
});
