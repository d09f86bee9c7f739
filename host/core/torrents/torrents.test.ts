/*
 * Runs the torrent handlers against a real seeder process on this machine, with a page that asks
 * and listens as a client would. Each test gets a temporary folder with three files to share, a
 * seeder and a host of its own. Some tests put a new seeder, host or page into the shared
 * variables, and the teardown closes whichever is there at the end. Order is mostly kept by
 * waiting for signals; where a test has to catch a transfer midway, the seeder is slowed down.
 */
import { randomBytes } from "node:crypto";
import { mkdir, mkdtemp, open, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, resolve } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { fileAddress } from "../../../src/shared/file_address.ts";
import { listen } from "../../media/testing/served_media.ts";
import { FilmsFirst } from "../../web/films_first.ts";
import { createTorrents, type Torrents } from "./index.ts";
import { type Seeded, Seeder } from "./testing/seeder.ts";
import { TorrentPage } from "./testing/torrent_page.ts";

const subtitle = "1\n00:00:01,000 --> 00:00:02,000\nHola\n";
/**
 * Random content makes bytes in the wrong place show up in a comparison. The odd length fits no
 * even piece length, so the film ends inside a piece.
 */
const film = randomBytes(9_000_001);
const second = randomBytes(700_000);

let folder: string;
let seeder: Seeder;
let films: Seeded;
let torrents: Torrents;
let others: FilmsFirst;
let page: TorrentPage;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-torrents-"));
  await write("seed/Films/a film.mp4", film);
  await write("seed/Films/b film.es.srt", subtitle);
  await write("seed/Films/c film.mkv", second);
  seeder = new Seeder();
  films = await seeder.offer(join(folder, "seed/Films"), folder);
  openHost();
});

afterEach(async () => {
  // The engine has to be gone before the folder is removed, or it could still write into it.
  await torrents.close();
  seeder.close();
  await rm(folder, { recursive: true });
});

function openHost() {
  // Paths outside the test's folder fail with "outside", which later tests expect to see as the
  // reason of a failed start.
  const resolvePath = async (asked: string) => {
    const path = resolve(asked);
    if (!path.startsWith(folder)) throw new Error("outside");
    return path;
  };
  // Handle 7 stands for the folder that a user chose; other handles lead nowhere.
  const pathOfHandle = (handle: number) => (handle === 7 ? join(folder, "chosen") : null);
  others = new FilmsFirst();
  torrents = createTorrents({ peers: "thisMachine", resolvePath, pathOfHandle, films: others, log: () => {} });
  page = new TorrentPage(torrents, folder);
}

async function write(name: string, content: string | Uint8Array): Promise<void> {
  await mkdir(dirname(join(folder, name)), { recursive: true });
  await writeFile(join(folder, name), content);
}

async function fetchRange(url: string, from: number, to: number): Promise<Buffer> {
  // `to` is exclusive while the header's end is inclusive: 7,200,000 to 7,900,000 asks for
  // bytes=7200000-7899999, which is 700,000 bytes. The expected total is the film's length, so
  // this serves for the film's address alone.
  const response = await fetch(url, { headers: { range: `bytes=${from}-${to - 1}` } });
  expect([response.status, response.headers.get("content-range")]).toEqual([
    206,
    `bytes ${from}-${to - 1}/${film.length}`,
  ]);
  return Buffer.from(await response.arrayBuffer());
}

test("a film plays from a magnet link, with its subtitles, and again from the cache", async () => {
  const url = await page.stream(films.magnet, { initialBuffer: 1_000_000n, discoverExternalSubtitles: true });
  expect((await fetchRange(url, 7_200_000, 7_900_000)).equals(film.subarray(7_200_000, 7_900_000))).toBe(true);
  expect(Buffer.from(await (await fetch(url)).arrayBuffer()).equals(film)).toBe(true);
  const found = await page.next("TorrentSubtitleSignal", ({ state }) => state === "available");
  expect(found).toMatchObject({ fileIndex: 1, name: "b film.es.srt", language: "es", format: "srt" });
  expect(await readFile(found.path, "utf8")).toBe(subtitle);
  // Answers without a state count as "metadata". The set keeps the order in which states first
  // came, and those that may come at varying moments are left out, so the rest can be compared as
  // one fixed sequence.
  const states = page.client.answers.map(({ message }) => (message as { state?: string }).state ?? "metadata");
  const main = [...new Set(states)].filter((state) => !["peerStats", "available", "downloading"].includes(state));
  expect(main).toEqual(["resolvingMetadata", "metadata", "initializing", "buffering", "ready"]);
  expect((await page.next("TorrentStatusSignal", ({ state }) => state === "peerStats")).connectedSeeders).toBe(1n);

  await page.stopStream();
  await expect(fetch(url).then(({ status }) => status)).resolves.toBe(404);
  // With the seeder gone, the second playing can get its bytes from the cache alone. It starts
  // from the .torrent file, so it needs no peer for the metadata either.
  seeder.close();
  // Otherwise the wait for "available" below would be met by the answer from the first playing.
  page.client.answers.length = 0;
  const again = await page.stream(films.path, { discoverExternalSubtitles: true });
  await page.next("TorrentSubtitleSignal", ({ state }) => state === "available");
  expect(Buffer.from(await (await fetch(again)).arrayBuffer()).equals(film)).toBe(true);
});

test("the cache keeps to its limit while everything plays, and goes when asked", async () => {
  const maxCache = 2_000_000n;
  const url = await page.stream(films.path, { maxCache, initialBuffer: 100_000n });
  // The film is more than four times the cache's limit, so pieces have to make room during the
  // first pass and be fetched again for the second.
  for (let pass = 0; pass < 2; pass++) {
    expect(Buffer.from(await (await fetch(url)).arrayBuffer()).equals(film)).toBe(true);
  }
  await page.stopStream();
  const pieces = join(folder, "cache/btih_one/pieces");
  const sizes = await Promise.all(
    (await readdir(pieces)).map(async (name) => (await readFile(join(pieces, name))).length),
  );
  expect(sizes.reduce((sum, size) => sum + size, 0)).toBeLessThanOrEqual(Number(maxCache));
  // The same cache folder is used again, this time to be cleared. The stop must take `btih_one`
  // itself away, not just its pieces.
  await page.stream(films.path, { clearCacheOnStop: true });
  await page.stopStream();
  expect(await readdir(join(folder, "cache"))).toEqual([]);
});

test("a stream with its whole copy and a download share one file", async () => {
  const completeDir = join(folder, "downloads");
  await page.stream(films.path, {
    completeDownload: true,
    completeDir,
    initialBuffer: 1n,
    discoverExternalSubtitles: true,
  });
  const paths = await page.download(films.magnet, [0, 2]);
  const names = ["a film.mp4", "c film.mkv"];
  expect(paths).toEqual(names.map((name) => join(completeDir, "Films", name)));
  await page.next("TorrentSubtitleSignal", ({ state }) => state === "available");
  // One entry for each file shows that neither a second copy nor a file under an unfinished name
  // is left beside them.
  const withSubtitle = [names[0], "b film.es.srt", names[1]];
  expect((await readdir(join(completeDir, "Films"))).sort()).toEqual(withSubtitle);
  const contents = await Promise.all(paths.map((path) => readFile(path)));
  expect([contents[0]!.equals(film), contents[1]!.equals(second)]).toEqual([true, true]);
  // The stream was this page's first request, so its own copy is reported under id 1, apart from
  // the download's id.
  await page.next("TorrentDownloadStatusSignal", ({ id, state }) => id === 1 && state === "complete");
});

test("a film plays with its subtitles when the folder for its whole copy can't be made", async () => {
  // A plain file stands where a parent folder would be needed, so making the folder below it must
  // fail.
  await write("file", "");
  const completeDir = join(folder, "file/Film");
  const url = await page.stream(films.path, { completeDownload: true, completeDir, discoverExternalSubtitles: true });
  // Takes the first state other than "downloading", so a failure shows up in the next line rather
  // than as a wait without end.
  const { path } = await page.next("TorrentSubtitleSignal", ({ state }) => state !== "downloading");
  expect(await readFile(path, "utf8")).toBe(subtitle);
  await fetchRange(url, 8_000_000, 8_000_100);
});

test("a download waits while a film needs the line, and goes on by itself", async () => {
  // At 2,000,000 bytes a second the film takes about four and a half seconds, which leaves time to
  // interrupt it.
  await seeder.limitSpeed(2_000_000);
  page.startDownload(films.path, [0]);
  // Asking for more than 0 bytes leaves out statuses from before the first data.
  const heard = (wanted: string) =>
    page.next("TorrentDownloadStatusSignal", ({ state, downloadedBytes }) => state === wanted && downloadedBytes > 0n);
  await heard("downloading");
  others.tellPlayer("one", "http://films.example/a.mp4", "short");
  const { downloadedBytes } = await heard("waitingForPlayer");
  // Gives data that was already under way two seconds to arrive. After that, the seeder's count
  // must stand still for a whole second.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const sent = await seeder.limitSpeed(2_000_000);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  // The call answers the count and lifts the limit at the same time, so the rest comes at full
  // speed.
  expect(await seeder.limitSpeed(-1)).toBe(sent);
  expect(downloadedBytes).toBeLessThan(film.length);
  others.forgetPlayer("one");
  const { path } = await heard("complete");
  expect((await readFile(path)).equals(film)).toBe(true);
  // Allows a fifth more than the film's size, about 10.8 million bytes in all, so the pause can't
  // have cost much that was already there.
  expect(await seeder.limitSpeed(-1)).toBeLessThan(film.length * 1.2);
});

test("a torrent that is watched holds up downloads until it is there", async () => {
  await seeder.limitSpeed(2_000_000);
  // The first 1,000,000 bytes take about half a second at this speed, long enough for "buffering"
  // to be seen.
  page.startStream(films.path, { initialBuffer: 1_000_000n });
  await page.next("TorrentStatusSignal", ({ state }) => state === "buffering");
  expect(others.turns.waitsFor).toBe("player");
  await seeder.limitSpeed(-1);
  // Awaited before the stop, so it is the arrival of the torrent that frees the line and not the
  // end of the stream.
  await others.turns.free();
  await page.stopStream();
});

test("a download repairs what is there, and needs nobody for what is right", async () => {
  const [path] = await page.download(films.path, [0]);
  const file = await open(path!, "r+");
  // Five bytes change and the length stays the same, so only checking the content can find the
  // damage.
  await file.write("wrong", 5_000_000);
  await file.close();
  await page.download(films.path, [0]);
  expect((await readFile(path!)).equals(film)).toBe(true);

  await torrents.close();
  seeder.close();
  // A new host remembers nothing and there is no seeder to ask, so the download can complete only
  // from the file on disk.
  openHost();
  expect(await page.download(films.path, [0])).toEqual([path]);
});

test.each(["nothing", "the file"])(
  "a killed download goes on with what is missing; changed meanwhile: %s",
  async (changed) => {
    await seeder.limitSpeed(2_000_000);
    page.startDownload(films.path, [0]);
    // 0.4 of the film is about 3.6 million bytes. The part that is already there has to be large
    // enough for the traffic measured below to tell going on from starting over.
    const isMidway = ({ state, downloadedBytes }: { state: string; downloadedBytes: bigint }) =>
      state === "downloading" && downloadedBytes > film.length * 0.4;
    await page.next("TorrentDownloadStatusSignal", isMidway);
    // SIGKILL leaves the engine no chance to save anything, so only what it had written by then
    // can help the next one.
    process.kill(torrents.pid!, "SIGKILL");
    // This error is sent once the exit has been noticed. Without the wait, the next request could
    // still go to the dead process.
    await page.next("TorrentErrorSignal");
    const partial = join(folder, "downloads/Films/a film_incompleted.mp4");
    if (changed === "the file") {
      const file = await open(partial, "r+");
      // The damage lies near the beginning of the unfinished file and leaves its size alone.
      await file.write("wrong", 100_000);
      await file.close();
    }
    const before = await seeder.limitSpeed(-1);
    const [path] = await page.download(films.path, [0]);
    expect((await readFile(path!)).equals(film)).toBe(true);
    // More than 40 percent was there, so less than 60 percent is missing; the other 5 leave room
    // for overhead and for pieces that are fetched again.
    expect((await seeder.limitSpeed(-1)) - before).toBeLessThan(film.length * 0.65);
    // The unfinished name must be gone, and nothing else may be left beside the film.
    expect(await readdir(join(folder, "downloads/Films"))).toEqual(["a film.mp4"]);
  },
);

test.each(["tracker", "peer"])(
  "a torrent that nobody knew is found through a second link that names a %s",
  async (named) => {
    // Cutting at the first tracker leaves a link with the torrent's hash but nobody to ask.
    const [bare] = films.magnet.split("&tr=");
    const waiting = page.startDownload(bare!, [0], { jobId: "bare" });
    // The torrent must be known to the engine before the second link arrives, as that link is
    // meant to help one that is already waiting.
    await page.next("TorrentStatusSignal", ({ sessionId }) => sessionId === waiting);
    // This download asks for file 2 alone, so file 0 can be completed only by the job that was
    // waiting.
    await page.download(named === "tracker" ? films.magnet : `${bare}&x.pe=${encodeURIComponent(films.peer)}`, [2]);
    await page.next("TorrentDownloadStatusSignal", ({ id, state }) => id === waiting && state === "complete");
  },
);

test("a stream with its whole copy and a download share one file also in a folder that the user chose", async () => {
  const place = { safFds: [7], safDocumentUris: ["content://films/document"], outputDir: "" };
  await page.stream(films.path, { completeDownload: true, safFd: 7, initialBuffer: 1n });
  // In a chosen folder the answer names the document's address instead of a path on disk.
  expect(await page.download(films.path, [0], place)).toEqual(place.safDocumentUris);
  await page.next("TorrentDownloadStatusSignal", ({ id, state }) => id === 1 && state === "complete");
  expect(await readdir(join(folder, "chosen"), { recursive: true })).toEqual(["Films", join("Films", "a film.mp4")]);
  expect((await readFile(join(folder, "chosen/Films/a film.mp4"))).equals(film)).toBe(true);
});

test("a download that can't go on says why, and the others go on", async () => {
  // Without a seeder the download can't complete, so it is still running when its folder is taken
  // away.
  seeder.close();
  const lost = page.startDownload(films.path, [0], { jobId: "lost" });
  // `rm` without `force` fails for a missing folder, so the download has to have begun first.
  await page.next("TorrentDownloadStatusSignal", ({ id }) => id === lost);
  await rm(join(folder, "downloads"), { recursive: true });
  const failureOf = (id: number) =>
    page.next("TorrentDownloadStatusSignal", (status) => status.id === id && status.state !== "downloading");
  expect((await failureOf(lost)).state).toBe("failed: The file or its folder was removed.");

  // 2 ** 50 bytes, a pebibyte, is more than the disk is expected to have free. The total reported
  // is that reserve plus the film's own length.
  const full = page.startDownload(films.path, [0], { jobId: "full", minFreeSpace: 2n ** 50n });
  const { state, totalBytes } = await failureOf(full);
  expect([state, totalBytes]).toEqual(["insufficientSpace", 2n ** 50n + BigInt(film.length)]);

  const stopped = page.startDownload(films.path, [0], { jobId: "stopped" });
  page.stopDownload("stopped");
  // A stopped download ends with an error signal under its own request id.
  const { message } = await page.next("TorrentErrorSignal", ({ id }) => id === stopped);
  expect(message).toContain("Background torrent download stopped");

  seeder = new Seeder();
  const others = await seeder.offer(join(folder, "seed/Films"), folder);
  // After three failures the same engine must still bring a download to its end.
  expect((await readFile((await page.download(others.path, [0], { jobId: "other" }))[0]!)).equals(film)).toBe(true);
});

test("a tracker whose answer breaks off costs no other torrent anything", async () => {
  const asked = Promise.withResolvers<void>();
  await using tracker = await listen((_, response) => {
    // Promises 100 bytes, sends 3 and cuts the connection. The pause lets the header and the first
    // bytes arrive before that.
    response.writeHead(200, { "content-length": 100 }).write("d8:");
    setTimeout(() => {
      response.destroy();
      asked.resolve();
    }, 50);
  });
  page.startDownload(`magnet:?xt=urn:btih:${"a".repeat(40)}&tr=${tracker.origin}/announce`, [0], { jobId: "lost" });
  await asked.promise;
  const { pid } = torrents;
  const url = await page.stream(films.magnet);
  expect(Buffer.from(await (await fetch(url)).arrayBuffer()).equals(film)).toBe(true);
  // The same process id shows that the engine lived through the broken answer; a new one would
  // have been forked unnoticed for the stream.
  expect(torrents.pid).toBe(pid);
});

test("a stream that can't start says why, and a stop is always confirmed", async () => {
  await write("notes/read me.txt", "nothing to see");
  // The length is negative and the outer dictionary is never closed.
  await write("damaged.torrent", "d4:infod6:lengthi-5ee");
  await write("newer.torrent", "d4:infod9:file treede12:meta versioni2e4:name1:aee");
  // A path of 60,000 parts. Piece length and hash are well formed, so the path is what has to be
  // turned down.
  const deepFile = `d6:lengthi1e4:pathl${"1:a".repeat(60_000)}ee`;
  const onePiece = `12:piece lengthi16384e6:pieces20:${"a".repeat(20)}`;
  await write("deep.torrent", `d4:infod5:filesl${deepFile}e4:name1:a${onePiece}ee`);
  const notes = await seeder.offer(join(folder, "notes"), folder);
  // Waits for the error with the start's own id, as those of earlier attempts stay in the list.
  const errorOf = async (...args: Parameters<TorrentPage["startStream"]>) => {
    const start = page.startStream(...args);
    return (await page.next("TorrentErrorSignal", ({ id }) => id === start)).message;
  };
  expect(await errorOf(notes.path)).toContain("no streamable files");
  expect(await errorOf(join(folder, "damaged.torrent"))).toBe("The torrent file is damaged.");
  expect(await errorOf(fileAddress(join(folder, "damaged.torrent")))).toBe("The torrent file is damaged.");
  expect(await errorOf("file:///elsewhere/a.torrent")).toBe("outside");
  expect(await errorOf(join(folder, "deep.torrent"))).toBe("The torrent is damaged.");
  expect(await errorOf("magnet:?dn=nothing")).toBe("This magnet link names no torrent.");
  for (const newer of [join(folder, "newer.torrent"), `magnet:?xt=urn:btmh:1220${"a".repeat(64)}`]) {
    expect(await errorOf(newer)).toBe("Torrents of version 2 alone are not supported.");
  }
  expect(await errorOf(films.path, { cacheDir: "/elsewhere" })).toBe("outside");
  expect(await errorOf(films.path, { minFreeSpace: 2n ** 50n })).toContain("not enough space");
  await page.next("TorrentDownloadStatusSignal", ({ state }) => state === "cacheInsufficientSpace");
  const copied = { completeDownload: true, completeDir: join(folder, "full"), minFreeSpace: 2n ** 50n };
  expect(await errorOf(films.path, copied)).toContain("not enough space");
  // The last start failed, and its stop must be confirmed all the same.
  await page.stopStream();
  // The first stop comes while the link is still being looked up, the second when nothing runs any
  // more.
  page.startStream(`magnet:?xt=urn:btih:${"0".repeat(40)}`);
  await page.stopStream();
  await page.stopStream();
});

test("a playlist in the place of a film is none", async () => {
  const playlist = "#EXTM3U\n#EXT-X-TARGETDURATION:4\n#EXTINF:4,\nhttp://127.0.0.1:1/delete?all=1\n#EXT-X-ENDLIST\n";
  const manifest = '<?xml version="1.0"?><MPD type="static"><BaseURL>http://127.0.0.1:1/</BaseURL></MPD>';
  await write("lists/a.mp4", playlist);
  await write("lists/b.mkv", manifest);
  // The blanks push the playlist's first line beyond 64 KiB, so looking at the beginning of the
  // file alone wouldn't find it.
  await write("lists/c.m3u8", " ".repeat(70_000) + playlist);
  const lists = await seeder.offer(join(folder, "lists"), folder);
  for (const fileIndex of [0, 1, 2]) {
    const start = page.startStream(lists.path, { fileIndex });
    const { message } = await page.next("TorrentErrorSignal", ({ id }) => id === start);
    expect(message).toBe("The torrent has no streamable files.");
    await page.stopStream();
  }
});

test("a switch of engines waits for its buffer", async () => {
  const prepare = async (bufferBytes: bigint) => {
    const request = {
      sessionId: 900 + Number(bufferBytes),
      positionMs: 50n,
      durationMs: 100n,
      bufferBytes,
      timeoutMs: 9000n,
    };
    await torrents.handlers.PrepareTorrentEngineSwitchSignal(request, page.client.connection);
    return request.sessionId;
  };
  // Nothing is streaming yet and the buffer asked for is 0, so an error has to come.
  const refused = await prepare(0n);
  await page.next("TorrentErrorSignal", ({ id }) => id === refused);
  await page.stream(films.path, { initialBuffer: 1n });
  const prepared = await prepare(1000n);
  await page.next(
    "TorrentStatusSignal",
    ({ sessionId, state }) => sessionId === prepared && state === "engineSwitchReady",
  );
});

test.each<[string, () => unknown]>([
  ["page", () => page.client.leave()],
  ["player", () => page.stopStream()],
])("a stream that somebody else reads outlives its %s, until that one has done", async (_, leave) => {
  const url = await page.stream(films.path);
  const letGo = torrents.hold(url);
  await leave();
  // The old page may have left, so a new one asks from here on. Its stop travels behind the news
  // of the leaving, and once it is confirmed the engine has had both.
  page = new TorrentPage(torrents, folder);
  await page.stopStream();
  await fetchRange(url, 8_000_000, 8_000_100);
  letGo();
  // Letting go only sends a message, so the address may still answer for a moment and is asked
  // repeatedly.
  await expect.poll(async () => (await fetch(url)).status).toBe(404);
});

test("a page hears when the engine dies, and what it left running ends with it", async () => {
  const id = page.startStream(`magnet:?xt=urn:btih:${"0".repeat(40)}`);
  await page.next("TorrentStatusSignal", ({ state }) => state === "resolvingMetadata");
  process.kill(torrents.pid!, "SIGKILL");
  // The page asked for nothing else, so the first error must bear the id of the stream that was
  // running.
  expect((await page.next("TorrentErrorSignal")).id).toBe(id);

  const url = await page.stream(films.path);
  // Nobody holds this stream, so it has to end with its page. The confirmed stop below shows that
  // the engine has heard of the leaving before the address is tried.
  page.client.leave();
  page = new TorrentPage(torrents, folder);
  await page.stopStream();
  expect((await fetch(url)).status).toBe(404);
});
