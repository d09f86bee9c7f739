import { availableParallelism } from "node:os";
import { FilterAPI } from "node-av/api";
import {
  AV_CODEC_FLAG_GLOBAL_HEADER,
  AV_PICTURE_TYPE_I,
  AV_PICTURE_TYPE_NONE,
  AV_PIX_FMT_YUV420P,
  AV_PKT_DATA_DISPLAYMATRIX,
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
import { openDecoder } from "./coding.ts";
import { withUnitLengths } from "./nal_units.ts";
import type { OutputOptions, TrackOutput } from "./track_output.ts";

const maxWidth = 1920;
const maxHeight = 1080;
const mayBeInterlaced = /^(mpeg1video|mpeg2video|vc1|dvvideo|h264)$/;

/** A player may begin at any of these. */
const keyFrameEveryMs = 2000;
/** The picture that shows at a place has come by then. */
const nearMs = 100;

/** How far the picture has to be turned clockwise to stand upright. */
function turnOf(stream: Stream): 0 | 90 | 180 | 270 {
  const matrix = stream.codecpar.getCodedSideData(AV_PKT_DATA_DISPLAYMATRIX);
  if (matrix === null || matrix.length < 8) return 0;
  const [across, down] = [matrix.readInt32LE(0), matrix.readInt32LE(4)];
  if (Math.abs(across) >= Math.abs(down)) return across < 0 ? 180 : 0;
  return down > 0 ? 90 : 270;
}

const turns = { 0: [], 90: ["transpose=clock"], 180: ["hflip", "vflip"], 270: ["transpose=cclock"] };

/** The size a picture is brought to before it is turned: its own, or what fits into Full HD. Even, as encoders need it. */
function encodedSize(stream: Stream): { width: number; height: number } {
  const { width, height } = stream.codecpar;
  const scale = Math.min(1, maxWidth / width, maxHeight / height);
  const even = (length: number) => Math.max(2, Math.round((length * scale) / 2) * 2);
  return { width: even(width), height: even(height) };
}

async function openEncoder(stream: Stream, timescale: number): Promise<CodecContext> {
  const codec = Codec.findEncoderByName(FF_ENCODER_LIBX264);
  const encoder = new CodecContext();
  encoder.allocContext3(codec);
  const { width, height } = encodedSize(stream);
  const { num, den } = stream.codecpar.sampleAspectRatio;
  const lies = turnOf(stream) % 180 !== 0;
  encoder.width = lies ? height : width;
  encoder.height = lies ? width : height;
  encoder.pixelFormat = AV_PIX_FMT_YUV420P;
  encoder.timeBase = new Rational(1, timescale);
  encoder.sampleAspectRatio = lies && num > 0 ? new Rational(den, num) : new Rational(num, den);
  if (frameRateOf(stream) > 0) encoder.framerate = stream.avgFrameRate;
  encoder.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER);
  const options = Dictionary.fromObject({
    preset: "superfast",
    crf: 21,
    maxrate: "16M",
    bufsize: "16M",
    // Key frames stand where they are asked for, and nowhere else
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

function filtersFor(stream: Stream, timescale: number, subtitles: string | undefined): string {
  const { width, height } = encodedSize(stream);
  const filters: string[] = [];
  if (mayBeInterlaced.test(avGetCodecName(stream.codecpar.codecId) ?? ""))
    filters.push("bwdif=mode=send_frame:deint=interlaced");
  if (width !== stream.codecpar.width || height !== stream.codecpar.height) {
    filters.push(`scale=${width}:${height}:flags=bilinear`);
  }
  if (hdrOf(stream) !== null) filters.push("tonemapx=tonemap=bt2390:t=bt709:m=bt709:p=bt709:r=tv:format=yuv420p");
  filters.push(...turns[turnOf(stream)]);
  if (subtitles) filters.push(`subtitles=filename=${subtitles}`);
  // Some filters count time in units of their own
  filters.push("format=yuv420p", `settb=1/${timescale}`);
  return filters.join(",");
}

/** Brings pictures that the player can't decode into a form that every browser plays. */
export class EncodedVideo implements TrackOutput {
  readonly #options: OutputOptions;
  readonly #decoder: CodecContext;
  readonly #encoder: CodecContext;
  readonly #filter: FilterAPI;
  readonly parameters: CodecParameters;
  /** The latest picture before the wanted place: it may still show there. */
  #before: Frame | null = null;
  #hasBegun = false;
  #isNear = false;
  #nextKeyMs = Number.NEGATIVE_INFINITY;

  private constructor(
    stream: Stream,
    options: OutputOptions,
    decoder: CodecContext,
    encoder: CodecContext,
    subtitles: string | undefined,
  ) {
    this.#options = options;
    this.#decoder = decoder;
    this.#encoder = encoder;
    this.#filter = FilterAPI.create(filtersFor(stream, options.timescale, subtitles));
    this.parameters = new CodecParameters();
    this.parameters.alloc();
    FFmpegError.throwIfError(this.parameters.fromContext(encoder), "video parameters");
    decoder.setOption("skip_frame", "noref");
  }

  /** `subtitles`: a file to be drawn into the pictures. */
  static async create(stream: Stream, options: OutputOptions, subtitles?: string): Promise<EncodedVideo> {
    const decoder = await openDecoder(stream);
    return new EncodedVideo(stream, options, decoder, await openEncoder(stream, options.timescale), subtitles);
  }

  async push(packet: Packet): Promise<void> {
    const { clock, fromMs } = this.#options;
    // On the way there the decoder may pass over what no other picture needs
    const isNear = (clock(packet.pts) ?? fromMs) > fromMs - nearMs;
    if (isNear && !this.#isNear) this.#decoder.setOption("skip_frame", "default");
    this.#isNear ||= isNear;
    await this.#decode(packet);
  }

  passed(): void {}

  async finish(): Promise<void> {
    await this.#decode(null);
    await this.#begin();
    await this.#filter.process(null);
    await this.#takeFiltered();
    await this.#encode(null);
  }

  close(): void {
    this.#before?.free();
    this.#filter.close();
    this.#decoder.freeContext();
    this.#encoder.freeContext();
    this.parameters.free();
  }

  async #decode(packet: Packet | null): Promise<void> {
    // A damaged packet costs its own pictures, not the film
    await this.#decoder.sendPacket(packet);
    using frame = new Frame();
    frame.alloc();
    while ((await this.#decoder.receiveFrame(frame)) >= 0) {
      const { clock, fromMs, timescale } = this.#options;
      const timeMs = clock(frame.bestEffortTimestamp);
      if (timeMs === null) continue;
      frame.pts = BigInt(Math.round((timeMs * timescale) / 1000));
      frame.timeBase = new Rational(1, timescale);
      if (timeMs <= fromMs && !this.#hasBegun) {
        this.#before?.free();
        this.#before = frame.clone();
        continue;
      }
      await this.#begin();
      await this.#filter.process(frame);
      await this.#takeFiltered();
    }
  }

  async #begin(): Promise<void> {
    if (this.#hasBegun) return;
    this.#hasBegun = true;
    using before = this.#before;
    this.#before = null;
    if (before === null) return;
    await this.#filter.process(before);
    await this.#takeFiltered();
  }

  async #takeFiltered(): Promise<void> {
    for (let frame = await this.#filter.receive(); frame instanceof Frame; frame = await this.#filter.receive()) {
      using picture = frame;
      await this.#encode(picture);
    }
  }

  async #encode(frame: Frame | null): Promise<void> {
    if (frame !== null) {
      const timeMs = (Number(frame.pts) * 1000) / this.#options.timescale;
      const isKey = timeMs >= this.#nextKeyMs;
      frame.pictType = isKey ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
      if (isKey) this.#nextKeyMs = timeMs + keyFrameEveryMs;
    }
    FFmpegError.throwIfError(await this.#encoder.sendFrame(frame), "video encoder");
    using packet = new Packet();
    packet.alloc();
    while ((await this.#encoder.receivePacket(packet)) >= 0) {
      this.#options.emit({
        time: Number(packet.pts),
        duration: Number(packet.duration),
        key: packet.isKeyframe,
        data: withUnitLengths(packet.data!),
      });
      packet.unref();
    }
  }
}
