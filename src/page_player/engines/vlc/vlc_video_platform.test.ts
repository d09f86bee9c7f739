/*
 * Drives the whole VLC platform against a scripted engine that is reached through local channels.
 * A test calls the platform as the application would, lets the engine report values with tell(),
 * and then compares the calls the engine noted with the events the listener got. Timers are faked,
 * so waits and delays pass when a test advances them. Most tests start from begin(), which leaves
 * a film playing at 40000 ms with both lists emptied.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createLocalChannels } from "../../../platform/host_client/local_channels.ts";
import { channelNames, type Platform, PlatformError, setPlatform } from "../../../platform/index.ts";
import { defaultBuffering } from "../../../player_kit/sources/buffering.ts";
import type { Handlers } from "../../../shared/channels/index.ts";
import {
  type VlcPlayerCalls,
  type VlcPlayerEvent,
  type VlcTrackInfoMap,
  type VlcTrackMap,
  vlcEventsOf,
} from "../../../shared/channels/vlc_player.ts";
import type { ChannelPeer, StreamListener } from "../../../shared/host_protocol/index.ts";
import { setLogSink } from "../../../shared/log.ts";
import { type DataSource, networkSource } from "../engine_source.ts";
import { VlcVideoPlatform } from "./vlc_video_platform.ts";

const view = 7;
const hour = 60 * 60_000;

/** Notes what it is asked, with the argument, and plays nothing. */
class ScriptedEngine {
  calls: string[] = [];
  sources: VlcPlayerCalls["setSource"]["args"][] = [];
  sounds: VlcTrackMap[] = [];
  subtitles: VlcTrackMap[] = [];
  pictures: Partial<VlcTrackInfoMap>[] = [];
  refusesQuality = false;
  #listener: StreamListener<VlcPlayerEvent> | null = null;

  constructor() {
    // Drops the view's id and joins the rest, so a seek to one hour is noted as "seekTo 3600000"
    // and a call without further arguments as its bare name.
    const note =
      (method: string) =>
      ({ viewId: _, ...args }: { viewId: number }) =>
        void this.calls.push([method, ...Object.values(args)].join(" "));
    const handlers: Handlers<VlcPlayerCalls> = {
      // Sources are kept apart from the other calls, so opening a film doesn't show in take(). The
      // answer "opening" resets duration and position, as a new film needs.
      setSource: (source) => {
        this.sources.push(source);
        this.tell({ state: "opening", duration: 0, position: 0 });
      },
      play: note("play"),
      pause: note("pause"),
      stop: () => null,
      seekTo: note("seekTo"),
      setVolume: note("setVolume"),
      setPlaybackSpeed: note("setPlaybackSpeed"),
      setAudioTrack: note("setAudioTrack"),
      setSubtitleTrack: note("setSubtitleTrack"),
      disableSubtitle: note("disableSubtitle"),
      selectVideoTrack: (args) => {
        // Refuses before noting, so a refused choice leaves no trace in the calls.
        if (this.refusesQuality) throw new PlatformError("refused");
        note("selectVideoTrack")(args);
      },
      setSubtitleDelay: note("setSubtitleDelay"),
      setFit: note("setFit"),
      getAudioTracks: () => this.sounds,
      getSubtitleTracks: () => {
        // Noted so that one test can count the searches; take() leaves them out for the others.
        this.calls.push("getSubtitleTracks");
        return this.subtitles;
      },
      getMediaInfo: () => ({ videoTracks: this.pictures }) as never,
      dispose: note("dispose"),
    };
    const channels = createLocalChannels({} as ChannelPeer);
    channels.addPageChannel(channelNames.vlcPlayer, handlers);
    channels.addPageEvents(vlcEventsOf(view), (listener) => {
      // There is one listener at a time, and after it unsubscribes tell() does nothing.
      this.#listener = listener;
      return () => (this.#listener = null);
    });
    setPlatform({ ...channels, device: { locale: "en" } as Platform["device"] } as Partial<Platform> as Platform);
  }

  tell(event: VlcPlayerEvent): void {
    this.#listener?.data(event);
  }

  /** What it was asked since the last time, without its look for subtitles. */
  take(): string[] {
    // splice(0) empties the list, so the next take() starts afresh.
    return this.calls.splice(0).filter((call) => call !== "getSubtitleTracks");
  }
}

let engine: ScriptedEngine;
let platform: VlcVideoPlatform;
let id: number;
let events: string[];

beforeEach(async () => {
  vi.useFakeTimers();
  setLogSink(null);
  engine = new ScriptedEngine();
  platform = new VlcVideoPlatform(14, 0xffffffff);
  id = (await platform.create(defaultBuffering))!;
  events = [];
  // Event types and error messages go into one list, which lets a test check that either came
  // last.
  platform.videoEventsFor(id, {
    event: ({ eventType }) => events.push(eventType),
    error: (error) => events.push((error as Error).message),
  });
});
afterEach(async () => {
  // Disposal still calls the engine, so it has to come before the platform is taken away.
  await platform.dispose(id);
  setPlatform(null);
  vi.useRealTimers();
});

const attach = () => platform.controllerFor(id)!.attachView(view);
const ready = { isReady: true, isSeekable: true, videoSize: { width: 16, height: 9 } };

/** Opens a film of two hours and plays it. */
async function begin(uri = "https://a.test/film.mkv", more: Partial<DataSource> = {}): Promise<void> {
  // Attached first, so that the film is opened without waiting for a view.
  await attach();
  await platform.setDataSource(id, { ...networkSource(uri), ...more });
  await platform.play(id);
  engine.tell({ ...ready, state: "playing", position: 40_000, duration: 2 * hour });
  // Lets the work that the first value started come to its end before the notes are cleared.
  await vi.advanceTimersByTimeAsync(10);
  engine.take();
  events.length = 0;
}

test("a film waits for its view; it is ready once it has come to where it begins, and then pauses", async () => {
  await platform.setVolume(id, 0.456);
  await platform.setDataSource(id, networkSource("https://a.test/film.mp4", { initialPosition: 90_000 }));
  // Without a view nothing is opened; the source goes out when the view is attached.
  expect(engine.sources).toEqual([]);
  await attach();
  expect(engine.sources).toMatchObject([{ uri: "https://a.test/film.mp4", autoPlay: true, startPosition: 90_000 }]);
  // 1000 is far before 88500, the nearest that counts as the start. Hence there is no
  // "initialized" yet, and the position asked for is still 90000.
  engine.tell({ ...ready, state: "playing", position: 1000, duration: hour });
  expect([events, await platform.getPosition(id)]).toEqual([
    ["bufferingStart", "bufferingEnd", "bufferingUpdate"],
    90_000,
  ]);
  // 88600 is within 1500 ms of the start. Now the film is initialised, gets the volume that was
  // set before it had a view, 45.6 rounded to 46, and is paused because play() was not called.
  engine.tell({ ...ready, state: "playing", position: 88_600, duration: hour });
  await vi.advanceTimersByTimeAsync(0);
  expect(events).toContain("initialized");
  expect(engine.take()).toEqual(expect.arrayContaining(["setVolume 46", "pause"]));
});

// For two hours the tolerance at the end is 7200 ms. A stop 6000 ms before the end is within it,
// one of 600000 ms is a failure.
test.each([
  ["near its end", 2 * hour - 6000, "completed"],
  [
    "long before its end",
    2 * hour - 600_000,
    "VLC could not play this media: playback ended before the stream duration or video frames became available.",
  ],
])("a film that ends %s", async (_, position, event) => {
  await begin();
  engine.tell({ ...ready, state: "ended", position });
  expect(events.at(-1)).toBe(event);
});

test("a failure is told in the engine's words", async () => {
  await begin();
  // The spaces around the message are trimmed before it is told.
  engine.tell({ state: "error", error: { code: "http", message: " gone ", details: null } });
  expect(events.at(-1)).toBe("gone");
});

test("back from the end the film is opened again, and pauses when nobody asked it to play", async () => {
  await begin();
  // Reaching the end withdraws the wish to play, which is why the reopened film has to pause.
  engine.tell({ ...ready, state: "ended", position: 2 * hour });
  await platform.seekTo(id, 5000);
  expect(engine.sources.at(-1)).toMatchObject({ startPosition: 5000 });
  // The pause is already pending, so the engine must not hear of it until the film plays.
  await platform.pause(id);
  expect(engine.take()).toEqual([]);
  engine.tell({ ...ready, state: "playing", position: 5000, duration: 2 * hour });
  expect(engine.take()).toContain("pause");
});

test("a seek that takes its time shows as buffering until the film moves on", async () => {
  await begin();
  await platform.seekTo(id, hour);
  // The seek goes out at once, but buffering is not shown yet; it is by 300 ms.
  expect([engine.take(), events]).toEqual([[`seekTo ${hour}`], []]);
  await vi.advanceTimersByTimeAsync(300);
  expect(events).toEqual(["bufferingStart"]);
  // The first value is the target itself, the second lies 600 ms beyond it and shows that the film
  // moves on.
  for (const position of [hour, hour + 600]) engine.tell({ ...ready, state: "playing", position });
  expect(events).toContain("bufferingEnd");
});

/**
 * The parameter hides the player's id of the same name.
 */
const track = (id: number, name: string, language: string | null = null): VlcTrackMap => ({ id, name, language });

// No track has the id 1, yet 5 is expected, which stands at place 1 when 3, 5 and 6 are counted
// from 0. In the last row the language, trimmed and in any case, outweighs the index 3, which
// belongs to the Spanish track.
test.each<[string | null, number | null, string[]]>([
  ["und", 5, ["setAudioTrack 5"]],
  ["und", 1, ["setAudioTrack 5"]],
  [null, 9, []],
  ["eng", 6, ["setAudioTrack 6"]],
  [" ENG ", 3, ["setAudioTrack 5"]],
])("the sound named %s with the index %s", async (name, index, calls) => {
  engine.sounds = [
    track(-1, "Off"),
    track(3, "Español", "spa"),
    track(5, "English", "eng"),
    track(6, "Comments", "eng"),
  ];
  await begin();
  // The entry with the id -1 is not offered as a sound.
  expect((await platform.getAudioTracks(id))!.map((sound) => sound.index)).toEqual([3, 5, 6]);
  await platform.setAudioTrack(id, name, index);
  // The second, equal choice must cause no further call. A real change is followed by a seek to
  // the same place and by play.
  await platform.setAudioTrack(id, name, index);
  expect(engine.take()).toEqual(calls.flatMap((call) => [call, "seekTo 40000", "play"]));
});

test("a subtitle that was chosen shows as soon as the engine has found it", async () => {
  await begin();
  // At this time the engine knows no subtitles, so the choice has to be kept until they turn up.
  await platform.setSubtitleTrack(id, "English", 1);
  await vi.advanceTimersByTimeAsync(10_000);
  engine.subtitles = [track(0, "Español"), track(4, "English"), track(5, "English (PGS)")];
  // 28 values, 250 ms of film apart, are told without any time passing between them; the timers
  // run afterwards.
  for (let position = 41_000; position < 48_000; position += 250) engine.tell({ ...ready, state: "playing", position });
  await vi.advanceTimersByTimeAsync(5000);
  // 4 is the engine's own id, whereas the page counts subtitles by their place, here 1.
  expect(engine.take()).toContain("setSubtitleTrack 4");
  expect((await platform.getSubtitleTracks(id))!.map(({ index, bitmap }) => [index, bitmap])).toEqual([
    [0, false],
    [1, false],
    [2, true],
  ]);
  await platform.setSubtitleTrack(id, "", -1);
  expect(engine.take()).toEqual(["disableSubtitle"]);
});

test("a film without subtitles is searched seven times, however long it plays", async () => {
  await begin();
  // 200 values, one for each second, give far more occasions for a search than may be used.
  for (let seconds = 0; seconds < 200; seconds++) {
    engine.tell({ ...ready, state: "playing", position: 41_000 + seconds * 1000 });
    await vi.advanceTimersByTimeAsync(1000);
  }
  // begin() empties the calls, along with any search made during it, so the six counted here came
  // after it.
  expect(engine.calls.filter((call) => call === "getSubtitleTracks")).toHaveLength(6);
});

test("a quality is the nearest that the stream has; an engine that can't choose opens the stream with it alone", async () => {
  // The place in the list serves as the id: 240 has 0, 480 has 1 and 1080 has 2.
  engine.pictures = [240, 480, 1080].map((height, id) => ({ id, height }));
  await begin("https://a.test/film.m3u8");
  const choose = (height: number) => platform.setTrackParameters(id, { width: 0, height, bitrate: 0 });
  // 720 is 240 away from 480 and 360 away from 1080, so the track with the id 1 is taken. A height
  // of 0 gives the choice back with -1.
  await choose(720);
  await choose(0);
  expect(engine.take()).toEqual(["selectVideoTrack 1", "selectVideoTrack -1"]);
  engine.refusesQuality = true;
  await choose(720);
  await choose(0);
  // After the refusal each choice opens the stream anew. The first source carries the extra option
  // as its last one, the second is without it, and the film goes on from 40000.
  const [pinned, free] = engine.sources.slice(-2);
  expect(pinned).toMatchObject({ startPosition: 40_000 });
  expect(pinned!.mediaOptions).toEqual([...free!.mediaOptions!, ":tarvix-hls-variant-height=720"]);
});

test("what the engine can't take is refused before it hears of it", async () => {
  await begin();
  const controller = platform.controllerFor(id)!;
  // The controller rejects these itself, which the empty list of calls below confirms.
  await expect(controller.setPlaybackSpeed(0)).rejects.toThrow("Must be finite and greater than zero.");
  await expect(controller.setPlaybackSpeed(Number.NaN)).rejects.toThrow("Must be finite and greater than zero.");
  await expect(controller.seekTo(-1)).rejects.toThrow("Must be non-negative.");
  expect(engine.take()).toEqual([]);
  await platform.dispose(id);
  expect(engine.take()).toEqual(["dispose"]);
  // Once disposed of, the controller rejects calls, and the platform no longer knows the id.
  await expect(controller.play()).rejects.toThrow("The controller has been disposed.");
  await expect(platform.play(id)).rejects.toThrow(`Unknown VLC player id: ${id}`);
});

test("the only player goes on when its move to full screen has paused it", async () => {
  await begin();
  platform.markFullscreenTransition();
  engine.tell({ ...ready, state: "paused" });
  // Playback is restored 180 ms after the pause, so 200 ms are enough.
  await vi.advanceTimersByTimeAsync(200);
  expect(engine.take()).toEqual(["play"]);
});

test("a view that comes back goes on where the film was", async () => {
  await begin();
  await platform.controllerFor(id)!.detachView();
  await attach();
  // The first source has no start because a position of 0 is left out of the map; the second
  // begins where the film was when its view went.
  expect(engine.sources.map(({ startPosition }) => startPosition)).toEqual([undefined, 40_000]);
});
