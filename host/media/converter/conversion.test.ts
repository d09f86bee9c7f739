/*
 * Checks that a conversion which always counts as too slow lowers its picture work in mid-stream
 * and still delivers each frame once, at its right time. A short film is made and converted from
 * start to end, cut into separate MP4 files wherever a new header turns up, and decoded again to
 * compare sizes and times.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { frameTimes, pictureSize } from "../testing/decoded.ts";
import { framesASecond, makeTestMedia } from "../testing/test_media.ts";
import { Conversion } from "./conversion.ts";
import { MediaInput } from "./media_input.ts";
import { Pace } from "./pace.ts";
import { SubtitleReading } from "./subtitles/subtitle_reading.ts";

class TooSlow extends Pace {
  override get isTooSlow(): boolean {
    return true;
  }
}

test("a film that takes too long goes on with less work, without losing a picture", async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
  const path = join(folder, "film.mkv");
  const seconds = 3;
  await makeTestMedia({ path, seconds, size: "1280x720", video: { codec: "libx265" }, audio: [] });
  const input = await MediaInput.openFile(path);
  const address = { url: path, through: null };
  const conversion = new Conversion(address, input, new SubtitleReading(address, input, []), new TooSlow());

  const { stream, part } = await conversion.begin({
    ...{ fromMs: 0, audioIndex: 0 },
    treatments: { video: "encode", audio: [] },
  });
  // Each begins with a header of its own
  const films = [[part]];
  for (let next = await conversion.more(stream); next !== null; next = await conversion.more(stream)) {
    if (Buffer.from(next).includes("ftyp")) films.push([]);
    films.at(-1)!.push(next);
  }
  const files = films.map((parts) => Buffer.concat(parts));
  // Two steps down give three films: the first step keeps the picture size, the second lowers it.
  expect(await Promise.all(files.map(pictureSize))).toEqual(["1280x720", "1280x720", "854x480"]);
  const times = (await Promise.all(files.map((file) => frameTimes(file)))).flat();
  const expected = Array.from({ length: seconds * framesASecond }, (_, frame) => (frame * 1000) / framesASecond);
  // Times count from the first picture, so a fixed offset is allowed, but a frame lost or doubled
  // at a seam makes the lists differ.
  expect(times.map((time) => Math.round(time - times[0]!))).toEqual(expected);
  await input.close();
  await rm(folder, { recursive: true });
});
