import {
  AV_CODEC_FLAG_GLOBAL_HEADER,
  AVERROR_EOF,
  type CodecContext,
  type CodecParameters,
  Encoder,
  FF_ENCODER_LIBX264,
  FF_ENCODER_LIBX265,
  FFmpegError,
  Frame,
} from "node-av";
import { parametersOf } from "./container.ts";
import type { Pictures } from "./film.ts";
import type { Size } from "./frame_look.ts";
import { openPictures } from "./made_pictures.ts";
import { frameRate } from "./scene_loop.ts";

const common = {
  maxBFrames: 0,
  configure: (context: CodecContext) => context.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER),
};

export type VideoCodec = "h264" | "hevc";

/**
 * Codes in strips as high as the bar, none of which needs another, with the same settings for every picture: so strips
 * of different films can be put together.
 */
export function createStripEncoder(codec: VideoCodec, { width, bar }: Size, keyEvery: number): Promise<Encoder> {
  const order = `scenecut=0:aq-mode=0:keyint=${keyEvery}:bframes=0:ref=1`;
  if (codec === "h264") {
    const blocks = Math.ceil(width / 16) * (bar / 16);
    const options = { preset: "veryfast", qp: 26, "x264-params": `${order}:slice-max-mbs=${blocks}:weightp=0` };
    return Encoder.create(FF_ENCODER_LIBX264, { ...common, gopSize: keyEvery, options });
  }
  // Its strips are a row of blocks high: the bar of 1080 lines is just that.
  const strips = "slices=15:ctu=64:sao=0:cutree=0:weightp=0:open-gop=0:log-level=error";
  const options = { preset: "ultrafast", qp: 28, "x265-params": `${order}:${strips}` };
  return Encoder.create(FF_ENCODER_LIBX265, { ...common, gopSize: keyEvery, options });
}

/** Encodes what a chain of filters makes, one packet a picture. */
export async function* encodePictures(encoder: Encoder, filters: string[]): Pictures {
  const { graph, sink } = openPictures(filters);
  const frame = new Frame();
  frame.alloc();
  let parameters: CodecParameters | null = null;
  const encoded = async function* (next: Frame | null) {
    for (const packet of await encoder.encodeAll(next)) {
      parameters ??= parametersOf(encoder);
      yield { packet, parameters };
      packet.free();
    }
  };
  try {
    for (let count = 0; ; count++) {
      const state = sink.buffersinkGetFrameSync(frame);
      if (state === AVERROR_EOF) break;
      FFmpegError.throwIfError(state, "make picture");
      frame.timeBase = { num: 1, den: frameRate } as Frame["timeBase"];
      frame.pts = BigInt(count);
      yield* encoded(frame);
      frame.unref();
    }
    yield* encoded(null);
  } finally {
    frame.free();
    graph.free();
    encoder.close();
  }
}
