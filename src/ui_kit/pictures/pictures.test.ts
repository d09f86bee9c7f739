/*
 * Tests the requester against a fake core that records requests and answers on demand, and the
 * cache with a fetch function of its own, so neither needs real pictures. Fake timers let the
 * request timeout and the delayed release of pictures pass at once.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { appCoreSignalHandlers, startNativeCore } from "../../core_bridge/index.ts";
import { type Platform, setPlatform } from "../../platform/index.ts";
import type { CoreFrame } from "../../shared/host_protocol/index.ts";
import { fromCore, toCore } from "../../shared/messages/index.ts";
import type { DecodedPicture } from "./decoded_picture.ts";
import { type ImageSource, NativeImageRequester } from "./native_image_requester.ts";
import { PictureCache } from "./picture_cache.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  setPlatform(null);
});

/**
 * `post` is replaced when the core is prepared, so `answer` works only after `startNativeCore` has
 * run.
 */
async function startCore() {
  const asked: { id: number; url: string }[] = [];
  let post: (frame: CoreFrame) => void = () => {};
  const core = {
    prepare: (next: typeof post) => {
      post = next;
    },
    start: async () => {},
    send: ({ payload }: CoreFrame) => asked.push(toCore.ImageRequest.fromBytes(payload)),
  };
  setPlatform({ core } as unknown as Platform);
  await startNativeCore(appCoreSignalHandlers());
  const answer = (id: number, text: string, error: string | null = null) =>
    post({
      name: "ImageResponse",
      payload: fromCore.ImageResponse.toBytes({ id, meta: "", bytes: new TextEncoder().encode(text), error }),
      binary: new Uint8Array(),
    });
  return { asked, answer };
}

test("answers find their requests in any order; late and unknown ones are dropped", async () => {
  const { asked, answer } = await startCore();
  // One below the highest id, so that three requests cross the end of the range: 0x7fffffff, then
  // 0, then 1.
  const requester = new NativeImageRequester(0x7fffffff - 1);
  const text = async (url: string) => new TextDecoder().decode(await requester.request({ url }));
  const [first, second, third] = [text("a"), text("b"), text("c")];
  // Attached before the answer is posted, so that the rejection already has a handler when it
  // comes.
  const failed = expect(third).rejects.toThrow("no picture");
  // Each request is sent before its first await, so all three ids are known here without waiting.
  expect(asked.map(({ id }) => id)).toEqual([0x7fffffff, 0, 1]);
  answer(0, "B");
  answer(77, "?");
  answer(1, "", "no picture");
  answer(0x7fffffff, "A");
  expect([await first, await second]).toEqual(["A", "B"]);
  await failed;

  // The ids go on from 1, so this request has the id 2, which the late answer below uses.
  const late = expect(text("d")).rejects.toThrow("too long");
  await vi.advanceTimersByTimeAsync(20_000);
  await late;
  answer(2, "D");
  expect(requester.pendingCount).toBe(0);
});

/**
 * `fetch` only decides when a load finishes or whether it fails; each picture counts as 100 bytes,
 * which keeps the sums below simple.
 */
function createCache(fetch = (_: ImageSource) => Promise.resolve()) {
  const released: string[] = [];
  const fetched: string[] = [];
  const cache = new PictureCache(async (source): Promise<DecodedPicture> => {
    fetched.push(source.url);
    await fetch(source);
    return { address: source.url, byteSize: 100, release: () => released.push(source.url) };
  });
  return { cache, released, fetched };
}

test("the picture that was used last stays longest; lower limits count at once", async () => {
  const { cache, released } = createCache();
  for (const url of ["a", "b", "c"]) await cache.load({ url }).picture;
  expect([cache.count, cache.byteSize]).toEqual([3, 300]);
  // Finding "a" moves it to the end, so the order is b, c, a. The limit of 200 bytes then drops
  // "b" alone, as 300 less 100 fits.
  cache.find({ url: "a" });
  cache.maxBytes = 200;
  expect([cache.find({ url: "b" }), cache.count, cache.byteSize]).toEqual([null, 2, 200]);
  cache.maxEntries = 1;
  // Pictures pushed out by a limit are released after a delay, so "b" and "c" show up only once
  // the timers have run; `clear` releases "a" at once.
  await vi.runAllTimersAsync();
  expect(released).toEqual(["b", "c"]);
  cache.clear();
  expect([cache.count, cache.byteSize, released]).toEqual([0, 0, ["b", "c", "a"]]);
});

test("equal requests are joined, a failure can be tried again, and a card flung past asks for nothing", async () => {
  let isBroken = true;
  const { cache, fetched } = createCache(async () => {
    if (isBroken) throw new Error("offline");
  });
  // The second load joins the first while it is under way, so both fail together after a single
  // fetch.
  const uses = [cache.load({ url: "a" }), cache.load({ url: "a" })];
  await expect(Promise.all(uses.map(({ picture }) => picture))).rejects.toThrow("offline");
  isBroken = false;
  await cache.load({ url: "a" }).picture;
  // Cancelled before the microtask that starts the fetching, so "b" leaves the queue and is
  // missing from `fetched`. The two entries for "a" are the failed fetch and the repeated one.
  cache.load({ url: "b" }).cancel();
  await cache.load({ url: "c" }).picture;
  expect(fetched).toEqual(["a", "a", "c"]);
});
