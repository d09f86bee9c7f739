import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { frameTimes } from "../../media/testing/decoded.ts";
import { FRAMES_A_SECOND, makeTestMedia } from "../../media/testing/test_media.ts";
import { exposedFile, startGateway } from "./testing/running_gateway.ts";

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-cut-"));
});
afterAll(() => rm(folder, { recursive: true }));

const seconds = 20;
const frames = seconds * FRAMES_A_SECOND;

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
  const timesOf = async (parts: Buffer[], track?: "audio") => frameTimes(Buffer.concat([header, ...parts]), track);

  const pieces: Buffer[] = [];
  for (const part of names) pieces.push(await get(part));
  const times = await timesOf(pieces);
  expect([names.length > 1, times.length]).toEqual([true, frames]);
  expect(times.at(-1)! - times[0]!).toBeCloseTo((frames - 1) * 40, -1);
  const sound = await timesOf(pieces, "audio");
  expect(sound.at(-1)! - sound[0]!).toBeGreaterThan(seconds * 1000 - 200);
  // A jump back, and on from there
  const again = [await get(names.at(-2)!), await get(names.at(-1)!)];
  expect((await timesOf(again))[0]).toBeLessThanOrEqual((await timesOf(pieces.slice(-2)))[0]! + 1);
  expect((await timesOf(again)).at(-1)).toEqual(times.at(-1));
});
