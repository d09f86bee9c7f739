/*
 * Runs whole casts against a scripted television under fake time, and checks what was sent, which
 * place was saved and what the user was told. A test starts a cast, lets `settle` run the timers
 * and promises that are due, and then reports what the television does, since a cast counts as
 * begun only after such a report. Casts of files, torrents and opened content are therefore kept
 * as promises and awaited after the report. Times are chosen just before and just after a limit,
 * so changing a limit in the code breaks the test that describes it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { CastFailure } from "../../cast/models/cast_failure.ts";
import { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { defaultBuffering } from "../../player_kit/sources/buffering.ts";
import { createDataSource } from "../../player_kit/sources/data_source.ts";
import type { TarvixDataSourceType } from "../../player_kit/sources/source_kinds.ts";
import { defaultTorrentOptions } from "../../player_kit/sources/torrent_options.ts";
import { ProgItem } from "../../shared/messages/index.ts";
import { currentSnackBar } from "../../ui_kit/overlays/messages.ts";
import { createScriptedCast, source, television, titleItem } from "../testing/scripted_cast.ts";

/**
 * The helpers below read this variable when they are called, so they follow along when a test puts
 * a second scripted cast in its place.
 */
let tv: ReturnType<typeof createScriptedCast>;
const film = titleItem("1");
const other = titleItem("2");
/**
 * The addresses end in a.mp4 to e.mp4, so index 2 is c.mp4 and shows as 3/5.
 */
const five = ["a", "b", "c", "d", "e"].map((name) => source(name));
const minute = 60_000;
const hour = 60 * minute;

// Time is faked before the cast is made, so that no timer set up by it runs on the real clock. The
// connected report must come before any test casts, because without it the session answers with a
// hint to choose a receiver.
beforeEach(() => {
  vi.useFakeTimers();
  tv = createScriptedCast();
  tv.report({ connection: "connected", device: television });
});
afterEach(() => {
  tv.close();
  vi.useRealTimers();
});

/**
 * With 0 it still runs what is due now and lets pending promises go on, which is what most steps
 * wait for. The async form is needed because timers here are set from within promise callbacks.
 */
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
/**
 * What went out, in order, without the host. A local file has no address, so its path stands in.
 */
const sent = () => tv.loads.map(({ url, localPath }) => (url ?? localPath)!.replace("https://films.test/", ""));
const counter = () => tv.session.castPreparation.value?.counter;
const play = (position: number, duration = hour) => tv.report({ playback: "playing", position, duration });
/** Long enough for the television to know where it is. */
const playOn = async (position: number) => {
  // The first report starts the 2.5 s in which CastProgress takes no position. The same report 3 s
  // later is the first that counts, and it is saved at once because nothing was saved since the
  // film went out.
  play(position);
  await settle(3000);
  play(position);
};

// The search starts at the chosen index and doesn't wrap around: a and b, which come before c, are
// not tried, so three loads are all there are.
test("A silent receiver gets the chosen source and those after it, 24 s each, then the search ends with a word", async () => {
  await tv.cast(film, five, 2);
  for (const [name, badge] of Object.entries({ "c.mp4": "3/5", "d.mp4": "4/5", "e.mp4": "5/5" })) {
    await settle();
    expect([sent().at(-1), counter()]).toEqual([name, badge]);
    // 23.9 s and 0.1 s make up the 24 s. The same source must still be the last one sent just
    // before the limit; the next round then expects its successor.
    await settle(23_900);
    expect(sent().at(-1)).toBe(name);
    await settle(100);
  }
  expect(sent()).toHaveLength(3);
  expect(tv.messages).toEqual(["No other compatible source was found."]);
  expect(tv.session.castPreparation.value).toBeNull();
});

// The longer time replaces the shorter one at the first sign of fetching, and later signs don't
// extend it.
test("A receiver that fetches the film gets 36 s from its first word, once", async () => {
  await tv.cast(film, five);
  await settle(20_000);
  tv.report({ playback: "buffering", position: 0 });
  await settle(30_000);
  tv.report({ playback: "buffering" });
  // The first word came at 20 s, so the limit lies at 56 s. The second one at 50 s changes
  // nothing: at 55.9 s there is still one load, at 56 s there are two.
  await settle(5900);
  expect(sent()).toHaveLength(1);
  await settle(100);
  expect(sent()).toHaveLength(2);
});

test("The time that the gateway needs doesn't count, and what the receiver still plays is no start", async () => {
  const gateway = Promise.withResolvers<void>();
  // As long as this promise is open, `loadCastMedia` hasn't resolved and the waiter hasn't been
  // handed over, so its 24 s haven't begun.
  tv.script.load = () => gateway.promise;
  await tv.cast(film, five);
  await settle(30_000);
  // Comes before the hand-over, so it must be taken for the film before and leave the preparation
  // running.
  play(minute);
  expect(tv.session.preparing.value).toBe(true);
  gateway.resolve();
  // 53.9 s after the cast, but only 23.9 s after the gateway was done, hence still one load.
  await settle(23_900);
  expect(sent()).toHaveLength(1);
  play(0);
  await settle();
  expect(tv.session.preparing.value).toBe(false);
  expect(tv.history).toEqual(["1"]);
});

test("An HLS source that doesn't start through the gateway is sent once more by its own address", async () => {
  const subtitles = [{ file: "https://films.test/es.vtt", label: "es" }];
  await tv.cast(film, [source("a", { videoFormat: "hls", headers: new Map([["referer", "x"]]), subtitles }), five[1]!]);
  await settle();
  // The first try goes through the gateway with the headers and subtitles of the source; the label
  // "es" arrives as the language.
  expect(tv.loads[0]).toMatchObject({ forceGateway: true, headers: { referer: "x" }, subtitles: [{ language: "es" }] });
  await settle(24_000);
  // The second try has the same address but carries neither headers nor subtitles. Only when this
  // one has had its 24 s as well does b follow.
  expect(tv.loads[1]).toMatchObject({ url: tv.loads[0]!.url, forceGateway: false, headers: {}, subtitles: [] });
  await settle(24_000);
  expect(sent()).toEqual(["a.mp4", "a.mp4", "b.mp4"]);
});

test("A source without a name is shown under the film's", async () => {
  await tv.cast(film, [source("a", { title: "", label: "Server A" })]);
  await settle();
  expect(tv.loads[0]?.title).toBe(`${film.title}\nServer A`);
});

// Both rounds let c run out of time and then start after all. In the first, d is still held back
// by the track sheet; in the second, d has already been sent.
test("A source that starts after its time is kept, unless another one has gone out to the receiver", async () => {
  for (const isNextSent of [false, true]) {
    const sheet = Promise.withResolvers<void>();
    await tv.cast(film, five, 2);
    await settle();
    const { length } = tv.loads;
    // Set only after c went out, so it holds back d and not c.
    tv.script.pickTracks = async (question) => {
      if (!isNextSent) await sheet.promise;
      return tv.noChange(question);
    };
    await settle(24_000);
    expect(counter()).toBe("4/5");
    // The last load before d is c, so this is the late start of c, whichever round it is.
    tv.report({ playback: "playing", position: 1000, media: tv.loads[length - 1]! });
    await settle();
    sheet.resolve();
    await settle();
    // First round: c is kept, index 2 stays selected and d doesn't go out even when its sheet is
    // answered. Second round: d is the one waited for, so index 3 stays selected and the
    // preparation goes on.
    expect(tv.loads).toHaveLength(isNextSent ? length + 1 : length);
    expect(tv.session.sources.value?.selectedIndex).toBe(isNextSent ? 3 : 2);
    expect(tv.session.preparing.value).toBe(isNextSent);
  }
});

test("Another choice ends the one before without a word, and is the only one that goes out", async () => {
  await tv.cast(film, five);
  await settle();
  tv.session.switchToCastOption(3);
  await settle();
  expect(sent()).toEqual(["a.mp4", "d.mp4"]);
  play(1000);
  // Long past every time limit, so a timer left over from the first choice would show up here as a
  // third load or a message.
  await settle(10 * minute);
  expect([sent().length, tv.history, tv.messages]).toEqual([2, ["1"], []]);
});

test("What the receiver was playing is followed by the next source when it breaks off, at the same place", async () => {
  await tv.cast(film, five);
  await settle();
  await playOn(20 * minute);
  // The failure is reported with position 0, which must not replace the 20 minutes noted before.
  // The next source begins at 1,200,000 - 5000 = 1,195,000 ms.
  tv.report({ playback: "failed", position: 0 });
  await settle();
  expect(tv.loads[1]).toMatchObject({ url: five[1]!.url, startPosition: 20 * minute - 5000 });
});

test("The next page goes on with the sources of what the receiver plays", async () => {
  const headers = new Map([["referer", "x"]]);
  await tv.cast(film, [five[0]!, source("b", { headers }), five[2]!], 1);
  await settle();
  const [media] = tv.loads;
  // Closing and making a new scripted cast stands for another page: what it knows of the film
  // comes from the media that the television reports.
  tv.close();

  tv = createScriptedCast();
  tv.report({ connection: "connected", device: television, media: media!, playback: "playing", position: minute });
  // The whole list is restored with its headers and the playing index 1. That is why the failure
  // below leads to c, while the history stays empty, as this page didn't start the film itself.
  expect(tv.session.sources.value).toMatchObject({ selectedIndex: 1, options: [{}, { headers }, {}] });
  tv.report({ playback: "failed" });
  await settle();
  expect([sent(), tv.history]).toEqual([["c.mp4"], []]);
});

test("The place is kept every 10 s, at the end and at a loss, always under the film that it belongs to", async () => {
  await tv.cast(film, five);
  await settle();
  // The place of something else
  play(50 * minute);
  // The 50 minutes above start the settling time at second 0. Seconds 1 and 2 are too early, so
  // the first place saved is 603 s at second 3, and the 10 s interval then gives 613 and 623.
  for (let second = 1; second <= 30; second++) {
    await settle(1000);
    play(10 * minute + second * 1000);
  }
  expect(tv.saved.map(([, seconds]) => seconds)).toEqual([603, 613, 623]);

  // The film before plays on while the next one is prepared
  const sheet = Promise.withResolvers<void>();
  // Holds the second film in preparation, so that the next report of 15 minutes still belongs to
  // the first one.
  tv.script.pickTracks = async (question) => {
    await sheet.promise;
    return tv.noChange(question);
  };
  await tv.cast(other, five);
  await settle();
  // Only 7 s have passed since 623 was saved, so the interval isn't due. The 900 s are kept
  // nevertheless, because `follow` saves the old film's place before it takes over the next.
  play(15 * minute);
  sheet.resolve();
  await settle();
  tv.report({ playback: "loading", position: 15 * minute });
  tv.report({ playback: "buffering", position: 0 });
  play(15 * minute);
  await settle(3000);
  play(50 * minute);
  tv.report({ playback: "ended", position: 0 });
  // The 15 minutes that the television still tells at first fall into the settling time and don't
  // reach film 2. The end comes with position 0, which is ignored as well, so 50 minutes = 3000 s
  // is the one place saved.
  expect(new Set(tv.saved.filter(([id]) => id === "2").map(([, seconds]) => seconds))).toEqual(new Set([3000]));
  expect(tv.progress.get("1")).toMatchObject({ seconds: 900 });

  // Less than 10 s after the last save, so this place is stored by the disconnection and not by
  // the interval.
  play(51 * minute);
  tv.report({ connection: "disconnected", media: null, position: 0 });
  expect(tv.progress.get("2")).toMatchObject({ seconds: 3060 });
});

test("A clip in the place of the film leaves it where it was, also when it ends", async () => {
  tv.progress.set("1", ProgItem.make({ id: "1", seconds: 600, ratio: 600 / 3600 }));
  await tv.cast(film, five);
  await settle();
  // The clip reports 30 s in all instead of an hour, and plays beyond the settling time, so its
  // positions are really offered to the place of the film.
  for (const position of [1000, 20_000, 29_000]) {
    tv.report({ playback: "playing", position, duration: 30_000, media: tv.loads[0]! });
    await settle(3000);
  }
  tv.report({ playback: "ended", position: 30_000 });
  tv.session.switchToCastOption(1);
  await settle();
  // Still the 600 s from before the clip, less 5 s.
  expect(tv.loads[1]!.startPosition).toBe(595_000);
  expect(tv.saved).toEqual([]);
});

// The cases without a saved place come first, since what is set in `tv.progress` is there for the
// later ones too.
test("A film begins a little before the place that it has here, or was left at", async () => {
  const cases = [
    { local: 10 * minute, startsAt: 10 * minute - 5000 },
    { local: 59_000, startsAt: 0 },
    { local: 59 * minute, startsAt: 0 },
    { saved: 600, startsAt: 595_000 },
    { saved: 600, local: 20 * minute, of: "2", startsAt: 595_000 },
    { saved: 600, seekOpt: false, startsAt: 0 },
    { saved: 600, isLive: true, startsAt: 0 },
  ];
  // 10 minutes become 595,000 ms, whereas 59 s and 59 minutes of an hour begin at 0. An open film
  // with another id is passed over in favour of the saved place. With `seekOpt` off, or for a live
  // source, even a saved place isn't used.
  for (const { local, saved, of = "1", seekOpt = true, isLive = false, startsAt } of cases) {
    tv.state.seekOpt.value = seekOpt;
    tv.local.place = local ? { progressId: of, address: "", position: local, duration: hour } : null;
    if (saved) tv.progress.set("1", ProgItem.make({ id: "1", seconds: saved, ratio: saved / 3600 }));
    await tv.cast(film, [source("a", { isLive })]);
    await settle();
    expect(tv.loads.at(-1)!.startPosition).toBe(startsAt);
    // Whatever is open here is paused, even if it is a different film from the one cast.
    expect(tv.local.isPaused).toBe(local !== undefined);
    // No start was reported, so the attempt would otherwise still be waiting when the next case
    // begins.
    tv.session.cancelCastPreparation();
  }
});

test("Once the television is further on, its place counts, also for the player here when the television is lost", async () => {
  tv.local.place = { progressId: "1", address: "", position: 10 * minute, duration: hour };
  await tv.cast(film, five);
  await settle();
  await playOn(40 * minute);
  tv.session.switchToCastOption(1);
  await settle();
  // The 40 minutes seen on the television win over the 10 minutes of the player here: 2,400,000 -
  // 5000 ms.
  expect(tv.loads[1]!.startPosition).toBe(40 * minute - 5000);
  play(41 * minute);
  await settle();
  tv.report({ connection: "disconnected", media: null });
  expect(tv.messages).toEqual(["The cast disconnected."]);
});

test("A television out of reach has its film offered here at once, and not again when it is lost for good", async () => {
  tv.local.place = { progressId: "1", address: "", position: 10 * minute, duration: hour };
  await tv.cast(film, five);
  await settle();
  await playOn(20 * minute);
  // Away for 1 s and back again: the 10 s that follow must stay without a notice.
  tv.report({ connection: "suspended" });
  await settle(1000);
  tv.report({ connection: "connected" });
  await settle(10_000);
  expect(tv.messages).toEqual([]);
  // This time it stays away for 3 s, which is enough for the notice although the connection hasn't
  // been given up yet.
  tv.report({ connection: "suspended" });
  await settle(3000);
  expect(tv.messages).toEqual(["The cast disconnected."]);
  const { action } = currentSnackBar.value!.options;
  // The loss for good comes after the notice is already up, so it must not add a second one.
  tv.report({ connection: "failed" });
  expect(tv.messages).toHaveLength(1);
  action!.run();
  // The player here goes on at the exact place of the television, without the 5 s that a new load
  // goes back.
  expect(tv.local.continuedAt).toBe(20 * minute);
});

test("A receiver that is lost while a film is prepared is reached again, unless the user left it", async () => {
  // What sets the last case apart is the final "disconnected", which counts as leaving. A
  // "disconnecting" that ends in "failed" doesn't.
  const cases = [
    { connections: ["failed"], isSent: true },
    { connections: ["disconnecting", "failed"], isSent: true },
    { connections: ["reconnecting"], isSent: true },
    { connections: ["disconnecting", "disconnected"], isSent: false },
  ] as const;
  for (const { connections, isSent } of cases) {
    // Keeps the film in preparation while the connection changes, so the loss comes before
    // anything is sent.
    const sheet = Promise.withResolvers<void>();
    tv.script.pickTracks = async (question) => {
      await sheet.promise;
      return tv.noChange(question);
    };
    const { length } = tv.loads;
    await tv.cast(film, five);
    await settle();
    for (const connection of connections) tv.report({ connection });
    expect(tv.session.preparing.value).toBe(isSent);
    sheet.resolve();
    await settle();
    expect(tv.loads.length - length).toBe(isSent ? 1 : 0);
    tv.session.cancelCastPreparation();
    // Gives the next case a connected receiver; the last device is forgotten once the user has
    // left.
    tv.report({ connection: "connected" });
  }
  // One reconnection for each of the three cases that are sent, none for the receiver that was
  // left.
  expect(tv.connects).toHaveLength(3);
  expect(tv.messages).toEqual([]);
});

test("A receiver that is lost with the film on its way ends the cast quietly", async () => {
  await tv.cast(film, five);
  await settle();
  // Unlike in the test before, the film is already out. The loss then ends the attempt, and two
  // minutes later no further source has been tried.
  tv.report({ connection: "failed" });
  await settle(2 * minute);
  expect([sent().length, tv.history, tv.messages, tv.session.castPreparation.value]).toEqual([1, [], [], null]);
});

test("A film that plays on keeps its own sources when the user doesn't want another one after all", async () => {
  await tv.cast(film, five);
  await settle();
  play(minute);
  await settle();
  const chosen = () => tv.session.sources.value?.selectedIndex;
  // Null is the answer of a user who closes the track sheet. The choice of index 2 is undone, and
  // what plays stays selected.
  tv.script.pickTracks = async () => null;
  tv.session.switchToCastOption(2);
  await settle();
  expect([chosen(), sent(), tv.session.castPreparation.value]).toEqual([0, ["a.mp4"], null]);
  await tv.cast(other, [source("gone")]);
  await settle();
  // Even a closed sheet for another title leaves the five sources of the playing film in place.
  expect([chosen(), tv.session.sources.value?.options.length]).toEqual([0, 5]);

  tv.script.pickTracks = async (question) => tv.noChange(question);
  tv.session.switchToCastOption(2);
  await settle();
  // The source c is out but hasn't been reported playing, so the history still holds just the
  // first start.
  expect([sent(), tv.history]).toEqual([["a.mp4", "c.mp4"], ["1"]]);
});

test("Nobody is late while the user chooses tracks; closing that sheet ends the cast without a word", async () => {
  const sheet = Promise.withResolvers<null>();
  tv.script.pickTracks = () => sheet.promise;
  await tv.cast(film, five);
  // Far beyond the 24 s, yet nothing runs out: nothing was sent, so there is no receiver to wait
  // for.
  await settle(10 * minute);
  sheet.resolve(null);
  await settle(10 * minute);
  expect([sent(), tv.messages, tv.session.castPreparation.value]).toEqual([[], [], null]);

  tv.script.pickTracks = async (question) => tv.noChange(question);
  // The list outlives the closed sheet, so a source can still be picked from it.
  tv.session.switchToCastOption(0);
  await settle();
  expect(sent()).toEqual(["a.mp4"]);
});

test("An origin that refuses the gateway is asked for a new address; what the user opened by hand ends with a word", async () => {
  const refuse = () => tv.refusals.emit({ statusCode: 403, message: "The source refused the gateway" });
  await tv.cast(film, five);
  await settle();
  // The first source is still being waited for when it is refused, so b follows at once instead of
  // after 24 s.
  refuse();
  await settle();
  expect(sent()).toEqual(["a.mp4", "b.mp4"]);
  play(1000);
  await settle();

  // Not awaited yet: the promise waits for the television to play, which is reported two lines
  // further down.
  const casting = tv.session.castLocalFile({ path: "/films/a.mkv", title: "Own film", subtitles: [] });
  await settle();
  play(1000);
  expect(await casting).toBe(true);
  // A single file has no next source, so the refusal ends the cast with a message and nothing more
  // is sent.
  refuse();
  await settle(2 * minute);
  expect(sent()).toEqual(["a.mp4", "b.mp4", "/films/a.mkv"]);
  expect(tv.messages).toEqual([
    "This source is cast through this computer. Lumora has to keep running here while it plays on the receiver.",
    expect.stringContaining("The file could not be sent to the receiver."),
  ]);
});

test("A refused address is found anew, but not twice in half a minute; a film that plays goes on with the new one", async () => {
  let found = 0;
  // Set on the prototype, so it holds for whichever controller the session uses, and has to be
  // taken back at the end for the tests that follow.
  const resolve = vi.spyOn(MediaOptionsController.prototype, "reresolveOption");
  // Numbers the addresses in the order they are found, so a-1 is the result of the first search
  // and a-2 of the second.
  resolve.mockImplementation(async (option) => ({ ...option, url: `https://films.test/a-${++found}.mp4` }));
  const refuse = () => tv.refusals.emit({ statusCode: 410, message: "Expired" });
  await tv.cast(film, [source("a", { url: "https://films.test/a-0.mp4", urlOpt: "https://site.test/a" }), five[1]!]);
  await settle();
  refuse();
  await settle();
  // Comes within the half minute after a-1 was found, so no new address is looked for and b is
  // next.
  refuse();
  await settle();
  expect(sent()).toEqual(["a-0.mp4", "a-1.mp4", "b.mp4"]);

  tv.session.switchToCastOption(0);
  await settle();
  play(1000);
  await settle();
  refuse();
  await settle();
  // Not with the address that was refused
  expect(sent().slice(3)).toEqual(["a-2.mp4"]);
  // While the film plays, a-3 is handed over as a renewal. `sent` doesn't grow, so the film isn't
  // loaded again.
  expect([found, tv.renewed]).toEqual([3, ["https://films.test/a-3.mp4"]]);

  // The television plays on when it is left
  tv.report({ connection: "disconnected", playback: "idle", media: null });
  // Nothing is connected now, but the film left playing still gets a-4, again without a load.
  refuse();
  await settle();
  expect([tv.renewed.at(-1), sent().length]).toEqual(["https://films.test/a-4.mp4", 4]);
  resolve.mockRestore();
});

test("Nothing of a title comes back once something else is cast", async () => {
  await tv.cast(film, five);
  await settle(20_000);
  const casting = tv.session.castLocalFile({ path: "/films/a.mkv", title: "Own film", subtitles: [] });
  await settle();
  tv.report({ playback: "buffering" });
  // The file has 36 s from its buffering report, so it is still waited for. The title's own 24 s
  // would have ended long before, and b would be in the list if its timer were alive.
  await settle(35_900);
  expect(sent()).toEqual(["a.mp4", "/films/a.mkv"]);
  await settle(minute);
  expect(await casting).toBe(false);
  expect(tv.messages).toEqual(["The receiver did not start playing the file in time."]);
  expect(sent()).toHaveLength(2);
});

const torrent = { link: "magnet:?xt=urn:btih:1", fileIndex: 2, fileName: "film.mkv", item: film, title: "Film" };

// Casting the same link again must not start a second stream, so the calls show one start and one
// join before the stop.
test("A torrent is streamed from the place where it was left, and joined when it is cast again", async () => {
  tv.progress.set("1", ProgItem.make({ id: "1", seconds: 300, ratio: 0.1 }));
  const first = tv.session.castTorrent(torrent);
  await settle();
  // The 300 s saved give 295,000 ms here and 295 s in the call to the engine. The expected
  // duration equals 300 s divided by the ratio of 0.1.
  expect(tv.loads[0]).toMatchObject({
    kind: "torrent",
    startPosition: 295_000,
    duration: 3_000_000,
    mimeType: "video/x-matroska",
  });
  play(300_000);
  expect(await first).toBe(true);
  expect(tv.session.torrentStatus.value?.phase).toBe("transmitting");
  const second = tv.session.castTorrent(torrent);
  await settle();
  play(300_000);
  expect(await second).toBe(true);
  expect(tv.torrentCalls).toEqual([`start ${torrent.link} 2 at 295`, `join ${torrent.link}`]);
  // Another film on the receiver lets go of the torrent and its status.
  await tv.cast(other, five);
  await settle();
  expect(tv.torrentCalls.at(-1)).toBe(`stop ${torrent.link}`);
  expect(tv.session.torrentStatus.value).toBeNull();
});

test("A torrent that the user gives up, or that doesn't play, is let go", async () => {
  // The user's own refusal stops the torrent without a message; the failed load below stops it
  // with one.
  tv.script.pickTracks = async () => null;
  expect(await tv.session.castTorrent(torrent)).toBe(false);
  expect([tv.torrentCalls.at(-1), tv.messages]).toEqual([`stop ${torrent.link}`, []]);
  tv.script.pickTracks = async (question) => tv.noChange(question);
  tv.script.load = async () => {
    throw new CastFailure("loadFailed", "no");
  };
  expect(await tv.session.castTorrent(torrent)).toBe(false);
  expect(tv.torrentCalls.at(-1)).toBe(`stop ${torrent.link}`);
  expect(tv.messages).toEqual([expect.stringContaining("The torrent could not be cast.")]);
  expect([tv.session.torrentStatus.value, tv.session.preparing.value]).toEqual([null, false]);
});

test("Opened content is cast by its kind; of a torrent the wanted video, else the longest", async () => {
  const open = (type: TarvixDataSourceType, url: string, fileIndex = -1) => {
    const torrentConfiguration = { ...defaultTorrentOptions, fileIndex };
    const source = createDataSource({ type, url, torrentConfiguration, bufferingConfiguration: defaultBuffering });
    return tv.session.castOpenContent(source, url);
  };
  const file = (index: number, length: number) => ({
    ...{ index, length, name: `${index}.mkv`, isVideo: true, isSubtitle: false },
  });
  // Index 2 is in the list and wins although file 1 is longer. Index 7 isn't, so the longest file,
  // 1 with a length of 9, is taken.
  tv.engine.metadata = { name: "Films", totalSize: 0, files: [file(0, 5), file(1, 9), file(2, 7)] };
  const cases = [
    { casting: () => open("file", "/films/a.mkv"), sends: { kind: "localFile", localPath: "/films/a.mkv" } },
    {
      casting: () => open("network", "https://films.test/a.mp4"),
      sends: { kind: "remote", url: "https://films.test/a.mp4" },
    },
    {
      casting: () => open("torrent", "magnet:?xt=1", 2),
      sends: { kind: "torrent", subtitle: "2.mkv", title: "Films" },
    },
    { casting: () => open("torrent", "magnet:?xt=2", 7), sends: { kind: "torrent", subtitle: "1.mkv" } },
  ];
  for (const { casting, sends } of cases) {
    const answer = casting();
    await settle();
    expect(tv.loads.at(-1)).toMatchObject(sends);
    play(1000);
    expect(await answer).toBe(true);
  }
  const { length } = tv.loads;
  // Both are turned down before anything is loaded, each with a message of its own, so the number
  // of loads stays as it was.
  expect(await open("network", "https://")).toBe(false);
  expect(await open("memory", "")).toBe(false);
  expect([tv.loads.length, ...tv.messages.slice(-2)]).toEqual([
    length,
    "The media URL is invalid.",
    "This source in memory can't be sent to the receiver.",
  ]);
});

test("A torrent that is still being read gives way to whatever is cast meanwhile", async () => {
  const metadata = Promise.withResolvers<null>();
  // Stays open so that the film can be cast while the torrent is still being read.
  tv.engine.resolveTorrentMetadata = () => metadata.promise;
  const source = createDataSource({ type: "torrent", url: "magnet:?xt=1", bufferingConfiguration: defaultBuffering });
  const casting = tv.session.castOpenContent(source, "Film");
  await settle();
  expect(tv.session.torrentStatus.value?.phase).toBe("readingMetadata");
  await tv.cast(film, five);
  await settle();
  // The reading fails only after the film has taken over. This must answer false, but show no
  // message and leave the film alone.
  metadata.reject(new Error("late"));
  expect(await casting).toBe(false);
  play(1000);
  await settle();
  expect([sent(), tv.messages, tv.session.torrentStatus.value]).toEqual([["a.mp4"], [], null]);
});
