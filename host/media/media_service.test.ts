import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { frameTimes } from "./testing/decoded.ts";
import { listen, send, serveMedia } from "./testing/served_media.ts";
import { FRAMES_A_SECOND, makeTestMedia } from "./testing/test_media.ts";

const CHROMIUM = ["avc1.640028", "vp09.00.10.08", "av01.0.04M.08", "mp4a.40.2", "opus", "flac"];
const SECONDS = 9;

let folder = "";
let mkv = "";
let hevc = "";
let mp4 = "";

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-media-"));
  const english = { codec: "aac", language: "eng" } as const;
  const spanish = { codec: "ac3", language: "spa" } as const;
  const seconds = SECONDS;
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
}, 120_000);

afterAll(() => rm(folder, { recursive: true }));

type Host = Awaited<ReturnType<typeof serveMedia>>;

async function prepared(host: Host, url: string, kind: "file" | "network" = "file") {
  const { token } = host.media.registerFor("playback", { kind, url });
  const result = await host.media.prepare(token, { canPlay: CHROMIUM });
  const file = async (name: string) => {
    const answer = await host.get(result.path.replace("main.m3u8", name));
    expect([name, answer.status]).toEqual([name, 200]);
    return Buffer.from(await answer.arrayBuffer());
  };
  /** Header and segments as the playlist names them, from the given one on. */
  const track = async (name: string, first = 0) => {
    const playlist = (await file(`${name}.m3u8`)).toString();
    const segments = playlist.split("\n").filter((line) => line.endsWith(".m4s"));
    const parts = [await file(`${name}/header.mp4`)];
    for (const segment of segments.slice(first)) parts.push(await file(segment));
    return { file: Buffer.concat(parts), count: segments.length };
  };
  return { token, ...result, track };
}

/** Where the frames don't follow each other evenly. */
function unevenSteps(times: number[], stepMs: number): number[] {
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
  expect(film.media).toEqual({
    ...probed,
    video: [{ ...probed.video[0], bitrate: 0, frameRate: expect.closeTo(FRAMES_A_SECOND, 1) }],
    audio: [{ ...probed.audio[0], default: true }],
  });
});

test.each([
  { name: "remuxing", url: () => mkv, mode: "remux" },
  { name: "transcoding", url: () => hevc, mode: "transcode" },
])(
  "$name keeps every frame in its place, also after a seek",
  async ({ url, mode }) => {
    await using host = await serveMedia();
    const film = await prepared(host, url());
    expect(film.mode).toBe(mode);
    const whole = await film.track("video");
    const times = await frameTimes(whole.file);
    expect(times.length).toBe(SECONDS * FRAMES_A_SECOND);
    expect(unevenSteps(times, 1000 / FRAMES_A_SECOND)).toEqual([]);

    const late = Math.floor(whole.count / 2);
    const rest = await frameTimes((await film.track("video", late)).file);
    expect(rest).toEqual(times.slice(-rest.length));
    expect(rest.length).toBeGreaterThan(times.length / 3);
  },
  60_000,
);

test.each([
  { name: "a seek asks the origin for the place itself", ranges: true },
  { name: "an origin without byte ranges can be sought in too", ranges: false },
])(
  "$name",
  async ({ ranges }) => {
    const content = await readFile(mkv);
    const asked: string[] = [];
    await using origin = await listen((request, response) => {
      asked.push(request.headers.range ?? "");
      if (ranges) send(content)(request, response);
      else response.writeHead(200, { "content-length": content.length }).end(content);
    });
    await using host = await serveMedia();
    const film = await prepared(host, `${origin.origin}/film.mkv`, "network");
    const late = await frameTimes((await film.track("video", 2)).file);
    asked.length = 0;
    const whole = await frameTimes((await film.track("video")).file);
    expect([whole.length, whole.slice(-late.length)]).toEqual([SECONDS * FRAMES_A_SECOND, late]);
    expect(asked.length).toBeGreaterThan(0);
    if (ranges) expect(asked).not.toContain("bytes=0-");
  },
  60_000,
);

test("every sound track is offered by its language and plays without gaps, whatever was read before", async () => {
  await using host = await serveMedia();
  const film = await prepared(host, mkv);
  expect(film.media.audio.map(({ codec, language }) => [codec, language])).toEqual([
    ["mp4a.40.2", "eng"],
    ["ac-3", "spa"],
  ]);
  await film.track("video");
  const second = await frameTimes((await film.track("audio1", 1)).file);
  const whole = await frameTimes((await film.track("audio1")).file);
  expect(whole.at(-1)! + 1024 / 48).toBeGreaterThan(SECONDS * 1000 - 50);
  expect(unevenSteps(whole, 1024 / 48)).toEqual([]);
  expect(second).toEqual(whole.slice(-second.length));
}, 60_000);

test("subtitles come around a place, as text and as pictures", async () => {
  await using host = await serveMedia();
  const { token } = host.media.registerFor("playback", { kind: "file", url: mkv });
  const { subtitles } = await host.media.probe(token);
  expect(subtitles.map(({ codec, language, bitmap }) => [codec, language, bitmap])).toEqual([
    ["subrip", "spa", false],
    ["hdmv_pgs_subtitle", "eng", true],
  ]);
  const texts = await host.media.cues(token, 0, 4000, 7000);
  expect(texts.cues).toEqual([
    { startMs: 4500, endMs: 5500, text: "<i>Line</i> 3", pictures: [] },
    { startMs: 6500, endMs: 7500, text: "<i>Line</i> 4", pictures: [] },
  ]);
  const { cues } = await host.media.cues(token, 1, 4000, 6000);
  const { png, ...place } = cues[0]!.pictures[0]!;
  expect([cues.length, cues[0]!.startMs, cues[0]!.endMs]).toEqual([1, 4500, 5500]);
  expect(place).toEqual({ left: 150, top: 100, width: 20, height: 4, canvasWidth: 320, canvasHeight: 180 });
  expect(await frameTimes(Buffer.from(png))).toHaveLength(1);
});

test("a converter that dies is replaced, and everything ends with its owner", async () => {
  await using host = await serveMedia();
  const film = await prepared(host, mkv);
  await film.track("video", 1);
  for (const pid of host.media.converterPids()) process.kill(pid, "SIGKILL");
  expect((await frameTimes((await film.track("video")).file)).length).toBe(SECONDS * FRAMES_A_SECOND);
  const pids = host.media.converterPids();
  expect(pids).toHaveLength(1);
  await host.media.releaseOwner("playback");
  expect(() => process.kill(pids[0]!, 0)).toThrow("ESRCH");
  expect((await host.get(film.path)).status).toBe(404);
  expect(await readdir(folder)).toHaveLength(3);
}, 60_000);
