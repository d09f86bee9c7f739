/*
 * Tests the media service from registering a source to the bytes a player gets. Three films are
 * made once: one to remux, one to transcode and one that plays as it is. With prepared a test
 * registers and prepares a film and fetches it from any place; most checks then compare the frame
 * times of a late part with the end of the whole. The tests share one folder, and the last one
 * counts its files, so whatever a test adds there it must remove.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { frameTimes } from "./testing/decoded.ts";
import { listen, send, serveMedia } from "./testing/served_media.ts";
import { framesASecond, makeTestMedia } from "./testing/test_media.ts";

/**
 * HEVC and AC-3 are missing, which is why hevc.mkv has to be transcoded and the Spanish sound
 * can't be copied.
 */
const chromium = ["avc1.640028", "vp09.00.10.08", "av01.0.04M.08", "mp4a.40.2", "opus", "flac"];
const seconds = 9;

let folder = "";
let mkv = "";
let hevc = "";
let mp4 = "";

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-media-"));
  const english = { codec: "aac", language: "eng" } as const;
  const spanish = { codec: "ac3", language: "spa" } as const;

  // The order of the sounds matters: 0 asks for the English one and 1 for the Spanish one.
  mkv = await makeTestMedia({
    path: join(folder, "film.mkv"),
    seconds,
    video: { codec: "libx264" },
    audio: [english, spanish],
    texts: true,
    pictures: true,
  });
  hevc = await makeTestMedia({
    path: join(folder, "hevc.mkv"),
    seconds,
    video: { codec: "libx265" },
    audio: [spanish],
  });
  mp4 = await makeTestMedia({ path: join(folder, "film.mp4"), seconds, video: { codec: "libx264" }, audio: [english] });
});

afterAll(() => rm(folder, { recursive: true }));

type Host = Awaited<ReturnType<typeof serveMedia>>;

async function prepared(host: Host, url: string, kind: "file" | "network" = "file") {
  const { token } = host.media.registerFor("playback", { kind, url });
  const result = await host.media.prepare(token, { canPlay: chromium });
  /** The film from a place on, as the player gets it. */
  const stream = async (fromMs = 0, audio = 0) => {
    const answer = await host.get(`${result.path}?from=${fromMs}&audio=${audio}`);
    expect(answer.status).toBe(200);
    return Buffer.from(await answer.arrayBuffer());
  };
  return { token, ...result, stream };
}

/** Where the frames don't follow each other evenly. */
function unevenSteps(times: number[], stepMs: number): number[] {
  // Gives the times that come too early or too late after the one before, with 2 ms allowed for
  // rounding. With steps of 40, the times 0, 40, 80, 160 give 160.
  return times.filter((time, index) => index > 0 && Math.abs(time - times[index - 1]! - stepMs) > 2);
}

test("an MP4 that the browser plays is left alone", async () => {
  await using host = await serveMedia();
  const film = await prepared(host, mp4);
  expect([film.mode, film.mimeType, film.path.endsWith("/source")]).toEqual(["direct", "video/mp4", true]);
  // Without a process that looks into it, and yet with the same answer
  expect(host.media.converterPids()).toEqual([]);
  const { token } = host.media.registerFor("playback", { kind: "file", url: mp4, contentHint: "unknown" });
  const probed = await host.media.probe(token);
  // The quick answer may differ from the probed one in three ways: it has no bit rate, its frame
  // rate is within 0.05 of the true one, and its sound is marked as the default.
  expect(film.media).toEqual({
    ...probed,
    video: [{ ...probed.video[0], bitrate: 0, frameRate: expect.closeTo(framesASecond, 1) }],
    audio: [{ ...probed.audio[0], default: true }],
  });
});

test.each([
  { name: "remuxing", url: () => mkv, mode: "remux" },
  { name: "transcoding", url: () => hevc, mode: "transcode" },
])("$name keeps every frame in its place, also after a seek", async ({ url, mode }) => {
  await using host = await serveMedia();
  const film = await prepared(host, url());
  expect(film.mode).toBe(mode);
  const times = await frameTimes(await film.stream());
  expect(times.length).toBe(seconds * framesASecond);
  expect(unevenSteps(times, 1000 / framesASecond)).toEqual([]);

  // Who reads them may count the times of both from another zero
  const beforeEnd = (all: number[]) => all.slice(-4 * framesASecond).map((time) => all.at(-1)! - time);
  // The last four of nine seconds begin at 5000 ms, so the part asked for from 5010 on must still
  // hold the frame that is showing then. A missing frame would make the lists differ in length.
  expect(beforeEnd(await frameTimes(await film.stream(5010)))).toEqual(beforeEnd(times));
});

test.each([
  { name: "a seek asks the origin for the place itself", ranges: true },
  { name: "an origin without byte ranges can be sought in too", ranges: false },
])("$name", async ({ ranges }) => {
  const content = await readFile(mkv);
  const asked: string[] = [];
  await using origin = await listen((request, response) => {
    asked.push(request.headers.range ?? "");
    if (ranges) send(content)(request, response);
    else response.writeHead(200, { "content-length": content.length }).end(content);
  });
  await using host = await serveMedia();
  const film = await prepared(host, `${origin.origin}/film.mkv`, "network");
  const whole = await frameTimes(await film.stream());
  // Forgets the requests made for the whole film, so that what is left belongs to the seek.
  asked.length = 0;
  const late = await frameTimes(await film.stream(6000));
  // The late part must have the same times as the end of the whole, not merely as many frames.
  expect([whole.length, whole.slice(-late.length)]).toEqual([seconds * framesASecond, late]);
  // What can't be asked for in pieces has been kept
  expect(asked.length > 0).toBe(ranges);
  // This range would mean that the seek read the film from its beginning again.
  expect(asked).not.toContain("bytes=0-");
});

// The first film has its index before the pictures, the second after them, and the third is made
// of fragments. For the first two the host is expected to find the full length and serve a range;
// for the third it answers with the whole.
test.each([
  { movflags: "+faststart", end: 20_000, status: 206 },
  { movflags: "write_colr", end: 20_000, status: 206 },
  { movflags: "frag_keyframe+empty_moov", end: Number.POSITIVE_INFINITY, status: 200 },
])(
  "an MP4 ($movflags) of an origin without ranges and lengths, broken off at $end",
  async ({ movflags, end, status }) => {
    const path = join(folder, "odd.mp4");
    await makeTestMedia({ path, seconds: 3, video: { codec: "libx264" }, audio: [], format: { movflags } });
    const content = await readFile(path);
    // The content stays in memory; the file would spoil the count in the last test.
    await rm(path);
    let asked = 0;
    await using origin = await listen((_, response) => {
      // Such an answer ends with its connection
      Object.assign(response, { useChunkedEncodingByDefault: false, shouldKeepAlive: false }).writeHead(200);
      // The first three answers stop at the given end and later ones are complete. An infinite end
      // is cut to the length of the film, so the third case is never broken off. As no length is
      // sent, a short answer looks like a finished one.
      response.write(content.subarray(0, ++asked < 4 ? end : content.length));
      response.end();
    });
    await using host = await serveMedia();
    const { token, path: address } = host.media.register({ kind: "network", url: `${origin.origin}/film.mp4` });
    expect((await host.media.probe(token)).durationMs).toBeGreaterThan(0);
    const place = status === 206 ? content.length - 5000 : 0;
    const part = await host.get(address, { range: `bytes=${place}-` });
    // The part after the slash is the full length, which the origin never told. An answer with
    // status 200 has no such header.
    expect([part.status, part.headers.get("content-range")?.split("/")[1]]).toEqual([
      status,
      status === 206 ? String(content.length) : undefined,
    ]);
    expect(Buffer.from(await part.arrayBuffer()).equals(content.subarray(place))).toBe(true);
  },
);

test.each([
  { name: "tells it when the film is asked for whole", tells: true },
  { name: "never tells it", tells: false },
])("an origin whose pieces don't tell the film's length, which $name", async ({ tells }) => {
  const files = { "/film.mkv": await readFile(mkv), "/film.mp4": await readFile(mp4) };
  await using origin = await listen((request, response) => {
    const content = files[request.url as keyof typeof files];
    const [, from, to] = /bytes=(\d+)-(\d*)/.exec(request.headers.range ?? "") ?? [];
    if (from === undefined)
      return response.writeHead(200, tells ? { "content-length": content.length } : {}).end(content);
    // The last byte of a range is included, hence the 1: "bytes=0-99" gives 100 bytes. An open
    // range reaches past the end and is cut there.
    const piece = content.subarray(Number(from), Number(to || content.length) + 1);
    // The asterisk leaves the full length unknown.
    const range = `bytes ${from}-${Number(from) + piece.length - 1}/*`;
    response.writeHead(206, { "content-length": piece.length, "content-range": range }).end(piece);
  });
  await using host = await serveMedia();
  const film = await prepared(host, `${origin.origin}/film.mkv`, "network");
  const whole = await frameTimes(await film.stream());
  const late = await frameTimes(await film.stream(6000));
  expect([whole.length, whole.slice(-late.length)]).toEqual([seconds * framesASecond, late]);

  const { token, path } = host.media.registerFor("playback", { kind: "network", url: `${origin.origin}/film.mp4` });
  expect((await host.media.prepare(token, { canPlay: chromium })).mode).toBe("direct");
  const end = await host.get(path, { range: "bytes=5000-" });
  const { length } = files["/film.mp4"];
  // The host has to name the length in both cases, even when the origin never does.
  expect(end.headers.get("content-range")).toBe(`bytes 5000-${length - 1}/${length}`);
});

test("every sound track is offered by its language and plays without gaps, from any place on", async () => {
  await using host = await serveMedia();
  const film = await prepared(host, mkv);
  expect(film.media.audio.map(({ codec, language }) => [codec, language])).toEqual([
    ["mp4a.40.2", "eng"],
    ["ac-3", "spa"],
  ]);
  const whole = await frameTimes(await film.stream(0, 1), "audio");
  // A packet of 1024 samples at 48 kHz lasts 21.3 ms. The last one, with its own length added, has
  // to reach to within 50 ms of the film's end.
  expect(whole.at(-1)! + 1024 / 48).toBeGreaterThan(seconds * 1000 - 50);
  expect(unevenSteps(whole, 1024 / 48)).toEqual([]);
  const second = await frameTimes(await film.stream(3000, 1), "audio");
  // The packets of a later start must fall on the same times as those of the whole, or the sound
  // would shift after a seek.
  expect(second).toEqual(whole.slice(-second.length));
  // Starting at or before the wanted place leaves no gap in front of it.
  expect(second[0]).toBeLessThanOrEqual(3000);
});

test("subtitles come around a place, as text and as pictures", async () => {
  await using host = await serveMedia();
  const { token } = host.media.registerFor("playback", { kind: "file", url: mkv });
  const { subtitles } = await host.media.probe(token);
  expect(subtitles.map(({ codec, language, bitmap }) => [codec, language, bitmap])).toEqual([
    ["subrip", "spa", false],
    ["hdmv_pgs_subtitle", "eng", true],
  ]);
  // Whatever overlaps the span is given, with its full times: the second text ends at 7500, after
  // the span does.
  const texts = await host.media.cues(token, 0, 4000, 7000);
  expect(texts.cues).toEqual([
    { startMs: 4500, endMs: 5500, text: "<i>Line</i> 3", pictures: [] },
    { startMs: 6500, endMs: 7500, text: "<i>Line</i> 4", pictures: [] },
  ]);
  const { cues } = await host.media.cues(token, 1, 4000, 6000);
  const { png, ...place } = cues[0]!.pictures[0]!;
  expect([cues.length, cues[0]!.startMs, cues[0]!.endMs]).toEqual([1, 4500, 5500]);
  expect(place).toEqual({ left: 150, top: 100, width: 20, height: 4, canvasWidth: 320, canvasHeight: 180 });
  // Decoding the PNG as a film of one frame shows that it is a whole picture.
  expect(await frameTimes(Buffer.from(png))).toHaveLength(1);
});

test("the subtitles to be drawn into a film are found wherever they lie", async () => {
  await using host = await serveMedia();
  const { token } = host.media.registerFor("cast", { kind: "file", url: mp4 });
  // On Windows every place has a colon and backslashes, and a name may have none
  const drive = process.platform === "win32" ? "" : "C:\\";
  // Quotes, commas, brackets, semicolons and equals signs have a meaning in FFmpeg's filter
  // descriptions, so a name that isn't escaped would fall apart there.
  const burntIn = join(folder, `${drive}o'k, [1];b=c%.vtt`);
  await writeFile(burntIn, "WEBVTT\n\n00:00.000 --> 00:09.000\nHola\n");
  const { piece } = await host.media.cut(token, { canPlay: chromium, burntIn });
  expect((await piece(0)).piece.length).toBeGreaterThan(0);
  // Without its subtitles the same piece must fail, which shows that the file is really read and
  // not passed over.
  await rm(burntIn);
  await expect(piece(0)).rejects.toThrow();
});

test("a converter that dies is replaced, and everything ends with its owner", async () => {
  await using host = await serveMedia();
  const film = await prepared(host, mkv);
  await film.stream(5000);
  // The film is not prepared again after this: the next request has to bring up a new process by
  // itself.
  for (const pid of host.media.converterPids()) process.kill(pid, "SIGKILL");
  expect((await frameTimes(await film.stream())).length).toBe(seconds * framesASecond);
  const pids = host.media.converterPids();
  expect(pids).toHaveLength(1);
  await host.media.releaseOwner("playback");
  // Signal 0 does nothing but ask whether the process exists, and ESRCH says that it is gone.
  expect(() => process.kill(pids[0]!, 0)).toThrow("ESRCH");
  expect((await host.get(film.path)).status).toBe(404);
  // The three films from the start, and nothing that the host or a test left behind.
  expect(await readdir(folder)).toHaveLength(3);
});
