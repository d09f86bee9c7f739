/*
 * Tests how sources are encoded, how events are decoded and how VideoController behaves with an
 * engine that only records. The controller tests run on fake timers, so ticks and the wait after a
 * seek pass only when a test advances the clock. Most begin with load(), which brings a source to
 * readiness and empties the call list; then a test moves engine.position or sends events through
 * tell(), and compares the recorded calls with the controller's value.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { PlatformError } from "../../platform/index.ts";
import { defaultBuffering } from "../../player_kit/sources/buffering.ts";
import { fileSource, networkSource } from "./engine_source.ts";
import { dataSourceToMap } from "./engine_source_map.ts";
import { VideoController } from "./video_controller.ts";
import { decodeVideoEvent, type VideoEvent } from "./video_event.ts";
import type { VideoEventListener, VideoPlatform } from "./video_platform.ts";

test("a source crosses the channel with the fields of its kind", () => {
  const options = {
    headers: new Map([["Referer", "https://a.b/"]]),
    initialPosition: 1500.9,
    volumeBoost: { gain: 2 },
    formatHint: "hls" as const,
  };
  const network = dataSourceToMap(networkSource("https://a.b/x", { ...options, maxCacheSize: 7 }));
  // The fraction of 1500.9 is cut off, not rounded, hence 1500.
  expect(network).toMatchObject({
    key: "https://a.b/x:hls",
    headers: { Referer: "https://a.b/" },
    initialPosition: 1500,
    boostAudioProcessorLevel: 2,
    maxCacheSize: 7,
    overriddenDuration: null,
    decoderMode: "auto",
  });
  // Joined keys check the order as well as the set, which toMatchObject doesn't.
  expect(Object.keys(network).join()).toBe(
    "key,uri,formatHint,headers,useCache,skipSsl,maxCacheSize,maxCacheFileSize,cacheKey,showNotification,title,author,imageUrl,notificationChannelName,overriddenDuration,initialPosition,licenseUrl,certificateUrl,drmHeaders,activityName,clearKey,videoExtension,disableProgramDateTimeLabel,programDateTimeMinutes,filterDolbyDecoders,filterHdrDecoders,decoderMode,boostAudioProcessorLevel",
  );
  const file = dataSourceToMap(fileSource("/films/a #1.mp4", options));
  // A bare # would begin a fragment in the URI, so it has to arrive escaped.
  expect(file).toMatchObject({ uri: "file:///films/a%20%231.mp4", useCache: false, maxCacheSize: 0 });
  // Fields without a value count too, since they stay as keys.
  expect(Object.keys(file)).toHaveLength(21);
});

// An expected null stands for a TypeError. A name in the wrong case, such as "Completed", doesn't
// throw but becomes "unknown".
test.each([
  [
    { event: "initialized", duration: 5, key: "k" },
    { eventType: "initialized", duration: 5, size: { width: 0, height: 0 }, key: "k" },
  ],
  [
    { event: "bufferingUpdate", values: [[1, 2]] },
    { eventType: "bufferingUpdate", buffered: [{ start: 1, end: 2 }] },
  ],
  [{ event: "subtitle" }, { eventType: "subtitle", subtitleTexts: [], subtitleImages: [] }],
  [{ event: "Completed" }, { eventType: "unknown", key: null }],
  [{ event: "initialized", duration: 1.5 }, null],
  [{ event: "seek" }, null],
  [{ event: "bufferingUpdate", values: [[1]] }, null],
])("%o is decoded", (item, expected) => {
  if (expected === null) expect(() => decodeVideoEvent(item)).toThrow(TypeError);
  else expect(decodeVideoEvent(item)).toMatchObject(expected);
});

/** An engine that notes what it is told and plays nothing. */
class RecordingEngine {
  /**
   * Calls that reach the last function of the proxy, with the argument only if it is a number:
   * "seekTo 60000", but plain "play". Creation, position queries and subscribing leave no entry.
   */
  readonly calls: string[] = [];
  position = 0;
  listener: VideoEventListener | null = null;
  /**
   * Each property read yields a function, so the controller can call the whole platform without a
   * stub per method.
   */
  readonly platform = new Proxy({} as VideoPlatform, {
    get: (_, name: string) => {
      if (name === "create") return async () => 7;
      if (name === "getPosition") return async () => this.position;
      if (name === "getAbsolutePosition") return async () => null;
      if (name === "videoEventsFor") {
        return (_id: number, listener: VideoEventListener) => {
          this.listener = listener;
          return () => (this.listener = null);
        };
      }
      return async (_id: number, argument?: unknown) => {
        this.calls.push(typeof argument === "number" ? `${name} ${argument}` : name);
        if (name === "setSpeed" && argument === 9) throw new PlatformError("unsupported_speed");
      };
    },
  });
  /**
   * The default key fits the source that load() sets. It needs a listener, which is there only
   * once the controller has created its player.
   */
  tell(event: Partial<VideoEvent> & Pick<VideoEvent, "eventType">, key = "a") {
    this.listener!.event({ key, ...event } as VideoEvent);
  }
}

let engine: RecordingEngine;
let controller: VideoController;
const value = () => controller.value.value;

beforeEach(() => {
  vi.useFakeTimers();
  engine = new RecordingEngine();
  controller = new VideoController(defaultBuffering, engine.platform);
});
afterEach(async () => {
  await controller.dispose();
  vi.useRealTimers();
});

/**
 * Advancing by 0 lets the pending promises run, so that the listener is there before the event is
 * told. The calls made on the way, such as setLooping and the first pause, are dropped at the end.
 */
async function load(duration = 60_000, initialPosition: number | null = null): Promise<void> {
  const ready = controller.setNetworkDataSource("a", { initialPosition });
  await vi.advanceTimersByTimeAsync(0);
  engine.tell({ eventType: "initialized", duration, size: { width: 1, height: 1 } });
  expect(await ready).toBe(true);
  engine.calls.length = 0;
}

test("one play is one call, and the position is followed from then on", async () => {
  await load();
  await controller.play();
  engine.position = 700;
  // Ticks come every 500 ms, so 600 ms holds exactly one.
  await vi.advanceTimersByTimeAsync(600);
  expect([engine.calls, value().isPlaying, value().position]).toEqual([["play"], true, 700]);
  engine.tell({ eventType: "pause" });
  await vi.advanceTimersByTimeAsync(0);
  expect([engine.calls, value().isPlaying]).toEqual([["play", "pause"], false]);
});

test("the target of a seek is shown until the engine is near it, or five seconds have passed", async () => {
  await load();
  await controller.play();
  await controller.seekTo(90_000);
  // 90,000 lies beyond the duration of 60,000 and is cut to it.
  expect(engine.calls).toContain("seekTo 60000");
  await controller.seekTo(50_000);
  expect([value().position, value().isPlaying]).toEqual([50_000, true]);
  engine.position = 1000;
  // Nine ticks report 1000 in this time, yet the target stays in view; the next second passes the
  // limit of five.
  await vi.advanceTimersByTimeAsync(4500);
  expect(value().position).toBe(50_000);
  await vi.advanceTimersByTimeAsync(1000);
  expect(value().position).toBe(1000);
  await controller.seekTo(30_000);
  // Only 2000 short of the target, the engine counts as near, and the first tick shows its own
  // position.
  engine.position = 28_000;
  await vi.advanceTimersByTimeAsync(500);
  expect(value().position).toBe(28_000);
});

test("a film that begins in the middle and doesn't play yet shows its place", async () => {
  await load(60_000, 40_000);
  expect(value()).toMatchObject({ position: 40_000, isPlaying: false });
});

test("back from the end it plays on", async () => {
  await load();
  engine.tell({ eventType: "completed" });
  expect([value().position, value().isPlaying]).toEqual([60_000, false]);
  // The value stands at the end, so going back plays without being asked to; -5 is raised to 0.
  await controller.seekTo(-5);
  expect(engine.calls).toEqual(["seekTo 0", "play"]);
});

test("a newer source ends the wait for the older one, whose events no longer count", async () => {
  await load();
  const taken = controller.setNetworkDataSource("a");
  await vi.advanceTimersByTimeAsync(0);
  // Both are set without a pause between them, so "b" is overtaken before the engine is given it.
  const overtaken = controller.setNetworkDataSource("b");
  const next = controller.setNetworkDataSource("c");
  expect(await Promise.all([taken, overtaken])).toEqual([false, false]);
  await vi.advanceTimersByTimeAsync(0);
  // The first event has the key of an older source and is dropped; the second has the right key
  // but comes before the source is ready.
  engine.tell({ eventType: "initialized", duration: 1, size: { width: 1, height: 1 } }, "b");
  engine.tell({ eventType: "completed" }, "c");
  expect(value().duration).toBeNull();
  // An error carries no key and counts for the present source.
  engine.listener!.error(new PlatformError("http", "refused"));
  await expect(next).rejects.toThrow("refused");
  expect(value().errorDescription).toBe("refused");
});

test("a speed that the engine refuses is taken back; the end comes once", async () => {
  await load();
  await expect(controller.setSpeed(9)).rejects.toThrow();
  expect(value().speed).toBe(1);
  const waiting = controller.setNetworkDataSource("b");
  await vi.advanceTimersByTimeAsync(0);
  // The second call finds the controller already ended and returns, so the engine hears of one
  // disposal.
  await Promise.all([controller.dispose(), controller.dispose()]);
  expect(await waiting).toBe(false);
  expect(engine.calls.filter((call) => call === "dispose")).toHaveLength(1);
});
