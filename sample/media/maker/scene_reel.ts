/*
 * Draws a scene's 240 pictures, blanks the bars at top and bottom, and streams them as converted
 * planes through the video encoder into a nut file. Drawing runs ahead of coding through a queue
 * of promises, which keeps the pictures in order.
 */
import sharp from "sharp";
import { writeFilm } from "./film.ts";
import { frameRate, type Size } from "./frame_look.ts";
import { Planes } from "./planes.ts";
import { drawScene, type SceneName } from "./scenes/index.ts";
import { encodePlanes, type VideoCodec } from "./video.ts";

export const reelFrames = 10 * frameRate;

/** Pictures that are drawn while earlier ones are coded. */
const drawnAhead = 16;

async function* draw(scene: SceneName, size: Size): AsyncGenerator<Buffer> {
  const planes = new Planes(size);
  // Four bytes a pixel, because `ensureAlpha` gives RGBA; a bar of 0 rows blanks nothing.
  const barBytes = size.bar * size.width * 4;
  const ahead: Promise<Buffer>[] = [];
  try {
    for (let frame = 0; frame < reelFrames + drawnAhead; frame++) {
      if (frame < reelFrames) {
        const markup = drawScene(scene, frame / reelFrames, size);
        ahead.push(sharp(Buffer.from(markup)).ensureAlpha().raw().toBuffer());
      }
      // The first 16 rounds only fill the queue. Round 16 yields picture 0 and round 255 picture
      // 239, so `shift` always finds one.
      if (frame < drawnAhead) continue;
      const pixels = await ahead.shift()!;
      yield planes.convert(pixels.fill(0, 0, barBytes).fill(0, pixels.length - barBytes));
    }
  } finally {
    // Also runs when the consumer stops early or a drawing fails.
    planes.free();
  }
}

/** A scene once round: every film is put together from such reels. */
export async function makeSceneReel(
  path: string,
  scene: SceneName,
  size: Size,
  codec: VideoCodec,
  pause: () => Promise<void>,
): Promise<void> {
  await writeFilm(path, "nut", { pictures: encodePlanes(codec, size, draw(scene, size)), sounds: [] }, pause);
}
