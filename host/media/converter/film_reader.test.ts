/*
 * Runs the film reader on real media and checks which packets come out. One test seeks three times
 * with the same reader and looks at the first packet after each seek; the other reads a made film
 * to its end. Each reader needs to() before next(), because to() chooses the streams.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { makeTestMedia } from "../testing/test_media.ts";
import { streamsOf } from "./describe_tracks.ts";
import { FilmReader } from "./film_reader.ts";
import { MediaInput } from "./media_input.ts";
import { SubtitleReading } from "./subtitles/subtitle_reading.ts";

test("reading begins at a key frame, not at the placeholder behind it that passes for one", async () => {
  const path = join(import.meta.dirname, "../testing/packed_frames.avi");
  const input = await MediaInput.openFile(path);
  const address = { url: path, through: null };
  const reader = new FilmReader(address, input, new SubtitleReading(address, input, []));
  const sizes: number[] = [];
  for (const placeMs of [2000, 4500, 5500]) {
    await reader.to(placeMs, (opened) => [streamsOf(opened).video[0]!]);
    sizes.push((await reader.next())!.size);
  }
  // The size tells which packet came first. An MPEG-4 placeholder has at most 8 bytes, so one of
  // those would show here at once.
  expect(sizes).toEqual([288, 351, 342]);
  await input.close();
});

test("pictures may end long before the sound: that is no film that breaks off", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
  const path = join(folder, "film.mkv");
  const audio = [{ codec: "aac", language: "spa" } as const];
  await makeTestMedia({ path, seconds: 2, soundSeconds: 15, video: { codec: "libx264" }, audio });
  const input = await MediaInput.openFile(path);
  const address = { url: path, through: null };
  const reader = new FilmReader(address, input, new SubtitleReading(address, input, []));
  await reader.to(0, (opened) => [streamsOf(opened).video[0]!, streamsOf(opened).audio[0]!]);
  let pictures = 0;
  for (let packet = await reader.next(); packet !== null; packet = await reader.next()) {
    if (packet.streamIndex === 0) pictures++;
  }
  // Two seconds at 25 pictures each. The loop can only end by null, since sound packets also count
  // towards the place reached and the film isn't taken for cut short.
  expect(pictures).toBe(50);
  await input.close();
  await rm(folder, { recursive: true });
});
