/*
 * Plays a magnet address on a scripted title page with a stub in place of the torrent engine, and
 * checks what the engine and the player are asked to do. The stub notes each start and stop in
 * `asked` and leaves `starting` pending, so a test decides what happens while the engine is still
 * busy. `listener` belongs to the latest start and is how a test delivers metadata. The table at
 * the end checks the wording of the status line by itself.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type {
  PlaybackPlace,
  TorrentStreamListener,
  TorrentStreams,
} from "../../player_kit/torrents/torrent_streams.ts";
import { put } from "../../services/registry.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import type { TarvixTorrentMetadata } from "../../shared/torrent_status.ts";
import { NoTorrentSpace } from "../../torrents/engine/no_torrent_space.ts";
import type { TorrentFileQuestion } from "../page_views.ts";
import { createScriptedTitle } from "../testing/scripted_title.ts";
import { torrentStatusLine } from "./torrent_status_line.ts";

const film = ItemBox.make({ id: "1", title: "Órbita", type: "movie", updatedAt: 0, idProvPairsSlug: "{}" });
const magnet = "magnet:?xt=urn:btih:0123456789abcdef0123456789abcdef01234567";
const video = (index: number, length: number) => ({
  index,
  name: `${index}.mkv`,
  length,
  isVideo: true,
  isSubtitle: false,
});
/**
 * File 1 is the larger, 20 against 10, so it is the one expected as `largestIndex`.
 */
const metadata: TarvixTorrentMetadata = { name: "Órbita", totalSize: 30, files: [video(0, 10), video(1, 20)] };

/** What the engine was asked: "start 1", with the chosen file, or "stop" with the place in minutes. */
let asked: string[];
/**
 * Replaced at each start, so settling it answers the latest start only.
 */
let starting: PromiseWithResolvers<string>;
let listener: TorrentStreamListener;
let title: Awaited<ReturnType<typeof createScriptedTitle>>;
let choose: (question: TorrentFileQuestion) => Promise<number | null>;

beforeEach(async () => {
  asked = [];
  choose = async () => null;
  // `choose` is wrapped so that it is looked up when the question comes. A test can therefore
  // replace it after the page exists.
  title = await createScriptedTitle({ views: { chooseTorrentFile: (question) => choose(question) } });
  const streams: Partial<TorrentStreams> = {
    // The note in `asked`, `listener` and `starting` are all set in one synchronous step. Once a
    // test sees "start 0" in the list, the other two belong to that start.
    startTorrentStream(_url, { fileIndex }, session) {
      asked.push(`start ${fileIndex}`);
      listener = session;
      starting = Promise.withResolvers();
      return starting.promise;
    },
    joinTorrentStream: async () => null,
    stopTorrentSession: async () => {},
    async stopTorrentSessionIfOwned(_url: string, { position }: PlaybackPlace) {
      // A place of 120,000 ms is noted as "stop 2", and an unknown place as "stop 0".
      asked.push(`stop ${(position ?? 0) / 60_000}`);
      return true;
    },
    listen: () => () => {},
    torrentSubtitles: () => [],
    torrentStorageKey: async () => "key",
  };
  put("torrentStreams", streams as TorrentStreams);
});
afterEach(() => title.close());

test("a torrent plays from its local address, another video of it from its beginning; its session ends once", async () => {
  const question = Promise.withResolvers<number | null>();
  choose = vi.fn(() => question.promise);
  const closed = title.play(film, [magnet]);
  // The index -1 means that no file has been chosen yet.
  await vi.waitFor(() => expect(asked).toEqual(["start -1"]));
  listener.onMetadata!(metadata);
  starting.resolve("http://127.0.0.1:1/first");
  // The question about the file is still open here, and the first video launches all the same.
  await vi.waitFor(() => expect(title.launches).toHaveLength(1));
  expect(title.launches[0]).toMatchObject({ uri: "http://127.0.0.1:1/first", torrent: true, hasTorrentFiles: true });
  expect(choose).toHaveBeenCalledWith({
    torrentName: "Órbita",
    files: metadata.files,
    currentIndex: 1,
    largestIndex: 1,
  });

  // The viewer gets 10 minutes into the first video, a place that must not carry over to the
  // second.
  await title.report({ type: "initialized", durationMs: 6_000_000, width: 16, height: 9 });
  await title.report({ type: "progress", positionMs: 600_000, durationMs: 6_000_000, bufferedMs: 0 });
  question.resolve(0);
  // Changing the file starts the engine again with no stop in between.
  await vi.waitFor(() => expect(asked).toEqual(["start -1", "start 0"]));
  // The video before waits behind the application
  expect(title.controller!.status.value).toBe("loading");
  expect(title.calls).not.toContain("resume");
  starting.resolve("http://127.0.0.1:1/second");
  await vi.waitFor(() => expect(title.launches).toHaveLength(2));
  // Would be 600,000 if the first video's place were taken along.
  expect(title.launches[1]!.startPositionMs).toBe(0);
  await title.report({ type: "progress", positionMs: 120_000, durationMs: 6_000_000, bufferedMs: 0 });
  await title.controller!.requestClose();
  await closed;
  // Two starts but a single stop, with the second video's place: 120,000 / 60,000 = 2.
  expect(asked).toEqual(["start -1", "start 0", "stop 2"]);
});

test("without a title, each video of a torrent goes on where it was left", async () => {
  // `launch` is the total number of launches so far, counted over both rounds.
  const watch = async (launch: number, positionMs: number) => {
    starting.resolve("http://127.0.0.1:1/film");
    await vi.waitFor(() => expect(title.launches).toHaveLength(launch));
    await title.report({ type: "initialized", durationMs: 6_000_000, width: 16, height: 9 });
    await title.report({ type: "progress", positionMs, durationMs: 6_000_000, bufferedMs: 0 });
  };
  // The first round leaves a place for each file and the second must find it. `asked` is emptied
  // for each round but the launches add up, so round 0 waits for launches 1 and 2, and round 1 for
  // 3 and 4.
  for (const round of [0, 1]) {
    const chosen = Promise.withResolvers<number | null>();
    choose = () => chosen.promise;
    asked = [];
    const closed = title.play(null, [magnet]);
    await vi.waitFor(() => expect(asked).toEqual(["start -1"]));
    listener.onMetadata!(metadata);
    await watch(2 * round + 1, 600_000);
    chosen.resolve(0);
    await vi.waitFor(() => expect(asked).toEqual(["start -1", "start 0"]));
    await watch(2 * round + 2, 1_200_000);
    await title.controller!.requestClose();
    await closed;
  }
  // Going on begins five seconds before the place that was left: 600,000 becomes 595,000 and
  // 1,200,000 becomes 1,195,000.
  expect(title.launches.map(({ startPositionMs }) => startPositionMs)).toEqual([0, 0, 595_000, 1_195_000]);
});

test("a page that is closed while the torrent starts leaves nothing running, however late the start", async () => {
  const closed = title.play(film, [magnet]);
  await vi.waitFor(() => expect(asked).toEqual(["start -1"]));
  await title.controller!.requestClose();
  await closed;
  // The page is gone by now, so the address that arrives must lead to a stop and not to a launch.
  starting.resolve("http://127.0.0.1:1/late");
  // Looks at the last entry alone, which leaves open how many stops were asked for.
  await vi.waitFor(() => expect(asked.at(-1)).toBe("stop 0"));
  expect(title.launches).toEqual([]);
});

/**
 * The text about space takes `downloadedBytes` as what is available and `totalBytes` as what is
 * needed: 2^29 bytes are 0.50 GiB and 2^30 are 1.00 GiB.
 */
const noSpace = {
  sourceUrl: magnet,
  generation: 1,
  state: "cacheInsufficientSpace",
  downloadedBytes: 2 ** 29,
  totalBytes: 2 ** 30,
  path: "",
};

test.each([
  [new Error("The torrent has no streamable files"), /^No playable video/],
  [new NoTorrentSpace("full", noSpace), /^Not enough space for the torrent cache: 0.50 GiB available, 1.00 GiB/],
  [new Error("Torrents of version 2 alone are not supported."), /^Torrents of version 2/],
])("a torrent that can't be played says why: %s", async (error, text) => {
  void title.play(film, [magnet]);
  await vi.waitFor(() => expect(asked).toEqual(["start -1"]));
  starting.reject(error);
  await vi.waitFor(() => expect(title.controller!.status.value).toBe("failedManual"));
  expect(title.controller!.errorDetail.value).toMatch(text);
});

// Progress of 1.3 is held at 100 %, and a speed of 0 leaves its part out. 1,572,864 bytes are
// exactly 1.5 MB. 1,048,575 is one byte short of a megabyte, so it stays in kilobytes and rounds
// up to 1024. An unknown state gives the connecting line, even with seven known peers.
test.each([
  [{ state: "buffering", progress: 1.3 }, "Torrent: downloading the beginning 100 % · looking for peers"],
  [
    { state: "buffering", progress: 0.42, downloadSpeedBytes: 1_572_864, connectedSeeders: 2, connectedLeechers: 1 },
    "Torrent: downloading the beginning 42 % · 1.5 MB/s · 3 peers connected",
  ],
  [{ state: "initializing", knownPeers: 7 }, "Torrent: preparing the file (7 peers found)…"],
  [
    { state: "buffering", progress: 0, downloadSpeedBytes: 1_048_575, connectedSeeders: 1 },
    "Torrent: downloading the beginning 0 % · 1024 KB/s · 1 peer connected",
  ],
  [{ state: "unknown", knownPeers: 7 }, "Torrent: connecting…"],
] as const)("the line for %j", (progress, line) => {
  const nothing = { progress: 0, downloadSpeedBytes: 0, initialBufferBytes: 0, fileName: "" };
  const nobody = { connectedSeeders: 0, connectedLeechers: 0, knownPeers: 0 };
  // The case is spread last, so it only has to name the fields that differ from an idle torrent.
  expect(torrentStatusLine({ ...nothing, ...nobody, ...progress })).toBe(line);
});
