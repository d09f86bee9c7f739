/*
 * Pins down the exact English wording of the torrent texts: sizes around the unit limits, the
 * preparation states, the peers and the progress of a download. The functions return plain strings
 * or objects, so the one thing to set up is a platform with a locale.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../platform/index.ts";
import type { TarvixTorrentProgress } from "../../shared/torrent_status.ts";
import {
  formatBufferSize,
  formatTorrentSize,
  preparationText,
  torrentDownloadText,
  torrentPeersLine,
  torrentPeersText,
} from "./torrent_texts.ts";

beforeAll(() => setPlatform({ device: { locale: "en-US" } } as unknown as Platform));
afterAll(() => setPlatform(null));

test("sizes", () => {
  const sizes = [1023, 1024, 1536, 1_048_575, 1_048_576, 1_073_741_824];
  // The unit is chosen before rounding, so one byte less than a MiB reads "1024 KiB". This format
  // has no GiB, and 1.5 KiB is rounded to 2.
  expect(sizes.map(formatBufferSize)).toEqual(["1023 B", "1 KiB", "2 KiB", "1024 KiB", "1.0 MiB", "1024.0 MiB"]);
  expect(sizes.map(formatTorrentSize)).toEqual(["1023 B", "1.0 KiB", "1.5 KiB", "1024.0 KiB", "1.0 MiB", "1.00 GiB"]);
});

test("what the torrent engine is doing", () => {
  const progress: TarvixTorrentProgress = {
    state: "buffering",
    progress: 0.426,
    downloadSpeedBytes: 0,
    initialBufferBytes: 8 * 2 ** 20,
    fileName: "",
    connectedSeeders: 5,
    connectedLeechers: 2,
    knownPeers: 30,
  };
  // 0.426 of 8 MiB is 3.408 MiB, and a speed of 0 is replaced by words.
  expect(preparationText(progress)).toEqual({
    title: "Building initial buffer · 43%",
    detail: "3.4 MiB / 8.0 MiB  •  measuring speed…",
    progress: 0.426,
  });
  expect(preparationText({ ...progress, state: "initializing" }).detail).toBe("Selecting the video to play…");
  expect(torrentPeersLine(progress)).toBe("Connected: 5 seeders  •  2 leechers  •  30 found");
  // Five and two make the seven that are known, so there is nobody further to mention.
  expect(torrentPeersLine({ ...progress, knownPeers: 7 })).toBe("Connected: 5 seeders  •  2 leechers");
});

test("who shares a torrent that plays, and how far its copy is", () => {
  // A size of 0 leaves the size out.
  expect(torrentPeersText({ connectedSeeders: 12, connectedLeechers: 3 }, 0)).toBe("12 seeders  •  3 leechers");
  const download = { state: "downloading", downloadedBytes: 1536, totalBytes: 3072 };
  expect(torrentDownloadText(download)).toBe("  •  Download 50% · 1.5 KiB / 3.0 KiB");
  expect(torrentDownloadText({ ...download, state: "complete" })).toBe("  •  Download complete");
  // A state without a text of its own gives an empty string, not a separator by itself.
  expect(torrentDownloadText({ ...download, state: "finalizing" })).toBe("");
});
