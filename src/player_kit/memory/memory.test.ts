/*
 * Checks what the player remembers of sources, sounds, subtitles and progress, against a test
 * platform that is made anew for each test. The tests go through the public functions, and use
 * `store` and `stored` where a record needs a chosen time or must be seen as it lies in the
 * preferences. Those two build their keys by hand, so they also hold the stored key format in
 * place.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { fnv1a64Hex } from "../../shared/fnv_hash.ts";
import { setLogSink } from "../../shared/log.ts";
import { defaultBuffering } from "../sources/buffering.ts";
import { createDataSource, type TarvixDataSource } from "../sources/data_source.ts";
import { createSubtitlesSource } from "../sources/subtitle_source.ts";
import { loadAudioSelection, saveAudioSelection } from "./audio_selection.ts";
import { forgetMediaMemory, mergeMediaMemoryAliases } from "./media_identities.ts";
import { audioSelectionKey, mediaMemoryKey, subtitleSelectionKey } from "./memory_key.ts";
import { loadPlaybackProgress, savePlaybackProgress } from "./playback_progress.ts";
import { loadSubtitleSelection, textToCopy } from "./subtitle_selection.ts";
import { loadSubtitleStyle, saveSubtitleStyle } from "./subtitle_style.ts";

const dayMs = 24 * 60 * 60_000;
/**
 * `more` comes last, so a test can override the type and the url as well.
 */
const film = (url: string, more: Partial<TarvixDataSource> = {}) =>
  createDataSource({ type: "network", url, bufferingConfiguration: defaultBuffering, ...more });
const a = film("https://example.com/a.mp4");

let tested: TestPlatform;
beforeEach(async () => {
  setLogSink(null);
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterEach(() => tested.close());

/** Under a kind of memory and an identity. */
const store = (kind: string, id: string, record: object) =>
  tested.platform.preferences.setString(`tarvix5.${kind}.${fnv1a64Hex(id)}`, JSON.stringify(record));
/**
 * A missing record reads as the JSON text "null", so tests can compare it with null.
 */
const stored = async (kind: string, id: string) =>
  JSON.parse((await tested.platform.preferences.getString(`tarvix5.${kind}.${fnv1a64Hex(id)}`)) ?? "null");

// Records are found again only through these hashes: if the function gave other ones, everything
// stored before would be lost to its source.
test.each([
  ["network:https://example.com/a.mp4", "2038e28677060186"],
  ["network:https://example.com/b.mp4", "-30d8b493146c1569"],
  ["media:web:9390", "00-31874de778f4a"],
])("the key of %s never changes", (identity, key) => {
  expect(fnv1a64Hex(identity)).toBe(key);
});

const magnet = (more: string) => film(`magnet:?${more}`, { type: "torrent" });
// The two magnets differ in the case of the hash, in the escape %61 for "a" and in their other
// parameters, yet share one identity. The name " own " keeps its spaces, while the address loses
// them.
test.each<[string, TarvixDataSource, string | null]>([
  ["an address", film(" https://example.com/a.mp4 "), "network:https://example.com/a.mp4"],
  ["a magnet", magnet("dn=x&xt=urn:btih:ABC"), "torrent:abc"],
  ["another magnet of that torrent", magnet("xt=urn:btih:%61bc&tr=y"), "torrent:abc"],
  ["a name of its own, as it is", film("x", { memoryKey: " own " }), " own "],
  ["a live stream", film("x", { liveStream: true, memoryKey: "own" }), null],
  ["bytes", film("x", { type: "memory" }), null],
  ["an empty name", film("x", { memoryKey: "" }), null],
])("%s is remembered under its identity", (_, source, identity) => {
  expect(mediaMemoryKey(source)).toBe(identity === null ? null : fnv1a64Hex(identity));
});

// Each case first saves 1000, then its own position. At 85,000 exactly 15,000 are left, which
// already counts as the end and removes the record. Position 0 is ignored, so the 1000 stays.
test.each([
  ["in the middle", 65_000, { position: 65_000, duration: 100_000 }],
  ["fifteen seconds before the end", 85_000, null],
  ["nowhere", 0, { position: 1000, duration: 100_000 }],
])("a film that is left %s", async (_, position, expected) => {
  await savePlaybackProgress(a, 1000, 100_000);
  await savePlaybackProgress(a, position, 100_000);
  expect(await loadPlaybackProgress(a)).toEqual(expected);
});

test("a sound is remembered for 180 days, and what can't be read is removed", async () => {
  await saveAudioSelection(a, { index: 1, label: "Latino", language: "es-419" });
  expect(await loadAudioSelection(a)).toEqual({ index: 1, label: "Latino", language: "es-419" });
  const { preferences } = tested.platform;
  const key = audioSelectionKey(a)!;
  // Broken JSON, a label of the wrong type, and a record one day past the limit.
  for (const record of ["{", '{"label":5}', `{"updatedAtMs":${Date.now() - 181 * dayMs}}`]) {
    // Written straight to the preferences, because `writeRecord` would add the present time.
    await preferences.setString(key, record);
    expect(await loadAudioSelection(a)).toBeNull();
    expect(await preferences.keys()).not.toContain(key);
  }
});

test("a subtitle's text is copied, unless it is long or lies elsewhere", async () => {
  const copied = (more: object) =>
    textToCopy(createSubtitlesSource({ type: "memory", name: "es", content: "text", ...more }));
  // A blank url counts as no address, so the text is still copied. The last text is longer than
  // the limit of 262,144 characters.
  expect([
    copied({}),
    copied({ urls: [" "] }),
    copied({ urls: ["/a.srt"] }),
    copied({ content: "x".repeat(300_000) }),
  ]).toEqual(["text", "text", null, null]);
});

test("a choice of subtitles that can't be read is none", async () => {
  await tested.platform.preferences.setString(subtitleSelectionKey(a)!, '{"name":5}');
  expect(await loadSubtitleSelection(a)).toBeNull();
});

test("of each kind the newest 200 records stay, and none older than 180 days", async () => {
  const now = Date.now();
  // Each record is as many minutes old as its name says, so "0" is the newest and "201" the
  // oldest.
  await Promise.all(
    Array.from({ length: 202 }, (_, age) => store("progress", `${age}`, { updatedAtMs: now - age * 60_000 })),
  );
  // Without a time it is sorted as the oldest of all. Here it falls behind the 200 that stay,
  // while its counterpart among the subtitles has room and is kept.
  await store("progress", "without a time", {});
  await store("subtitle", "old", { updatedAtMs: now - 181 * dayMs });
  await store("subtitle", "without a time", {});
  // Its key is new, which sets off the pruning; the records above were stored without it.
  await savePlaybackProgress(a, 1000, 100_000);
  const counted = async (kind: string) =>
    (await tested.platform.preferences.keys()).filter((key) => key.startsWith(`tarvix5.${kind}.`)).length;
  expect([await counted("progress"), await counted("subtitle")]).toEqual([200, 1]);
  // The record just saved takes one of the 200 places, so "0" to "198" fill the other 199 and
  // "199" is the first to go.
  expect([await stored("progress", "198"), await stored("progress", "199")]).toEqual([expect.anything(), null]);
});

// The numbers are milliseconds added to the present time; null stands for a record without a time.
test.each<[string, Record<string, number | null>, string]>([
  ["the newest record", { main: 5, one: 9, two: 7 }, "one"],
  ["at a tie the one that is there", { main: 9, one: 9 }, "main"],
  ["of equal aliases the later one", { main: 5, one: 9, two: 9 }, "two"],
  ["any record before none", { one: null }, "one"],
])("when identities become one, %s stays", async (_, times, winner) => {
  const now = Date.now();
  for (const [id, later] of Object.entries(times)) {
    // `&&` lets null through as it is, so that record has no usable time.
    await store("audio", id, { label: id, updatedAtMs: later && now + later });
  }
  // Spaces, an empty alias and the canonical identity itself are mixed in: they must neither make
  // keys of their own nor cost "main" its record.
  await mergeMediaMemoryAliases([" one ", "two", "main", ""], " main ");
  expect(await stored("audio", "main")).toMatchObject({ label: winner });
  expect([await stored("audio", "one"), await stored("audio", "two")]).toEqual([null, null]);
  await forgetMediaMemory(["main"]);
  expect(await stored("audio", "main")).toBeNull();
});

test("the look of the subtitles stays within bounds", async () => {
  await saveSubtitleStyle(0xffffeb3b, 60);
  // A size of 60 is brought down to 48, and below 4 is brought up to 10.
  expect(await loadSubtitleStyle()).toEqual({ fontSize: 48, fontColor: 0xffffeb3b });
  await saveSubtitleStyle(1, Number.POSITIVE_INFINITY);
  await saveSubtitleStyle(null, 4);
  // Of the call with an infinite size nothing is left, not even its colour 1, and a null colour
  // leaves the stored one alone.
  expect(await loadSubtitleStyle()).toEqual({ fontSize: 10, fontColor: 0xffffeb3b });
});
