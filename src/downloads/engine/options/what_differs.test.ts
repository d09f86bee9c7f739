/*
 * Checks whatDiffers on lists of tracks that share the label "A" unless a case gives another. A
 * case holds the tracks and the texts expected for them, in the same order.
 */
import { beforeAll, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../../platform/index.ts";
import { createTrack, type MediaTrack } from "../analysis/media_analysis.ts";
import { whatDiffers } from "./what_differs.ts";

// The expected texts are in Spanish, so the locale must be set before they are made.
beforeAll(() => setPlatform({ device: { locale: "es" } } as Platform));

test.each<[Partial<MediaTrack>[], (string | null)[]]>([
  [
    [{ codecs: "mp4a.40.2" }, { label: "B", codecs: "ec-3" }],
    [null, null],
  ],
  [
    [
      { codecs: "mp4a.40.2", channels: 2, bandwidth: 128_000 },
      { codecs: "ec-3", channels: 6, bandwidth: 128_000 },
    ],
    ["AAC · 2 canales", "E-AC-3 · 6 canales"],
  ],
  [
    [{ bandwidth: 64_000 }, { bandwidth: 1_280_000 }],
    ["64 kb/s", "1.3 Mb/s"],
  ],
  [
    [{}, { isForced: true }],
    [null, "Forzados"],
  ],
])("%j are told apart by %j", (given, expected) => {
  // The index serves as id, because whatDiffers tells a track from the others by its id.
  const tracks = given.map((more, id) => createTrack({ id: `${id}`, kind: "audio", label: "A", url: "", ...more }));
  expect(tracks.map((track) => whatDiffers(track, tracks))).toEqual(expected);
});
