/*
 * Checks on a fake clock which requests share a manifest, when it lapses and which one gives way
 * in a full cache. `kept` reads through getSharedManifest, so a look that finds something also
 * counts as a use.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { SharedMediaManifestCache } from "./shared_manifest_cache.ts";

let cache: SharedMediaManifestCache;
beforeEach(() => {
  vi.useFakeTimers();
  cache = new SharedMediaManifestCache();
});
afterEach(() => vi.useRealTimers());

const request = (url: string, headers: Record<string, string> = {}, skipSsl = false) => ({ url, headers, skipSsl });
const found = (manifest: string) => ({ finalUrl: "https://a.b", manifest, kind: "hls", contentType: null }) as const;
const kept = (...asked: Parameters<typeof request>) => cache.getSharedManifest(request(...asked))?.manifest ?? null;

test("a manifest is found by whoever asks the same, for 45 seconds", () => {
  cache.putSharedManifest(request(" a ", { X: "1", y: "2" }), found("old"));
  cache.putSharedManifest(request("a", { Y: "2", x: "1" }), found("new"));
  // One millisecond before the end. The read that follows moves the entry to the back but leaves
  // its expiresAt alone, so the next millisecond still ends it.
  vi.advanceTimersByTime(44_999);
  expect([kept("a", { x: "1", y: "2" }), kept("a", { x: "2", y: "2" }), kept("a", { x: "1", y: "2" }, true)]).toEqual([
    "new",
    null,
    null,
  ]);
  vi.advanceTimersByTime(1);
  expect(kept("a", { x: "1", y: "2" })).toBeNull();
});

test("the one that nobody used for longest makes room, and a long one isn't kept", () => {
  for (let place = 0; place < 24; place++) cache.putSharedManifest(request(`${place}`), found("text"));
  // Being read puts "0" behind "23", which leaves "1" as the oldest when "24" arrives as the 25th.
  expect(kept("0")).toBe("text");
  // One character over the limit: the entry is answered but not stored, so it pushes nothing out.
  expect(cache.putSharedManifest(request("long"), found("x".repeat(524_289))).manifest).toHaveLength(524_289);
  cache.putSharedManifest(request("24"), found("text"));
  expect(["0", "1", "2", "24", "long"].map((url) => kept(url))).toEqual(["text", null, "text", "text", null]);
});
