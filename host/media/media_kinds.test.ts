/*
 * Converts films of many kinds and judges the results by their decoded frames. A film is written
 * by make into a folder that the tests share, so names must not clash; converted registers and
 * prepares it and gives a function that fetches it from any place on. Expected values follow from
 * the nine seconds of a film and its frame rate. Where an origin misbehaves, the test serves the
 * film itself and decides what each request gets.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { AV_DISPOSITION_COMMENT, AV_DISPOSITION_DEFAULT, AV_DISPOSITION_HEARING_IMPAIRED } from "node-av/constants";
import { afterAll, beforeAll, expect, test } from "vitest";
import { frameTimes, pictureSize } from "./testing/decoded.ts";
import { listen, serveMedia } from "./testing/served_media.ts";
import { framesASecond, makeTestMedia, type TestMedia } from "./testing/test_media.ts";

/**
 * H.264 and AAC alone, so films with HEVC or AC-3 can't be passed on as they are.
 */
const chromium = ["avc1.640028", "mp4a.40.2"];
const seconds = 9;
const frames = seconds * framesASecond;

let folder = "";

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-media-"));
});

afterAll(() => rm(folder, { recursive: true }));

/**
 * What a test gives comes last in the object and replaces the defaults, the path and length
 * included.
 */
function make(name: string, film: Partial<TestMedia> = {}): Promise<string> {
  const audio = [{ codec: "aac", language: "eng" }] as const;
  return makeTestMedia({
    path: join(folder, name),
    seconds,
    video: { codec: "libx264" },
    audio: [...audio],
    ...film,
  });
}

async function converted(host: Awaited<ReturnType<typeof serveMedia>>, url: string) {
  const kind = url.startsWith("http") ? "network" : "file";
  const { token } = host.media.registerFor("playback", { kind, url });
  // With convert the film is converted even where the browser could be left to play it; the stream
  // test below prepares one source both ways.
  const film = await host.media.prepare(token, { canPlay: chromium, convert: true });
  const stream = async (fromMs: number) => {
    const answer = await host.get(`${film.path}?from=${fromMs}&audio=0`);
    return { isSilent: answer.headers.has("x-silent"), file: Buffer.from(await answer.arrayBuffer()) };
  };
  return { ...film, token, stream };
}

test("a transport stream is copied, with its sound, and sought in exactly", async () => {
  await using host = await serveMedia();
  const film = await converted(host, await make("film.ts"));
  // Lengths are compared in tenths of a second: 9000 ms become 90, and a few ms either way don't
  // matter.
  expect([film.mode, Math.round(film.durationMs / 100)]).toEqual(["remux", seconds * 10]);
  const { file } = await film.stream(0);
  expect((await frameTimes(file)).length).toBe(frames);
  expect((await frameTimes(file, "audio")).at(-1)).toBeGreaterThan((seconds - 0.2) * 1000);
  const sought = await film.stream(5010);
  // A precision of -2 allows less than 50 ms of difference, so the sound may start between 4950
  // and 5050 ms.
  expect((await frameTimes(sought.file, "audio"))[0]).toBeCloseTo(5000, -2);
});

test("pictures that need some from before their key frame are encoded, from the wanted place on", async () => {
  await using host = await serveMedia();
  // In open groups, frames shown before a key frame may refer to the group before it, so a copy
  // that starts at the key frame couldn't show them.
  const options = { "x264-params": "open-gop=1:keyint=50:scenecut=0:bframes=3" };
  const film = await converted(host, await make("open.mkv", { video: { codec: "libx264", options } }));
  const times = await frameTimes((await film.stream(5000)).file);
  // From 5000 ms on, 4 of the 9 seconds are left, and the first frame is the wanted one itself.
  expect([times[0], times.length]).toEqual([5000, 4 * framesASecond]);
});

test("a film whose sound nobody can decode plays in silence and says so", async () => {
  const path = await make("silent.mkv", { audio: [{ codec: "ac3", language: "eng" }] });
  const content = await readFile(path);
  // The new name is as long as the old one, so nothing else in the file moves.
  content.write("A_XY3", content.indexOf("A_AC3"));
  await writeFile(path, content);
  await using host = await serveMedia();
  const { isSilent, file } = await (await converted(host, path)).stream(0);
  expect([isSilent, (await frameTimes(file)).length]).toEqual([true, frames]);
  // The silence is a sound track of its own and must last as long as the pictures, here beyond
  // 8800 ms.
  expect((await frameTimes(file, "audio")).at(-1)).toBeGreaterThan((seconds - 0.2) * 1000);
});

test("a film's marks tell whom each of its sounds is for", async () => {
  const marks = [AV_DISPOSITION_DEFAULT, AV_DISPOSITION_HEARING_IMPAIRED, AV_DISPOSITION_COMMENT];
  const path = await make("marks.mkv", { audio: marks.map((mark) => ({ codec: "aac", language: "eng", mark })) });
  await using host = await serveMedia();
  const { media } = await converted(host, path);
  expect(media.audio.map(({ audience }) => audience)).toEqual([null, "deaf", "commentary"]);
});

test("a film that began at a saved place goes back to its start", async () => {
  await using host = await serveMedia();
  const url = await make("back.mkv", { seconds: 3 * seconds });
  const { token } = host.media.registerFor("playback", { kind: "file", url });
  const { piece, startsMs } = await host.media.cut(token, { canPlay: chromium });
  // The later piece is asked for first, so that the second request has to go backwards.
  for (const at of [1, 0]) {
    const film = await piece(at);
    // A piece can't be decoded by itself; the header goes before it.
    const [firstMs] = await frameTimes(Buffer.concat([film.header, film.piece]));
    // The first frame comes one frame's length after the start that was told for the piece.
    expect(firstMs).toBe(startsMs[at]! + 1000 / framesASecond);
  }
});

test("the length of a recording that doesn't tell it is found out", async () => {
  await using host = await serveMedia();
  // Written as a live stream, the file has no length in its head.
  const film = await converted(host, await make("recording.mkv", { format: { live: 1 } }));
  expect(Math.round(film.durationMs / 100)).toBe(seconds * 10);
});

test("a broadcast that counts from 0 whenever it is opened goes on from any place", async () => {
  const first = await readFile(await make("first.ts"));
  const next = await readFile(await make("next.ts", { size: "160x90" }));
  let opened = 0;
  await using origin = await listen((_, response) => {
    response.writeHead(200);
    // The first request gets one film and the later ones another. Both count from 0, as a
    // broadcast does that starts anew for whoever opens it.
    response.write(opened++ === 0 ? first : next);
    response.end();
  });
  await using host = await serveMedia();
  const film = await converted(host, origin.origin);
  // Preparing must do with a single request.
  expect(opened).toBe(1);
  const times = await frameTimes((await film.stream(60_000)).file);
  // A length of 0 stands for a broadcast without an end. Its own times start at 0, yet the first
  // frame has to show at about 60 s, where the player asked, and no frame may be missing.
  expect([film.durationMs, Math.round(times[0]! / 1000), times.length]).toEqual([0, 60, frames]);
});

// The offset moves the times of the first film by 0 or 3600 seconds. The new count from 0 thus
// falls either among times already played or far before them.
test.each([
  ["soon after its beginning", 0],
  ["an hour after it", 3600],
])("a broadcast that counts from 0 again in mid-play breaks off, to be opened anew: %s", async (_, offset) => {
  const long = await readFile(await make("long.ts", { seconds: 3 * seconds, format: { output_ts_offset: offset } }));
  const again = await readFile(await make("again.ts"));
  const sent = Promise.withResolvers<ServerResponse>();
  await using origin = await listen(({ headers }, response) => {
    response.writeHead(200);
    // The request for everything from byte 0 gets the long film and stays open. Any other request,
    // such as one made after the break, gets the film that counts from 0 again.
    if (headers.range !== "bytes=0-") response.end(again);
    else response.write(long, () => sent.resolve(response));
  });
  await using host = await serveMedia();
  const film = await converted(host, origin.origin);
  const answer = await host.get(`${film.path}?from=0&audio=0`);
  // Reading starts before the connection is cut, so that the long film can flow while the test
  // waits for it to be sent.
  const stream = answer.arrayBuffer();
  // A broadcast that breaks off before it plays is not waited for
  (await sent.promise).destroy();
  await expect(stream).rejects.toThrow("terminated");
  expect(host.media.faultOf(film.token)?.code).toBe("unreachable");
});

test.each(["libx264", "libx265"] as const)("a picture that lies on its side is turned: %s", async (codec) => {
  await using host = await serveMedia();
  const film = await converted(host, await make(`${codec}.mp4`, { video: { codec }, turned: true }));
  const { file } = await film.stream(0);
  // What is copied keeps its word about the turn
  const isTold = file.includes(Buffer.from([0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0xff, 0xff, 0, 0]));
  // H.264 is copied: the pictures stay 320x180 and the file tells the player to turn them. HEVC is
  // encoded anew: the pictures themselves are turned to 180x320, and a mark left in the file would
  // turn them twice.
  expect([await pictureSize(file), isTold]).toEqual(codec === "libx264" ? ["320x180", true] : ["180x320", false]);
});

test("a stream with codecs that the browser lacks is read through the host and converted", async () => {
  await make("stream.m3u8", {
    video: { codec: "libx265" },
    audio: [{ codec: "ac3", language: "eng" }],
    format: { hls_time: 4, hls_playlist_type: "vod" },
  });
  await using origin = await listen(async (request, response) => {
    // Playlist and pieces alike are refused without the header, so the host has to send it with
    // every request.
    if (request.headers.referer !== "https://site.example/") return response.writeHead(403).end();
    response.end(await readFile(join(folder, request.url!)));
  });
  await using host = await serveMedia();
  const headers = { Referer: "https://site.example/" };
  const { token } = host.media.registerFor("playback", {
    kind: "network",
    url: `${origin.origin}/stream.m3u8`,
    headers,
  });
  const direct = await host.media.prepare(token, { canPlay: chromium });
  expect([direct.mode, direct.media.container]).toEqual(["direct", "hls"]);
  const film = await host.media.prepare(token, { canPlay: chromium, convert: true });
  const answer = await host.get(`${film.path}?from=5000&audio=0`);
  const times = await frameTimes(Buffer.from(await answer.arrayBuffer()));
  // Rounded, as the place needn't be met exactly: the first frame lies within about 50 ms of 5000,
  // and between 95 and 104 frames follow for the last four seconds.
  expect([film.mode, Math.round(times[0]! / 100), Math.round(times.length / 10)]).toEqual(["transcode", 50, 10]);
});
