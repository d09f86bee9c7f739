/*
 * Checks which subtitle sources can be translated, going by their kind, name, address, codec and
 * text.
 */
import { expect, test } from "vitest";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../sources/subtitle_source.ts";
import { isTranslatableSource } from "./source_text.ts";

// Letter case, a space before the codec and a query after the file name must not matter. The
// film's track has index 0, which guards against a test for truthiness that would take it for no
// track. "ES" is a name without an ending, and its address tells no format either.
test.each<[string, Pick<TarvixSubtitlesSource, "type"> & Partial<TarvixSubtitlesSource>, boolean]>([
  ["an address", { type: "network", name: "a.SRT", urls: ["https://a/b"] }, true],
  ["an address that tells", { type: "network", name: "Español", urls: ["https://a/b.vtt?key=1"] }, true],
  ["another format", { type: "network", name: "a.ass", urls: ["https://a/b"] }, false],
  ["a known format", { type: "memory", name: "a", codec: " WebVTT", content: "x" }, true],
  ["an empty text", { type: "memory", name: "a.vtt", content: " " }, false],
  ["a document", { type: "file", name: "a.srt", urls: ["content://a/b.srt"] }, false],
  ["a file without a name", { type: "file", urls: ["/a/b.srt"] }, true],
  ["a track of the film", { type: "file", name: "a.srt", urls: ["/a"], codec: "srt", nativeTrackIndex: 0 }, false],
  ["a short name", { type: "file", name: "ES", urls: ["/a"] }, false],
  ["none", { type: "none", name: "a.srt" }, false],
])("%s can be translated or not", (_, source, expected) => {
  expect(isTranslatableSource(createSubtitlesSource(source))).toBe(expected);
});
