/*
 * Runs whole controllers against a test engine that records the sources and calls it gets, and
 * that can be made to fail, to stay silent or to send events. Every test gets a new player, closed
 * afterwards. Opening goes on in the background, so most tests first wait until the film plays,
 * then act and compare what the engine was asked with what listeners were told or what was stored.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { loadPlaybackProgress } from "../../player_kit/memory/playback_progress.ts";
import {
  pauseAllControllers,
  registerController,
  routeControllerOf,
  unregisterController,
} from "../../player_kit/settings/storage/open_players.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import type { TarvixController } from "./tarvix_controller.ts";
import { createTestPlayer, film } from "./testing/test_player.ts";

const a = film("https://films.example/a.mp4");
const tenMinutes = 600_000;
let player: Awaited<ReturnType<typeof createTestPlayer>>;

beforeEach(async () => {
  player = await createTestPlayer();
});
afterEach(() => player.close());

/**
 * Both are needed: `isPreparing` is also false before an opening has begun, and the film counts as
 * ready for a test only once the preparation is over as well.
 */
const playing = (controller: TarvixController) =>
  vi.waitFor(() => expect([controller.isPlaying, controller.state.isPreparing.value]).toEqual([true, false]));
const openedSources = () => player.engine.sources.map(({ uri }) => uri);

test("of two sources that are opened at once only the second loads, and the first film keeps its place", async () => {
  // Accepts connections but never answers, so the playlist stays in loading for as long as the
  // test needs. Port 0 lets the system pick a free one.
  const server = createServer(() => {}).listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  const slow = film(`http://127.0.0.1:${(server.address() as AddressInfo).port}/b.m3u8`);
  const c = film("https://films.example/c.mp4");
  const { controller } = player.open(a);
  await playing(controller);
  await controller.seekTo(tenMinutes);

  const preparing: boolean[] = [];
  controller.onControllerEvent((event) => {
    if (event === "preparationChanged") preparing.push(controller.state.isPreparing.value);
  });
  const opening = controller.setupDataSource(slow);
  // The second opening must overtake the first midway, so the test waits until the slow source is
  // the current one.
  await vi.waitFor(() => expect(controller.state.dataSource.value?.url).toBe(slow.url));
  await Promise.all([controller.setupDataSource(c), opening]);
  expect(openedSources()).toEqual([a.url, c.url]);
  // Each opening reports its start, but only the second reports an end: the overtaken one must not
  // declare the preparation over while the newer one still runs.
  expect(preparing).toEqual([true, true, false]);
  const stored = await Promise.all([a, slow, c].map(loadPlaybackProgress));
  // Only the first film has played, so only it has a place to keep; the sources after it must not
  // inherit its ten minutes.
  expect(stored.map((progress) => progress?.position ?? null)).toEqual([tenMinutes, null, null]);
  // The unanswered request still holds its connection, and the server can't finish closing until
  // that is cut.
  server.closeAllConnections();
  server.close();
});

test("a film goes on a little before the place where it was left", async () => {
  const first = player.open(a).controller;
  await playing(first);
  await first.seekTo(65_000);
  first.dispose();
  // `dispose` isn't awaited, so the place may be stored a moment later. Opening the film again too
  // early would find nothing.
  await vi.waitFor(async () => expect(await loadPlaybackProgress(a)).not.toBeNull());
  await playing(player.open(a).controller);
  // Left at 65 000 and begun at 60 000: the viewer sees five seconds again.
  expect(player.engine.sources.at(-1)?.initialPosition).toBe(60_000);
});

// Each row holds a name, an action, the calls the engine must get and the events listeners must
// hear. The two lists differ on purpose: a seek is followed by a `play` call that isn't told, and
// of two quick seeks both reach the engine but one event is posted. A seek to 9e9 is cut to 7 200
// 000, the end of the film, and also tells `finished`.
test.each<[string, (controller: TarvixController) => unknown, string[], string[]]>([
  ["a pause", (c) => c.pause(), ["pause"], ["pause"]],
  ["a seek", (c) => c.seekTo(5000), ["seekTo 5000", "play"], ["seekTo"]],
  [
    "of two quick seeks the last one",
    (c) => Promise.all([c.seekTo(5000), c.seekTo(9000)]),
    ["seekTo 5000", "seekTo 9000", "play", "play"],
    ["seekTo"],
  ],
  ["a seek past the end", (c) => c.seekTo(9e9), ["seekTo 7200000", "play"], ["seekTo", "finished"]],
  ["a speed", (c) => c.setSpeed(2), ["setSpeed 2"], ["setSpeed"]],
  ["the way out of the application", (c) => c.onAppLifecycleChanged("paused"), ["pause"], ["pause"]],
  [
    "the way back into it",
    async (c) => {
      // 0 is out of sight and 1 fully in view. The film plays again only because it was playing
      // when it went out of sight.
      await c.onPlayerVisibilityChanged(0);
      await c.onPlayerVisibilityChanged(1);
    },
    ["pause", "play"],
    ["changedPlayerVisibility", "pause", "changedPlayerVisibility", "play"],
  ],
])("%s is done once and told once", async (_, act, calls, events) => {
  const { controller, events: told } = player.open(a);
  await playing(controller);
  // Drops what the opening left behind. The arrays are emptied in place because the engine and the
  // listener go on adding to these same ones.
  player.engine.calls.length = 0;
  told.length = 0;
  await act(controller);
  expect([player.engine.calls, told]).toEqual([calls, events]);
});

test("what can't be done is refused before the engine is asked", async () => {
  const { controller } = player.open(a);
  // Nothing was awaited since `open`, so there is no engine's player yet.
  await expect(controller.play()).rejects.toThrow("The data source has not been initialized");
  await playing(controller);
  await expect(controller.setVolume(1.5)).rejects.toThrow("Volume must be between 0.0 and 1.0");
  await expect(controller.setSpeed(0)).rejects.toThrow("Speed must be between 0 and 2");
  await expect(controller.switchEngine("vlc")).rejects.toThrow("TarvixEngine.vlc is unavailable on this platform.");
  // The refused switch must leave the request as it was, or the state would name an engine that
  // can't run.
  expect(controller.state.requestedEngine.value).toBe("media3");
});

test("behind the application a film with a notice plays on; one without waits", async () => {
  const notificationConfiguration = { ...a.notificationConfiguration, showNotification: true };
  const noticed = player.open({ ...a, notificationConfiguration }).controller;
  await playing(noticed);
  await noticed.onAppLifecycleChanged("paused");
  expect(noticed.isPlaying).toBe(true);

  const { controller } = player.open(a);
  // The application goes to the back before the film is open, so the opening must end without
  // playing.
  await controller.onAppLifecycleChanged("paused");
  // This wait comes first because `isPreparing` could still be false from before the opening.
  await vi.waitFor(() => expect(controller.state.initializedPosted.value).toBe(true));
  await vi.waitFor(() => expect(controller.state.isPreparing.value).toBe(false));
  expect(controller.isPlaying).toBe(false);
  await controller.onAppLifecycleChanged("resumed");
  expect(controller.isPlaying).toBe(true);

  await controller.onAppLifecycleChanged("paused");
  // A source with a notice may play at once, even though the application is still behind.
  await controller.setupDataSource({ ...a, notificationConfiguration });
  expect(controller.isPlaying).toBe(true);
});

test("a failure is told once; after a retry the film goes on where it broke off, as fast as before", async () => {
  const { controller, events } = player.open(a);
  await playing(controller);
  await controller.setSpeed(1.5);
  await controller.seekTo(tenMinutes);
  // The engine repeats itself
  player.engine.fail("gone");
  player.engine.fail("gone");
  player.engine.tell("bufferingEnd");
  player.engine.calls.length = 0;
  await controller.retryCurrentSource();
  expect(player.engine.sources.at(-1)?.initialPosition).toBe(tenMinutes);
  // The order matters: the new source is paused first and gets its speed before it plays, so
  // nothing runs at the wrong speed.
  expect(player.engine.calls).toEqual([
    `setDataSource ${a.url}`,
    "pause",
    "setSpeed 1.5",
    "play",
    "setTrackParameters 0",
  ]);
  player.engine.fail("gone");
  // Three failures with the same text give two events. The repeated one is dropped, but after the
  // retry the film has played again, so the same text counts as new.
  expect(events.filter((type) => type === "exception")).toHaveLength(2);
});

test("of what comes before a film is open, only a refusal is told", async () => {
  // The engine takes the source but never reports it ready, which keeps the film in the state
  // before it is open.
  player.engine.fate = "never";
  const { events } = player.open(a);
  await vi.waitFor(() => expect(openedSources()).toEqual([a.url]));
  player.engine.tell("bufferingEnd");
  player.engine.tell("sourceAuthFailure");
  await vi.waitFor(() => expect(events.at(-1)).toBe("sourceAuthFailure"));
  // `bufferingEnd` was sent before the refusal, so once the refusal has arrived its absence is
  // certain and no longer a matter of waiting.
  expect(events).not.toContain("bufferingEnd");
});

test("a film that couldn't be opened still begins where it should have", async () => {
  player.engine.fate = "fails";
  const { controller, events } = player.open(a, { autoPlay: false, restoreProgress: false, startAt: 7000 });
  await vi.waitFor(() => expect(events).toContain("exception"));
  await vi.waitFor(() => expect(controller.state.isPreparing.value).toBe(false));
  player.engine.fate = "ready";
  await controller.retryCurrentSource();
  // The first attempt never opened, so no position was reached; the retry has to use the start
  // that was asked for, 7000, and also keeps `autoPlay` off.
  expect(player.engine.sources.map(({ initialPosition }) => initialPosition)).toEqual([7000, 7000]);
  expect(controller.isPlaying).toBe(false);
});

test("a listener that fails or leaves disturbs nobody", async () => {
  const { controller, events } = player.open(a);
  // Removes itself while an event is being posted. The list is replaced and not changed, so the
  // running round still reaches everyone.
  const leaving = vi.fn(() => controller.removeEventsListener(leaving));
  controller.addEventsListener(() => {
    throw new Error("no");
  });
  controller.addEventsListener(leaving);
  await playing(controller);
  expect(leaving).toHaveBeenCalledTimes(1);
  expect(events).toEqual(["setupDataSource", "changedSubtitles", "initialized", "play", "changedTrack"]);
  controller.dispose();
  // A second `dispose` must do no harm, and an event posted afterwards reaches nobody: the count
  // stays at five.
  controller.dispose();
  controller.postEvent("play");
  expect(events).toHaveLength(5);
});

test("a source in memory plays from a file that goes with the player", async () => {
  // The extension holds a path step on purpose; the file name must end in `.temp` and not take it
  // over.
  const source: TarvixDataSource = { ...a, type: "memory", bytes: new Uint8Array([1]), videoExtension: "../mp4" };
  const { controller } = player.open(source);
  await playing(controller);
  const path = decodeURIComponent(openedSources()[0]!.replace("file://", ""));
  expect(path).toMatch(/\/tarvix_\d+\.temp$/);
  const status = () => player.platform.files.status(path);
  expect(await status()).toMatchObject({ size: 1 });
  controller.dispose();
  await vi.waitFor(async () => expect(await status()).toBeNull());
});

test("the engine and the look of the subtitles are those of the last time", async () => {
  const { preferences } = player.platform;
  // This engine isn't the one resolved here, so `media3` is used and stored in its place. The size
  // of 60 comes back as 48, the largest allowed.
  await preferences.setString("tarvix5.playback.engine", "mediaKit");
  await preferences.setDouble("tarvix5.subtitles.font_size", 60);
  const { controller } = player.open(a);
  await playing(controller);
  expect(controller.state.subtitleFontSize.value).toBe(48);
  expect(await preferences.getString("tarvix5.playback.engine")).toBe("media3");
  controller.setSubtitleFontSize(20);
  // Disposed before the 300 ms delay of saving is over; the new size must be stored all the same.
  controller.dispose();
  await vi.waitFor(async () => expect(await preferences.getDouble("tarvix5.subtitles.font_size")).toBe(20));
});

test("picture in picture takes the controls away and gives them back", async () => {
  const { controller, events } = player.open(a);
  await playing(controller);
  const shown = () => [controller.state.isFullScreen.value, controller.state.controlsEnabled.value];
  await controller.enablePictureInPicture();
  // The change follows the engine's event, not the request. `pipStop` then brings back what held
  // before: no full screen, controls enabled.
  player.engine.tell("pipStart");
  expect(shown()).toEqual([true, false]);
  player.engine.tell("pipStop");
  expect(shown()).toEqual([false, true]);
  expect(events.filter((type) => type.startsWith("pip"))).toEqual(["pipStart", "pipStop"]);
});

test("each page finds its own players, and all of them can be paused", async () => {
  const [first, second] = [player.open(a).controller, player.open(a).controller];
  await Promise.all([playing(first), playing(second)]);
  const [page, otherPage] = [{}, {}];
  registerController(page, first);
  registerController(page, second);
  // Of two players on one page the one registered first is found.
  expect([routeControllerOf(page), routeControllerOf(otherPage)]).toEqual([first, null]);
  // Registering a player again moves it: the old page now finds the second player, and the other
  // page the first.
  registerController(otherPage, first);
  expect([routeControllerOf(page), routeControllerOf(otherPage)]).toEqual([second, first]);
  await pauseAllControllers();
  expect([first.isPlaying, second.isPlaying]).toEqual([false, false]);
  for (const controller of [first, second]) unregisterController(controller);
  expect(routeControllerOf(page)).toBeNull();
});
