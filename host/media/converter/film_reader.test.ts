import { join } from "node:path";
import { expect, test } from "vitest";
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
  expect(sizes).toEqual([288, 351, 342]);
  await input.close();
});
