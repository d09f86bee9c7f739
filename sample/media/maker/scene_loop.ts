/*
 * Renders one scene as 240 pictures, codes them with x264 and writes the packets to an mp4
 * container. Up to six pictures are drawn at once, and a queue hands them to the encoder in frame
 * order. The container is opened at the first packet, and is finished only after the encoder has
 * been flushed.
 */
import { AV_PIX_FMT_RGB24, Encoder, FF_ENCODER_LIBX264, Frame } from "node-av";
import sharp from "sharp";
import { Container, parametersOf } from "./container.ts";
import { canvas } from "./scenes/drawing.ts";
import { drawScene, type SceneName } from "./scenes/index.ts";

export const frameRate = 24;
export const loopFrames = 10 * frameRate;
const timeBase = { num: 1, den: frameRate };

/** Draws a scene once round, nearly without loss: all films are put together from these loops. */
export async function makeSceneLoop(scene: SceneName, path: string, pause: () => Promise<void>): Promise<void> {
  const draw = (frame: number) =>
    sharp(Buffer.from(drawScene(scene, frame / loopFrames)))
      .removeAlpha()
      .raw()
      .toBuffer();
  const ahead: Promise<Buffer>[] = [];
  const encoder = await Encoder.create(FF_ENCODER_LIBX264, {
    gopSize: loopFrames,
    autoFormat: true,
    options: { preset: "ultrafast", crf: 12 },
  });
  let container: Container | null = null;
  let written = 0;
  for (let frame = 0; frame <= loopFrames; frame++) {
    // The queue starts at picture `frame`, so the next to draw is `frame + ahead.length`: at frame
    // 1, with 1 to 5 waiting, that is 6.
    for (let next = frame + ahead.length; ahead.length < 6 && next < loopFrames; next++) ahead.push(draw(next));
    // The extra round at frame 240 finds the queue empty, so `picture` becomes null and the
    // encoder gives out the packets it still holds.
    const pixels = await ahead.shift();
    const picture = pixels
      ? Frame.fromVideoBuffer(pixels, { ...canvas, format: AV_PIX_FMT_RGB24, timeBase, pts: BigInt(frame) })
      : null;
    for (const packet of await encoder.encodeAll(picture)) {
      container ??= new Container("mp4", path, [{ parameters: parametersOf(encoder), timeBase }]);
      container.write(0, packet, written++, 1);
      packet.free();
    }
    picture?.free();
    await pause();
  }
  container?.finish();
  encoder.close();
}
