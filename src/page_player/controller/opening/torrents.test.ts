/*
 * Plays torrents through a test player whose engine and files are simulated, with a mocked torrent
 * service in the registry. The mock hands its listener to `session`, through which the tests speak
 * as the torrent engine would. What was opened is then read from `player.engine.sources`, and what
 * was released from the calls of the mock. The cases go from stream to finished file, failure,
 * storage notice and change of film.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { publicDownloadDirectory } from "../../../player_kit/settings/download_directory.ts";
import { defaultGlobalConfiguration } from "../../../player_kit/settings/global_configuration.ts";
import { globalSettings } from "../../../player_kit/settings/global_settings.ts";
import { defaultTorrentOptions } from "../../../player_kit/sources/torrent_options.ts";
import type { TorrentSessionListener, TorrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import { put } from "../../../services/registry.ts";
import type { TarvixTorrentDownloadStatus, TarvixTorrentMetadata } from "../../../shared/torrent_status.ts";
import { currentSnackBar } from "../../../ui_kit/overlays/messages.ts";
import { createTestPlayer, film } from "../testing/test_player.ts";

const stream = "http://127.0.0.1:1/stream";
const magnet = "magnet:?xt=urn:btih:abc";
let player: Awaited<ReturnType<typeof createTestPlayer>>;
let session: TorrentSessionListener;
let torrents: { [K in keyof TorrentStreams]: ReturnType<typeof vi.fn> };
let folder: string;

beforeEach(async () => {
  player = await createTestPlayer();
  folder = await publicDownloadDirectory();
  // The switch to a finished file depends on this setting, which reaches the torrent options of
  // the source when it opens, as the first test checks.
  await globalSettings.save({ ...defaultGlobalConfiguration, downloadCompleteTorrents: true });
  torrents = {
    startTorrentStream: vi.fn(async () => stream),
    joinTorrentStream: vi.fn(async () => null),
    stopTorrentSession: vi.fn(async () => {}),
    stopTorrentSessionIfOwned: vi.fn(async () => true),
    noteTorrentPlaybackPosition: vi.fn(),
    prepareTorrentEngineSwitch: vi.fn(async () => false),
    listen: vi.fn((listener) => {
      // Kept so that a test can send a status whenever it wants.
      session = listener;
      return () => {};
    }),
    torrentSubtitles: vi.fn(() => []),
    torrentStorageKey: vi.fn(async () => "btih_abc"),
  };
  // Has to be in the registry before a test opens a source, which looks the service up there.
  put("torrentStreams", torrents as unknown as TorrentStreams);
});
afterEach(async () => {
  // The settings object is shared by the tests of this module, so what was saved must not stay.
  await globalSettings.reset();
  await player.close();
});

/**
 * A `fileIndex` of -1 means that no file of the torrent was chosen. With the type "network", only
 * the magnet address marks it as a torrent.
 */
const torrent = (fileIndex = -1, type: "torrent" | "network" = "torrent") =>
  film(magnet, { type, torrentConfiguration: { ...defaultTorrentOptions, fileIndex } });
const write = (name: string, size: number) =>
  player.platform.files.write(`${folder}/btih_abc/${name}`, "x".repeat(size));
/**
 * The last part of each opened address, in order: "stream" for the stream, otherwise the file
 * name.
 */
const played = () => player.engine.sources.map(({ uri }) => decodeURIComponent(uri!).split("/").at(-1));

test("a torrent plays from its stream, which ends with the player", async () => {
  const { controller } = player.open(torrent(-1, "network"), { startAt: 5000 });
  await vi.waitFor(() => expect(controller.state.hasPlayed.value).toBe(true));
  expect(torrents.startTorrentStream).toHaveBeenCalledWith(
    magnet,
    expect.objectContaining({ downloadCompleteTorrents: true }),
    expect.objectContaining({ position: 5000 }),
  );
  expect(player.engine.sources).toMatchObject([{ uri: stream, initialPosition: 5000 }]);
  // Moves away from the start, so that the place given on release must be the present one, 8000,
  // and not the 5000 it began with.
  await controller.seekTo(8000);
  controller.dispose();
  expect(torrents.stopTorrentSessionIfOwned).toHaveBeenCalledWith(magnet, { position: 8000, duration: 7_200_000 });
});

// Without a chosen file, b.mkv with 2 bytes wins over a.mkv with 1. The two unfinished files have
// 3 bytes each and would win if size alone counted. With file 1 chosen, nothing on disk is known
// to be that file, so the stream is played.
test.each([
  ["the largest finished film", -1, ["b.mkv"]],
  ["no other episode than the one that was chosen", 1, ["stream"]],
])("a torrent that was downloaded before plays %s", async (_, fileIndex, expected) => {
  await player.platform.files.createFolder(`${folder}/btih_abc`);
  await write("a.mkv", 1);
  await write("b.mkv", 2);
  await write("c_incompleted.mkv", 3);
  await write("d.mkv.part", 3);
  await write("b.srt", 4);
  const { controller } = player.open(torrent(fileIndex));
  await vi.waitFor(() => expect(controller.state.hasPlayed.value).toBe(true));
  expect(played()).toEqual(expected);
  // b.srt lies beside b.mkv and is selected with it; the stream has only the default choice.
  expect(controller.state.selectedSubtitleSource.value?.name).toBe(fileIndex < 0 ? "b.srt" : "Default subtitles");
});

test("once it is complete, the film goes on from its file, in the same place", async () => {
  const { controller } = player.open(torrent(1));
  await vi.waitFor(() => expect(controller.state.hasPlayed.value).toBe(true));
  await controller.seekTo(60_000);
  // Created after playback began, so the film has to start from the stream.
  await player.platform.files.createFolder(`${folder}/btih_abc`);
  // Larger than the chosen file, to show that the path in the status decides here and not the
  // size.
  await write("larger.mkv", 9);
  await write("chosen.mkv", 1);
  const path = `${folder}/btih_abc/chosen.mkv`;
  const complete = { sourceUrl: magnet, generation: 1, state: "complete", downloadedBytes: 1, totalBytes: 1, path };
  // The first status belongs to another torrent and must be ignored. The second causes the switch,
  // and the third must not cause another, so exactly two sources are expected below.
  session.onDownloadStatus({ ...complete, sourceUrl: "magnet:other" });
  session.onDownloadStatus(complete);
  session.onDownloadStatus(complete);
  // Releasing the session is the last step of the switch, so everything before it has happened by
  // then.
  await vi.waitFor(() => expect(torrents.stopTorrentSessionIfOwned).toHaveBeenCalled());
  expect(played()).toEqual(["stream", "chosen.mkv"]);
  expect(player.engine.sources.at(-1)?.initialPosition).toBe(60_000);
  expect(controller.isPlaying).toBe(true);
});

test("a film that is complete before its stream begins plays from its file", async () => {
  // The stream is opened but never becomes ready, so the player has no duration or position when
  // the file is complete.
  player.engine.fate = "never";
  const { controller } = player.open(torrent(1));
  await vi.waitFor(() => expect(played()).toEqual(["stream"]));
  // Counts for the next source, the file; the stream stays stuck.
  player.engine.fate = "ready";
  await player.platform.files.createFolder(`${folder}/btih_abc`);
  await write("chosen.mkv", 1);
  const path = `${folder}/btih_abc/chosen.mkv`;
  const sizes = { downloadedBytes: 1, totalBytes: 1 };
  session.onDownloadStatus({ sourceUrl: magnet, generation: 1, state: "complete", ...sizes, path });
  await vi.waitFor(() => expect(controller.isPlaying).toBe(true));
  expect(played()).toEqual(["stream", "chosen.mkv"]);
});

// The reason picks the text where it is recognised, as with the files that can't be streamed. "no
// peers" falls back to the general text, which differs between a torrent and a magnet link.
test.each([
  ["torrent", "no peers", "The torrent could not be prepared."],
  ["network", "It has no streamable files", "No playable video was found in this torrent."],
  ["network", "no peers", "The details of the magnet link could not be downloaded in time."],
] as const)("a %s source whose torrent fails with %o says so once", async (type, reason, text) => {
  torrents.startTorrentStream.mockRejectedValue(new Error(reason));
  const { controller, events } = player.open(torrent(-1, type));
  await vi.waitFor(() => expect(controller.displayValue.value.errorDescription).toContain(text));
  // Waits until the opening is over, so that a second "exception" would have been counted.
  await vi.waitFor(() => expect(controller.state.isPreparing.value).toBe(false));
  expect(events.filter((event) => event === "exception")).toHaveLength(1);
});

test("a stream that the engine doesn't open in time is given up", async () => {
  player.engine.fate = "never";
  // 20 ms, so that the time limit ends the wait soon.
  const torrentConfiguration = { ...defaultTorrentOptions, openingTimeout: 20 };
  const { controller } = player.open({ ...torrent(), torrentConfiguration });
  await vi.waitFor(() => expect(controller.displayValue.value.errorDescription).toContain("could not be prepared"));
  // The session had started although the player never opened its stream, so it has to be released,
  // and once only.
  expect(torrents.stopTorrentSessionIfOwned).toHaveBeenCalledTimes(1);
});

test("a lack of space is told once for each file", async () => {
  const { controller } = player.open(torrent());
  // Notices are shown only while the player has a view.
  const leave = controller.showView();
  await vi.waitFor(() => expect(controller.state.hasPlayed.value).toBe(true));
  const status = { sourceUrl: magnet, generation: 1, state: "insufficientSpace", path: "a" };
  // Closes the notice it finds, so an undefined answer means that this status brought no new one.
  // In this state `downloadedBytes` carries the available space: 2 ** 29 bytes are 0.50 GiB, and 2
  // ** 31 are the 2.00 GiB required.
  const tell = (more: Partial<TarvixTorrentDownloadStatus> = {}) => {
    session.onDownloadStatus({ ...status, downloadedBytes: 2 ** 29, totalBytes: 2 ** 31, ...more });
    const shown = currentSnackBar.value;
    shown?.close();
    return shown?.options.text;
  };
  expect([tell(), tell(), tell({ path: "b" })]).toEqual([
    "Complete download stopped because storage is low: 0.50 GiB available, 2.00 GiB required.",
    undefined,
    expect.stringContaining("0.50 GiB"),
  ]);
  leave();
});

test("opening an ordinary film ends the session of the torrent before", async () => {
  const { controller } = player.open(torrent());
  await vi.waitFor(() => expect(controller.state.hasPlayed.value).toBe(true));
  // Calls made while the torrent itself was opened must not count.
  torrents.stopTorrentSession.mockClear();
  await controller.setupDataSource(film("https://films.example/a.mp4"));
  expect(torrents.stopTorrentSession).toHaveBeenCalledTimes(1);
  // The template stays the first source, while the metadata of the torrent goes with it.
  expect(controller.templateSource?.url).toBe(magnet);
  const metadata: TarvixTorrentMetadata | null = controller.state.torrentMetadata.value;
  expect(metadata).toBeNull();
});
