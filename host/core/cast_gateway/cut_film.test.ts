/*
 * Encodes short films, exposes them, and puts the header and the pieces together as a receiver
 * would, to read the times of the frames from the result. One test lets the address of a film on
 * the web run out between two pieces. The last one needs no film: it hands made-up codecs to the
 * choice between serving a film as it is, cutting it and refusing it.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { MediaService } from "../../media/index.ts";
import { frameTimes } from "../../media/testing/decoded.ts";
import { listen, send } from "../../media/testing/served_media.ts";
import { framesASecond, makeTestMedia } from "../../media/testing/test_media.ts";
import type { GatewayFailure } from "./gateway_failure.ts";
import { piecesForGoogleCast } from "./google_cast_media.ts";
import { exposedAddress, exposedFile, startGateway } from "./testing/running_gateway.ts";

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-cut-"));
});
afterAll(() => rm(folder, { recursive: true }));

/**
 * Long enough that the film falls into more than one piece, which the first test checks.
 */
const seconds = 14;
const frames = seconds * framesASecond;

test.each([
  ["film.mkv", "libx264", "ac3"],
  ["film.ts", "libx264", "aac"],
  ["hevc.mkv", "libx265", "aac"],
] as const)("%s reaches receivers in pieces that begin with key frames", async (name, video, audio) => {
  const path = await makeTestMedia({
    path: join(folder, name),
    seconds,
    video: { codec: video },
    audio: [{ codec: audio, language: "spa" }],
  });
  await using gateway = startGateway(folder);
  const { url, gatewayMimeType } = await gateway.command("expose", exposedFile(path, { inspectHls: true }));
  expect(gatewayMimeType).toBe("application/vnd.apple.mpegurl");
  const playlist = await (await fetch(url)).text();
  const names = playlist.split("\n").filter((line) => line !== "" && !line.startsWith("#"));
  const get = async (part: string) => Buffer.from(await (await fetch(new URL(part, url))).arrayBuffer());
  const header = await get("header.mp4");
  // The pieces hold no description of their tracks, so the header has to come before them,
  // whichever pieces are read.
  const timesOf = async (parts: Buffer[], track?: "audio") => frameTimes(Buffer.concat([header, ...parts]), track);

  const pieces: Buffer[] = [];
  for (const part of names) pieces.push(await get(part));
  const times = await timesOf(pieces);
  // A frame lost or doubled where two pieces meet would change the count.
  expect([names.length > 1, times.length]).toEqual([true, frames]);
  // From the first frame to the last there is one step of 40 ms fewer than there are frames. The
  // -1 allows a difference of less than 5 ms.
  expect(times.at(-1)! - times[0]!).toBeCloseTo((frames - 1) * 40, -1);
  const sound = await timesOf(pieces, "audio");
  // The sound may end up to 200 ms early, as its frames don't line up with those of the picture.
  expect(sound.at(-1)! - sound[0]!).toBeGreaterThan(seconds * 1000 - 200);
  // A jump back, and on from there
  const again = [await get(names.at(-2)!), await get(names.at(-1)!)];
  // Asked for out of order, the piece may begin a little earlier than before, but at most 1 ms
  // later, or there would be a gap.
  expect((await timesOf(again))[0]).toBeLessThanOrEqual((await timesOf(pieces.slice(-2)))[0]! + 1);
  // The times go on from the start of the film and don't begin at zero again after the jump.
  expect((await timesOf(again)).at(-1)).toEqual(times.at(-1));
});

test("a film on the web that needs pieces goes on from another address", async () => {
  const path = await makeTestMedia({
    path: join(folder, "remote.mkv"),
    seconds,
    video: { codec: "libx264" },
    audio: [{ codec: "aac", language: "spa" }],
  });
  // The one path that the site serves; changing it makes the address that the gateway knows answer
  // 403.
  let good = "/1";
  const film = send(await readFile(path));
  await using origin = await listen((request, response) =>
    request.url === good ? film(request, response) : response.writeHead(403).end(),
  );
  await using gateway = startGateway(folder);
  const source = { ...exposedAddress(`${origin.origin}/1`), mimeType: "video/x-matroska", inspectHls: true };
  const { url, sessionId } = await gateway.command("expose", source);
  const piece = async (name: string) => (await (await fetch(new URL(name, url))).arrayBuffer()).byteLength;
  expect(await piece("s0.m4s")).toBeGreaterThan(1000);
  good = "/2";
  // Not awaited: the piece can't be finished before the renewal below, which is sent once the
  // gateway has reported the failure.
  const next = piece("s2.m4s");
  await expect.poll(() => gateway.page.answers.at(-1)?.message).toMatchObject({ requestId: 0n });
  expect(await gateway.command("renew", { sessionId, source: `${origin.origin}/2` })).toEqual({ status: "applied" });
  expect(await next).toBeGreaterThan(1000);
});

test.each<[string, string, string[], string[], string]>([
  ["what browsers play", "mp4", ["avc1.640028"], ["mp4a.40.2", "ac-3"], "as it is"],
  ["a container that receivers don't know", "matroska", ["hvc1.1.6.L93.90"], ["mp4a.40.2"], "in pieces"],
  ["sound that they don't know", "mp4", ["avc1.640028"], ["ac-3"], "in pieces"],
  ["sound alone", "asf", [], ["wmav2"], "in pieces"],
  ["old pictures", "avi", ["mpeg4"], ["mp3"], "localTranscodeRequired"],
  ["pictures of 10 bits", "matroska", ["avc1.6e0028"], ["mp4a.40.2"], "localTranscodeRequired"],
])("%s", async (_, container, video, audio, expected) => {
  const info = { container, video: video.map((codec) => ({ codec })), audio: audio.map((codec) => ({ codec })) };
  // Cutting returns a mere word, so that the outcome tells which way was taken.
  const media = { probe: async () => info, cut: async () => "in pieces" } as unknown as MediaService;
  // A refusal becomes its code, and no result at all means that the film needs no pieces.
  const outcome = await piecesForGoogleCast(media, "").catch((error: GatewayFailure) => error.code);
  expect(outcome ?? "as it is").toBe(expected);
});
