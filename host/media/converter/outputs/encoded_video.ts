/*
 * Decodes a video track, passes its pictures through a chain of filters and encodes them as H.264,
 * emitting samples on the film's clock. Until the wanted place is passed, only the latest picture
 * is held; the first later one, or the end, releases it. Encoder and filter can be exchanged
 * midway for cheaper ones while the decoder goes on. The asynchronous steps share all of these, so
 * each call has to be awaited before the next.
 */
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
import { cheaperEffort, type Effort, encodedSize } from "./encoding_effort.ts";
import { withUnitLengths } from "./nal_units.ts";
import type { OutputOptions, TrackOutput } from "./track_output.ts";

const mayBeInterlaced = /^(mpeg1video|mpeg2video|vc1|dvvideo|h264)$/;

/** A player may begin at any of these. */
const keyFrameEveryMs = 2000;
/** The picture that shows at a place has come by then. */
const nearMs = 100;

/** How far the picture has to be turned clockwise to stand upright. */
function turnOf(stream: Stream): 0 | 90 | 180 | 270 {
  const matrix = stream.codecpar.getCodedSideData(AV_PKT_DATA_DISPLAYMATRIX);
  if (matrix === null || matrix.length < 8) return 0;
  // These two tell where the picture's rightward direction ends up on the screen. (0, 65536)
  // points down, a turn of 90; (-65536, 0) gives 180 and (0, -65536) gives 270. Only signs and
  // relative sizes count, so the fixed-point scale can stay.
  const [across, down] = [matrix.readInt32LE(0), matrix.readInt32LE(4)];
  if (Math.abs(across) >= Math.abs(down)) return across < 0 ? 180 : 0;
  return down > 0 ? 90 : 270;
}

const turns = { 0: [], 90: ["transpose=clock"], 180: ["hflip", "vflip"], 270: ["transpose=cclock"] };

async function openEncoder(stream: Stream, timescale: number, effort: Effort): Promise<CodecContext> {
  const codec = Codec.findEncoderByName(FF_ENCODER_LIBX264);
  const encoder = new CodecContext();
  encoder.allocContext3(codec);
  const { width, height } = encodedSize(stream, effort);
  const { num, den } = stream.codecpar.sampleAspectRatio;
  // The size is that before turning, while the encoder gets turned pictures: 1920x1080 becomes
  // 1080x1920, and a pixel shape of 4:3 becomes 3:4. An unknown shape has a numerator of 0 and
  // isn't turned over, since that would put the 0 below the line.
  const lies = turnOf(stream) % 180 !== 0;
  encoder.width = lies ? height : width;
  encoder.height = lies ? width : height;
  encoder.pixelFormat = AV_PIX_FMT_YUV420P;
  encoder.timeBase = new Rational(1, timescale);
  encoder.sampleAspectRatio = lies && num > 0 ? new Rational(den, num) : new Rational(num, den);
  if (frameRateOf(stream) > 0) encoder.framerate = stream.avgFrameRate;
  encoder.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER);
  const options = Dictionary.fromObject({
    preset: effort.preset,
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

/** Read twice: in the chain of filters, and then as an option of its own. */
function filterValue(value: string): string {
  // The option's escapes come first, so that the second pass protects their backslashes too: a
  // colon becomes `\:` and then `\\:`.
  return value.replace(/[\\':]/g, "\\$&").replace(/[\\'[\],;]/g, "\\$&");
}

function filtersFor(stream: Stream, timescale: number, effort: Effort, subtitles: string | undefined): string {
  const { width, height } = encodedSize(stream, effort);
  // The order matters: fields are joined before scaling would blend their lines, tone mapping then
  // has fewer pixels to work on, and subtitles are drawn after turning so that they stand upright.
  const filters: string[] = [];
  if (mayBeInterlaced.test(avGetCodecName(stream.codecpar.codecId) ?? ""))
    filters.push("bwdif=mode=send_frame:deint=interlaced");
  // Odd sizes are scaled too: a width of 853 becomes 854.
  if (width !== stream.codecpar.width || height !== stream.codecpar.height) {
    filters.push(`scale=${width}:${height}:flags=bilinear`);
  }
  if (hdrOf(stream) !== null) filters.push("tonemapx=tonemap=bt2390:t=bt709:m=bt709:p=bt709:r=tv:format=yuv420p");
  filters.push(...turns[turnOf(stream)]);
  if (subtitles) filters.push(`subtitles=filename=${filterValue(subtitles)}`);
  // Some filters count time in units of their own
  filters.push("format=yuv420p", `settb=1/${timescale}`);
  return filters.join(",");
}

export type VideoOptions = OutputOptions & {
  /** To begin with. */
  effort: Effort;
  /** A file to be drawn into the pictures. */
  subtitles: string | undefined;
};

/** Brings pictures that the player can't decode into a form that every browser plays. */
export class EncodedVideo implements TrackOutput {
  readonly #stream: Stream;
  readonly #options: VideoOptions;
  readonly #decoder: CodecContext;
  #encoder: CodecContext;
  #filter: FilterAPI;
  #effort: Effort;
  readonly parameters: CodecParameters;
  /** The latest picture before the wanted place: it may still show there. */
  #before: Frame | null = null;
  /**
   * Once true, no picture is held in `#before` any more.
   */
  #hasBegun = false;
  #isNear = false;
  /**
   * Lower than any time, so that the first picture becomes a key frame.
   */
  #nextKeyMs = Number.NEGATIVE_INFINITY;

  private constructor(stream: Stream, options: VideoOptions, decoder: CodecContext, encoder: CodecContext) {
    this.#stream = stream;
    this.#options = options;
    this.#effort = options.effort;
    this.#decoder = decoder;
    this.#encoder = encoder;
    this.#filter = this.#createFilter();
    this.parameters = new CodecParameters();
    this.parameters.alloc();
    FFmpegError.throwIfError(this.parameters.fromContext(encoder), "video parameters");
    decoder.setOption("skip_frame", "noref");
  }

  static async create(stream: Stream, options: VideoOptions): Promise<EncodedVideo> {
    const decoder = await openDecoder(stream);
    return new EncodedVideo(stream, options, decoder, await openEncoder(stream, options.timescale, options.effort));
  }

  get effort(): Effort {
    return this.#effort;
  }

  /**
   * Goes on with pictures that take less work, under other `parameters`; all before them have then been given. False when
   * that isn't possible.
   */
  async saveWork(): Promise<boolean> {
    const effort = cheaperEffort(this.#effort, this.#stream);
    // A 640x360 track can go from superfast to ultrafast once; after that smaller limits change
    // nothing, and this gives false.
    if (effort === null || !this.#hasBegun) return false;
    // What filter and encoder still hold has to come out before they are closed, and under the old
    // parameters.
    await this.#empty();
    this.#filter.close();
    this.#encoder.freeContext();
    this.#effort = effort;
    this.#encoder = await openEncoder(this.#stream, this.#options.timescale, effort);
    this.#filter = this.#createFilter();
    // A new encoder knows none of the earlier pictures, so its first has to be a key frame.
    this.#nextKeyMs = Number.NEGATIVE_INFINITY;
    FFmpegError.throwIfError(this.parameters.fromContext(this.#encoder), "video parameters");
    return true;
  }

  async push(packet: Packet): Promise<void> {
    const { clock, fromMs } = this.#options;
    // On the way there the decoder may pass over what no other picture needs
    const isNear = (clock(packet.pts) ?? fromMs) > fromMs - nearMs;
    // Wanted from 10,000 ms on, packets up to 9,900 are decoded with skipping, and the first later
    // one ends it for good. A packet without a time counts as near.
    if (isNear && !this.#isNear) this.#decoder.setOption("skip_frame", "default");
    this.#isNear ||= isNear;
    await this.#decode(packet);
  }

  passed(): void {}

  async finish(): Promise<void> {
    await this.#decode(null);
    // If no picture came after the wanted place, the held one is still waiting and would otherwise
    // be lost.
    await this.#begin();
    await this.#empty();
  }

  close(): void {
    this.#before?.free();
    this.#filter.close();
    this.#decoder.freeContext();
    this.#encoder.freeContext();
    this.parameters.free();
  }

  #createFilter(): FilterAPI {
    const { timescale, subtitles } = this.#options;
    return FilterAPI.create(filtersFor(this.#stream, timescale, this.#effort, subtitles));
  }

  async #empty(): Promise<void> {
    // Null ends the filter first, and its last pictures reach the encoder before that is ended
    // too. Neither takes more afterwards, so only the end or an exchange may follow.
    await this.#filter.process(null);
    await this.#takeFiltered();
    await this.#encode(null);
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
      // Encoder, key frame spacing and subtitles all go by this time. With a timescale of 90,000,
      // 1,500 ms becomes 135,000.
      frame.pts = BigInt(Math.round((timeMs * timescale) / 1000));
      frame.timeBase = new Rational(1, timescale);
      // Wanted from 10,000 ms on, with pictures at 9,960, 10,000 and 10,040, the second replaces
      // the first, and the third sends the second ahead of itself. The clone is needed because the
      // loop reuses `frame`.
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
    // `before` now frees the picture when this method ends; left in the field, `close` would free
    // it again.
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
      // NONE clears the type the picture had in its source, which the encoder would otherwise take
      // as a request.
      frame.pictType = isKey ? AV_PICTURE_TYPE_I : AV_PICTURE_TYPE_NONE;
      // Counted from the key frame itself: after one at 2,010 ms, the next is the first picture at
      // or after 4,010.
      if (isKey) this.#nextKeyMs = timeMs + keyFrameEveryMs;
    }
    FFmpegError.throwIfError(await this.#encoder.sendFrame(frame), "video encoder");
    using packet = new Packet();
    packet.alloc();
    while ((await this.#encoder.receivePacket(packet)) >= 0) {
      // `withUnitLengths` copies the bytes, so the packet can be emptied and used again right
      // after.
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
