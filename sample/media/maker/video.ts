import {
  AV_CODEC_FLAG_GLOBAL_HEADER,
  AV_PIX_FMT_YUV420P,
  AVERROR_EOF,
  type CodecParameters,
  Encoder,
  FF_ENCODER_LIBX264,
  FF_ENCODER_LIBX265,
  FFmpegError,
  Frame,
} from "node-av";
import { parametersOf } from "./container.ts";
import { setOptions } from "./encoder_options.ts";
import type { Pictures } from "./film.ts";
import { frameRate, type Size } from "./frame_look.ts";
import { openPictures } from "./made_pictures.ts";

const timeBase = { num: 1, den: frameRate };

export type VideoCodec = "h264" | "hevc";

/**
 * Codes in strips as high as the bar, none of which needs another, with the same settings for every picture: so strips
 * of different films can be put together.
 */
function createStripEncoder(codec: VideoCodec, { width, bar }: Size, keyEvery: number): Promise<Encoder> {
  const order = `scenecut=0:aq-mode=0:keyint=${keyEvery}:bframes=0:ref=1`;
  const blocks = Math.ceil(width / 16) * (bar / 16);
  // The strips of HEVC are a row of blocks high: the bar of 1080 lines is just that.
  const strips = "slices=15:ctu=64:sao=0:cutree=0:weightp=0:open-gop=0:log-level=error";
  const options: Record<string, string | number> =
    codec === "h264"
      ? { preset: "veryfast", qp: 26, "x264-params": `${order}:slice-max-mbs=${blocks}:weightp=0` }
      : { preset: "ultrafast", qp: 28, "x265-params": `${order}:${strips}` };
  return Encoder.create(codec === "h264" ? FF_ENCODER_LIBX264 : FF_ENCODER_LIBX265, {
    gopSize: keyEvery,
    maxBFrames: 0,
    configure(context) {
      context.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER);
      setOptions(context, options);
    },
  });
}

/** One packet a picture. Frames stay their maker's. */
async function* encode(encoder: Encoder, frames: AsyncIterable<Frame> | Iterable<Frame>): Pictures {
  let parameters: CodecParameters | null = null;
  // Without a trip to another thread for every picture, which takes longer than coding it.
  const encoded = function* (next: Frame | null) {
    for (const packet of encoder.encodeAllSync(next)) {
      parameters ??= parametersOf(encoder);
      yield { packet, parameters };
      packet.free();
    }
  };
  try {
    for await (const frame of frames) yield* encoded(frame);
    yield* encoded(null);
  } finally {
    encoder.close();
  }
}

function* filteredFrames(filters: string[]): Generator<Frame> {
  const { graph, sink } = openPictures([...filters, "format=yuv420p"]);
  const frame = new Frame();
  frame.alloc();
  try {
    for (let count = 0; ; count++) {
      const state = sink.buffersinkGetFrameSync(frame);
      if (state === AVERROR_EOF) break;
      FFmpegError.throwIfError(state, "make picture");
      frame.timeBase = timeBase as Frame["timeBase"];
      frame.pts = BigInt(count);
      yield frame;
      frame.unref();
    }
  } finally {
    frame.free();
    graph.free();
  }
}

async function* planarFrames(pictures: AsyncIterable<Buffer>, { width, height }: Size): AsyncGenerator<Frame> {
  let count = 0n;
  for await (const picture of pictures) {
    const frame = Frame.fromVideoBuffer(picture, { width, height, format: AV_PIX_FMT_YUV420P, timeBase, pts: count++ });
    yield frame;
    frame.free();
  }
}

/** Pictures that a chain of filters makes, each of them a key picture. */
export async function* encodeFiltered(codec: VideoCodec, size: Size, filters: string[]): Pictures {
  yield* encode(await createStripEncoder(codec, size, 1), filteredFrames(filters));
}

/** Pictures given as `Planes`, with a key picture each second. */
export async function* encodePlanes(codec: VideoCodec, size: Size, pictures: AsyncIterable<Buffer>): Pictures {
  yield* encode(await createStripEncoder(codec, size, frameRate), planarFrames(pictures, size));
}
