/*
 * Checks how texts become sources, how headers are cleaned, how torrents are recognised and
 * identified, and how buffering is chosen. A test platform is installed before the first test,
 * because reading and keeping torrent files goes through the platform; it is closed after the
 * last. The tests share that platform and one magnet link, and otherwise build their own data.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { bufferingFromMediaOption, defaultBuffering } from "./buffering.ts";
import {
  createDataSource,
  effectiveBuffering,
  preferTorrentSource,
  resumePosition,
  sourceIdentity,
} from "./data_source.ts";
import { sanitizeHeaders } from "./headers.ts";
import { parseMediaSource } from "./parse_media_source.ts";
import { isLocalMediaPath, isTorrentUri } from "./source_kinds.ts";
import { defaultTorrentOptions } from "./torrent_options.ts";

let tested: TestPlatform;
beforeAll(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

/**
 * The name stands before the hash, and the hash is in capitals, so that neither the order of
 * parameters nor letter case may matter.
 */
const magnet = "magnet:?dn=Film&xt=urn:btih:ABCDEF0123";

// Covers capitals in an extension followed by a query, an address without any extension, a Windows
// path, a local manifest, a magnet link, and a torrent path where no file is, which must give a
// null key instead of failing.
test.each([
  [
    " https://a.b/live/Film.M3U8?key=1#x ",
    { type: "network", url: "https://a.b/live/Film.M3U8?key=1#x", videoFormat: "hls" },
  ],
  ["https://a.b/film", { type: "network", videoFormat: null, useManifestAudioTracks: false }],
  ["C:\\films\\Film.mkv", { type: "file", videoExtension: "mkv", videoFormat: null }],
  ["/films/film.mpd", { type: "file", videoFormat: "dash" }],
  [magnet, { type: "torrent", url: magnet, memoryKey: null }],
  ["/none/there.torrent", { type: "torrent", memoryKey: null }],
])("%s is read as a source", async (text, expected) => {
  // Compares only the fields that a row names.
  expect(await parseMediaSource(text)).toMatchObject(expected);
});

test("a picked torrent is kept, and goes by its content", async () => {
  // The file index and subfolder must be reset in the result, while lookAhead must survive.
  const torrentConfiguration = { ...defaultTorrentOptions, fileIndex: 3, lookAhead: 5, downloadSubfolder: "x" };
  const template = createDataSource({
    type: "torrent",
    url: magnet,
    bufferingConfiguration: { ...defaultBuffering, minBufferMs: 1 },
    torrentConfiguration,
    volumeBoost: { gain: 2 },
  });
  const source = await parseMediaSource("Film", { torrentBytes: new Uint8Array([1, 2]), template });
  // SHA-256 of the two bytes 1 and 2; it has to appear in both the file name and the key.
  const digest = "a12871fee210fb8619291eaea194581cbd2531e4b23759d225f6806923f63222";
  expect(source).toMatchObject({
    url: `${tested.platform.directories.temporary}/selected_${digest}.torrent`,
    memoryKey: `torrent:${digest}`,
    torrentConfiguration: { fileIndex: -1, lookAhead: 5, downloadSubfolder: null },
    bufferingConfiguration: { minBufferMs: 1 },
    volumeBoost: { gain: 2 },
  });
  expect(await tested.platform.files.read(source.url)).toEqual(new Uint8Array([1, 2]));
  // Read back by its path, the kept file must give the key it got when it was picked.
  expect((await parseMediaSource(source.url)).memoryKey).toBe(`torrent:${digest}`);
  await expect(parseMediaSource("  ")).rejects.toThrow("Media source cannot be empty.");
});

test("headers lose what no request may carry", () => {
  // In turn: a no-break space that becomes a plain one beside a control character that vanishes, a
  // name with a space in it, an address to be encoded, and a value of which nothing printable
  // remains.
  const headers = new Map([
    ["User-Agent", "  a\u00a0b\u0007 "],
    ["bad name", "x"],
    [" Referer ", " https://a.b/un día "],
    ["X-Empty", "ñ"],
  ]);
  expect([...sanitizeHeaders(headers)!]).toEqual([
    ["User-Agent", "a b"],
    ["Referer", "https://a.b/un%20d%C3%ADa"],
  ]);
});

test("texts are told apart", () => {
  // The pair says whether the text is a torrent, then whether it is a local path.
  const about = (text: string) => [isTorrentUri(text), isLocalMediaPath(text)];
  expect(about(` ${magnet}`)).toEqual([true, false]);
  expect(about("https://a.b/x.torrent?k=1")).toEqual([true, false]);
  // Contains "://" like an address, but the single letter in front makes it a drive.
  expect(about("c://films/a.mkv")).toEqual([false, true]);
});

test("one torrent has one identity, and progress starts a little earlier", () => {
  expect(sourceIdentity({ type: "torrent", url: magnet })).toBe("torrent:abcdef0123");
  // "%41" is an encoded "A", so this is the hash of the shared link once more, with a tracker
  // added.
  expect(sourceIdentity({ type: "torrent", url: "magnet:?xt=urn:btih:%41bcdef0123&tr=x" })).toBe("torrent:abcdef0123");
  expect(sourceIdentity({ type: "network", url: " https://a.b/a.mp4 " })).toBe("network:https://a.b/a.mp4");
  // Five seconds are taken off, and 3000 would fall below zero, so it stops there.
  expect([resumePosition(3000), resumePosition(65_000)]).toEqual([0, 60_000]);
});

test("a torrent's own buffering counts for it alone, and it stays the source to go back to", () => {
  // Differs from the default in one value, so the comparison shows which of the two was chosen.
  const buffering = { ...defaultBuffering, maxBufferMs: 1 };
  const torrentConfiguration = { ...defaultTorrentOptions, buffering };
  const film = createDataSource({
    type: "network",
    url: "a",
    bufferingConfiguration: defaultBuffering,
    torrentConfiguration,
  });
  // Keeps the type "network"; the magnet link alone makes it a torrent.
  const torrent = createDataSource({ ...film, url: magnet });
  expect([effectiveBuffering(film), effectiveBuffering(torrent)]).toEqual([defaultBuffering, buffering]);
  // The torrent wins from either side: as the previous source it stays, as the next one it takes
  // over.
  expect(preferTorrentSource(torrent, film)).toBe(torrent);
  expect(preferTorrentSource(film, torrent)).toBe(torrent);
});

test("the buffering of an option", () => {
  // Relies on the order in which the result lists its fields: minimum, maximum, playback, playback
  // after rebuffering, bytes.
  const onTv = (wishes: Record<string, number>) =>
    Object.values(bufferingFromMediaOption(new Map(Object.entries(wishes)), true));
  // The last number is 24 × 1024 × 1024 bytes.
  expect(onTv({})).toEqual([12_000, 30_000, 1500, 3000, 25_165_824]);
  // The minimum is cut from 20,000 to 15,000. That lifts the maximum from 1 and caps playback at
  // 15,000, which in turn lifts the usual 3000 after rebuffering.
  expect(onTv({ minBufferMs: 20_000, maxBufferMs: 1, bufferForPlaybackMs: 90_000 })).toEqual([
    15_000, 15_000, 15_000, 15_000, 25_165_824,
  ]);
  expect(bufferingFromMediaOption(null, false)).toEqual(defaultBuffering);
  // The minimum is given, so the maximum is the first value found missing and the one the error
  // names.
  expect(() => bufferingFromMediaOption(new Map([["minBufferMs", 1]]), false)).toThrow("maxBufferMs");
});
