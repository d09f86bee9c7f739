import type { CodecParameters } from "node-av";
import { packetOf } from "./container.ts";
import type { Pictures } from "./film.ts";
import { clockFilters, type Size, sceneFilters } from "./frame_look.ts";
import { frameRate, loopFrames } from "./scene_loop.ts";
import type { SceneName } from "./scenes/index.ts";
import { createStripEncoder, encodePictures, type VideoCodec } from "./video.ts";

/*
 * Minutes of film without minutes of work: a scene is encoded once round, the running time once for each second, and a
 * film is put together from both. That works because every picture is coded in strips that don't need each other, and
 * because the top strip holds nothing but the running time: in the first picture of each second it is exchanged, and
 * the pictures after it leave it as it is.
 */

const startCode = Buffer.from([0, 0, 0, 1]);

/** The units of a coded picture, without their start codes. */
function unitsOf(picture: Buffer): Buffer[] {
  const units: Buffer[] = [];
  let begin = -1;
  for (let at = picture.indexOf("\0\0\u0001", 0, "latin1"); at >= 0; ) {
    if (begin >= 0) units.push(picture.subarray(begin, picture[at - 1] === 0 ? at - 1 : at));
    begin = at + 3;
    at = picture.indexOf("\0\0\u0001", begin, "latin1");
  }
  if (begin >= 0) units.push(picture.subarray(begin));
  return units;
}

/** Whether a unit is a strip of a picture that stands for itself. */
const isKeyStrip: Record<VideoCodec, (unit: Buffer) => boolean> = {
  h264: (unit) => (unit[0]! & 31) === 5,
  hevc: (unit) => [19, 20].includes((unit[0]! >> 1) & 63),
};

type Reel = { parameters: CodecParameters; pictures: Buffer[] };

async function collect(pictures: Pictures): Promise<Reel> {
  const reel: { parameters: CodecParameters | null; pictures: Buffer[] } = { parameters: null, pictures: [] };
  for await (const { packet, parameters } of pictures) {
    reel.parameters ??= parameters;
    reel.pictures.push(Buffer.from(packet.data ?? []));
  }
  if (!reel.parameters) throw new Error("a scene without pictures");
  return { parameters: reel.parameters, pictures: reel.pictures };
}

async function encodeScene(scene: SceneName, size: Size, codec: VideoCodec): Promise<Reel> {
  const filters = [...sceneFilters(scene, size), "format=yuv420p"];
  return collect(encodePictures(await createStripEncoder(codec, size, frameRate), filters));
}

/** The top strip of each second. */
async function encodeClock(size: Size, seconds: number, codec: VideoCodec): Promise<Buffer[]> {
  const filters = [
    `color=black:s=${size.width}x${size.height}:r=1:d=${seconds}`,
    ...clockFilters(size),
    "format=yuv420p",
  ];
  const { pictures } = await collect(encodePictures(await createStripEncoder(codec, size, 1), filters));
  return pictures.map((picture) => Buffer.from(unitsOf(picture).find(isKeyStrip[codec])!));
}

/** Encoded scenes and clocks, each made once for as long as the process lives. */
export class Reels {
  #scenes = new Map<string, Promise<Reel>>();
  #clocks = new Map<string, { seconds: number; strips: Promise<Buffer[]> }>();

  /** A film from scenes that share its time evenly. Each part is a whole number of ten seconds: the length of a loop. */
  async *film(scenes: SceneName[], seconds: number, size: Size, codec: VideoCodec = "h264"): Pictures {
    const clock = await this.#clock(size, seconds, codec);
    const part = (seconds * frameRate) / scenes.length;
    if (part % loopFrames !== 0) throw new Error(`${seconds} s don't hold ${scenes.length} equal parts of whole loops`);
    for (let frame = 0; frame < seconds * frameRate; frame++) {
      const reel = await this.#scene(scenes[Math.floor(frame / part)]!, size, codec);
      const picture = reel.pictures[frame % loopFrames]!;
      const isFirstOfSecond = frame % frameRate === 0;
      const packet = packetOf(
        isFirstOfSecond ? withTopStrip(picture, clock[frame / frameRate]!, isKeyStrip[codec]) : picture,
      );
      packet.isKeyframe = isFirstOfSecond;
      yield { packet, parameters: reel.parameters };
      packet.free();
    }
  }

  #scene(scene: SceneName, size: Size, codec: VideoCodec): Promise<Reel> {
    const key = `${scene} ${size.height} ${codec}`;
    const reel = this.#scenes.get(key) ?? encodeScene(scene, size, codec);
    this.#scenes.set(key, reel);
    return reel;
  }

  #clock(size: Size, seconds: number, codec: VideoCodec): Promise<Buffer[]> {
    const key = `${size.height} ${codec}`;
    const known = this.#clocks.get(key);
    if (known && known.seconds >= seconds) return known.strips;
    const strips = encodeClock(size, seconds, codec);
    this.#clocks.set(key, { seconds, strips });
    return strips;
  }
}

function withTopStrip(picture: Buffer, strip: Buffer, isStrip: (unit: Buffer) => boolean): Buffer {
  const units = unitsOf(picture);
  units[units.findIndex(isStrip)] = strip;
  return Buffer.concat(units.flatMap((unit) => [startCode, unit]));
}
