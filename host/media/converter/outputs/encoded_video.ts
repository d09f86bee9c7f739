import { availableParallelism } from "node:os";
import { FilterAPI } from "node-av/api";
import {
  AV_CODEC_FLAG_GLOBAL_HEADER,
  AV_PICTURE_TYPE_I,
  AV_PICTURE_TYPE_NONE,
  AV_PIX_FMT_YUV420P,
  FF_ENCODER_LIBX264,
} from "node-av/constants";
import {
  avGetCodecName,
  Codec,
  CodecContext,
  CodecParameters,
  Dictionary,
  FFmpegError,
  Frame,
  Packet,
  Rational,
  type Stream,
} from "node-av/lib";
import { frameRateOf, hdrOf } from "../describe_tracks.ts";
import type { MediaInput } from "../media_input.ts";
import { openDecoder } from "./coding.ts";
import { withUnitLengths } from "./nal_units.ts";
import { type CutterOptions, SegmentCutter, segmentAt } from "./segment_cutter.ts";
import type { TrackOutput } from "./track_output.ts";

const MAX_WIDTH = 1920;
const MAX_HEIGHT = 1080;
const MAY_BE_INTERLACED = /^(mpeg1video|mpeg2video|vc1|dvvideo|h264)$/;

/** The size a picture is brought to: its own, or what fits into Full HD. Even numbers, as the encoder needs them. */
function encodedSize(stream: Stream): { width: number; height: number } {
  const { width, height } = stream.codecpar;
  const scale = Math.min(1, MAX_WIDTH / width, MAX_HEIGHT / height);
  const even = (length: number) => Math.max(2, Math.round((length * scale) / 2) * 2);
  return { width: even(width), height: even(height) };
}

export async function videoEncoderParameters(stream: Stream, timescale: number): Promise<CodecParameters> {
  using encoder = await openEncoder(stream, timescale);
  const parameters = new CodecParameters();
  parameters.alloc();
  FFmpegError.throwIfError(parameters.fromContext(encoder), "video parameters");
  return parameters;
}

async function openEncoder(stream: Stream, timescale: number): Promise<CodecContext> {
  const codec = Codec.findEncoderByName(FF_ENCODER_LIBX264);
  const encoder = new CodecContext();
  encoder.allocContext3(codec);
  const { width, height } = encodedSize(stream);
  encoder.width = width;
  encoder.height = height;
  encoder.pixelFormat = AV_PIX_FMT_YUV420P;
  encoder.timeBase = new Rational(1, timescale);
  encoder.sampleAspectRatio = stream.codecpar.sampleAspectRatio;
  if (frameRateOf(stream) > 0) encoder.framerate = stream.avgFrameRate;
  encoder.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER);
  const options = Dictionary.fromObject({
    preset: "superfast",
    crf: 21,
    maxrate: "16M",
    bufsize: "16M",
    // Key frames stand where segments begin, and nowhere else
    g: 100_000,
    sc_threshold: 0,
    bf: 0,
    "forced-idr": 1,
    "rc-lookahead": 0,
    // Each thread holds a frame back
    threads: Math.min(6, availableParallelism()),
  });
  FFmpegError.throwIfError(await encoder.open2(codec, options), "video encoder");
  return encoder;
}

function filtersFor(stream: Stream, timescale: number): string {
  const { width, height } = encodedSize(stream);
  const filters: string[] = [];
  if (MAY_BE_INTERLACED.test(avGetCodecName(stream.codecpar.codecId) ?? ""))
    filters.push("bwdif=mode=send_frame:deint=interlaced");
  if (width !== stream.codecpar.width || height !== stream.codecpar.height) {
    filters.push(`scale=${width}:${height}:flags=bilinear`);
  }
  if (hdrOf(stream) !== null) filters.push("tonemapx=tonemap=bt2390:t=bt709:m=bt709:p=bt709:r=tv:format=yuv420p");
  // Some filters count time in units of their own
  filters.push("format=yuv420p", `settb=1/${timescale}`);
  return filters.join(",");
}

/** Brings pictures that the player can't decode into a form that every browser plays. */
export class EncodedVideo implements TrackOutput {
  readonly #input: MediaInput;
  readonly #stream: Stream;
  readonly #cutting: CutterOptions;
  readonly #cutter: SegmentCutter;
  readonly #startMs: number;
  readonly #decoder: CodecContext;
  readonly #encoder: CodecContext;
  readonly #filter: FilterAPI;
  /** Packets since the last key frame, as long as the first picture that is wanted lies ahead. */
  #before: Packet[] | null = [];
  #lastSegment = -1;

  private constructor(
    input: MediaInput,
    stream: Stream,
    cutting: CutterOptions,
    decoder: CodecContext,
    encoder: CodecContext,
  ) {
    this.#input = input;
    this.#stream = stream;
    this.#cutting = cutting;
    this.#cutter = new SegmentCutter(cutting);
    this.#startMs = cutting.boundariesMs[cutting.firstSegment]! - cutting.toleranceMs;
    this.#decoder = decoder;
    this.#encoder = encoder;
    this.#filter = FilterAPI.create(filtersFor(stream, cutting.timescale));
  }

  static async create(input: MediaInput, stream: Stream, cutting: CutterOptions): Promise<EncodedVideo> {
    const decoder = await openDecoder(stream);
    return new EncodedVideo(input, stream, cutting, decoder, await openEncoder(stream, cutting.timescale));
  }

  get next(): number {
    return this.#cutter.next;
  }

  async push(packet: Packet): Promise<void> {
    if (this.#before !== null) {
      const timeMs = this.#input.timeOf(packet.pts, this.#stream) ?? this.#input.timeOf(packet.dts, this.#stream) ?? 0;
      if (packet.isKeyframe && timeMs <= this.#cutting.boundariesMs[this.#cutting.firstSegment]!) this.#dropBefore();
      const copy = packet.clone();
      if (copy !== null) this.#before.push(copy);
      if (timeMs < this.#startMs) return;
      const waiting = this.#before;
      this.#before = null;
      // Pictures that no other one needs, and nobody wants to see
      this.#decoder.setOption("skip_frame", "noref");
      for (using each of waiting) {
        const eachMs = this.#input.timeOf(each.pts, this.#stream) ?? Number.POSITIVE_INFINITY;
        if (eachMs >= this.#startMs) this.#decoder.setOption("skip_frame", "default");
        await this.#decode(each);
      }
      return;
    }
    await this.#decode(packet);
  }

  passed(): void {}

  async finish(): Promise<void> {
    for (using each of this.#before ?? []) await this.#decode(each);
    this.#before = null;
    await this.#decode(null);
    await this.#filter.process(null);
    await this.#takeFiltered();
    await this.#encode(null);
    this.#cutter.finish();
  }

  close(): void {
    this.#dropBefore();
    this.#filter.close();
    this.#decoder.freeContext();
    this.#encoder.freeContext();
  }

  #dropBefore(): void {
    for (const packet of this.#before ?? []) packet.free();
    if (this.#before !== null) this.#before = [];
  }

  async #decode(packet: Packet | null): Promise<void> {
    // A damaged packet costs its own pictures, not the film
    await this.#decoder.sendPacket(packet);
    using frame = new Frame();
    frame.alloc();
    while ((await this.#decoder.receiveFrame(frame)) >= 0) {
      const timeMs = this.#input.timeOf(frame.bestEffortTimestamp, this.#stream);
      if (timeMs === null || timeMs < this.#startMs) continue;
      frame.pts = BigInt(Math.round((timeMs * this.#cutting.timescale) / 1000));
      frame.timeBase = new Rational(1, this.#cutting.timescale);
      await this.#filter.process(frame);
      await this.#takeFiltered();
    }
  }

  async #takeFiltered(): Promise<void> {
    for (let frame = await this.#filter.receive(); frame instanceof Frame; frame = await this.#filter.receive()) {
      using picture = frame;
      await this.#encode(picture);
    }
  }

  async #encode(frame: Frame | null): Promise<void> {
    const { boundariesMs, timescale, toleranceMs } = this.#cutting;
    if (frame !== null) {
      const segment = segmentAt(boundariesMs, (Number(frame.pts) * 1000) / timescale + toleranceMs);
      frame.pictType = segment > this.#lastSegment ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
      this.#lastSegment = Math.max(segment, this.#lastSegment);
    }
    FFmpegError.throwIfError(await this.#encoder.sendFrame(frame), "video encoder");
    using packet = new Packet();
    packet.alloc();
    while ((await this.#encoder.receivePacket(packet)) >= 0) {
      this.#cutter.add({
        time: Number(packet.pts),
        duration: Number(packet.duration),
        key: packet.isKeyframe,
        data: withUnitLengths(packet.data!),
      });
      packet.unref();
    }
  }
}
