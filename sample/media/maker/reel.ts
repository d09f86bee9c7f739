import type { CodecParameters } from "node-av";
import { packetOf } from "./container.ts";
import type { Pictures } from "./film.ts";
import { clockFilters, frameRate, type Size } from "./frame_look.ts";
import { reelFrames } from "./scene_reel.ts";
import { encodeFiltered, type VideoCodec } from "./video.ts";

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

/** Coded pictures that can be shown again and again. */
export type Reel = { parameters: CodecParameters; pictures: Buffer[] };

export async function collect(pictures: Pictures): Promise<Reel> {
  const reel: { parameters: CodecParameters | null; pictures: Buffer[] } = { parameters: null, pictures: [] };
  for await (const { packet, parameters } of pictures) {
    reel.parameters ??= parameters;
    reel.pictures.push(Buffer.from(packet.data ?? []));
  }
  if (!reel.parameters) throw new Error("a reel without pictures");
  return { parameters: reel.parameters, pictures: reel.pictures };
}

/** The top strip of each second. */
export async function clockStrips(size: Size, seconds: number, codec: VideoCodec): Promise<Buffer[]> {
  const filters = [`color=black:s=${size.width}x${size.height}:r=1:d=${seconds}`, ...clockFilters(size)];
  const { pictures } = await collect(encodeFiltered(codec, size, filters));
  return pictures.map((picture) => Buffer.from(unitsOf(picture).find(isKeyStrip[codec])!));
}

export type FilmPlan = {
  seconds: number;
  codec: VideoCodec;
  /** Shown before the scenes, in place of their first pictures. */
  opening: Reel | null;
  /** They share the film's time evenly. Each part is a whole number of ten seconds: the length of a reel. */
  scenes: Reel[];
  clock: Buffer[] | null;
};

export async function* filmOf({ seconds, codec, opening, scenes, clock }: FilmPlan): Pictures {
  const part = (seconds * frameRate) / scenes.length;
  if (part % reelFrames !== 0) throw new Error(`${seconds} s don't hold ${scenes.length} equal parts of whole reels`);
  for (let frame = 0; frame < seconds * frameRate; frame++) {
    const scene = scenes[Math.floor(frame / part)]!;
    const { parameters } = opening ?? scene;
    const picture = opening?.pictures[frame] ?? scene.pictures[frame % reelFrames]!;
    const isFirstOfSecond = frame % frameRate === 0;
    const strip = isFirstOfSecond && clock?.[frame / frameRate];
    const packet = packetOf(strip ? withTopStrip(picture, strip, isKeyStrip[codec]) : picture);
    packet.isKeyframe = isFirstOfSecond;
    yield { packet, parameters };
    packet.free();
  }
}

function withTopStrip(picture: Buffer, strip: Buffer, isStrip: (unit: Buffer) => boolean): Buffer {
  const units = unitsOf(picture);
  units[units.findIndex(isStrip)] = strip;
  return Buffer.concat(units.flatMap((unit) => [startCode, unit]));
}
