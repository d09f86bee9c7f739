import { FilterAPI } from "node-av/api";
import {
  AV_CHANNEL_LAYOUT_STEREO,
  AV_CODEC_FLAG_GLOBAL_HEADER,
  AV_SAMPLE_FMT_FLTP,
  FF_ENCODER_AAC,
} from "node-av/constants";
import { Codec, CodecContext, CodecParameters, FFmpegError, Frame, Packet, Rational, type Stream } from "node-av/lib";
import type { MediaInput } from "../media_input.ts";
import { openDecoder } from "./coding.ts";
import { type CutterOptions, SegmentCutter } from "./segment_cutter.ts";
import type { TrackOutput } from "./track_output.ts";

export const ENCODED_SAMPLE_RATE = 48_000;
const FRAME_SAMPLES = 1024;

export async function audioEncoderParameters(): Promise<CodecParameters> {
  using encoder = await openEncoder();
  const parameters = new CodecParameters();
  parameters.alloc();
  FFmpegError.throwIfError(parameters.fromContext(encoder), "audio parameters");
  return parameters;
}

async function openEncoder(): Promise<CodecContext> {
  const codec = Codec.findEncoderByName(FF_ENCODER_AAC);
  const encoder = new CodecContext();
  encoder.allocContext3(codec);
  encoder.sampleRate = ENCODED_SAMPLE_RATE;
  encoder.sampleFormat = AV_SAMPLE_FMT_FLTP;
  encoder.channelLayout = AV_CHANNEL_LAYOUT_STEREO;
  encoder.timeBase = new Rational(1, ENCODED_SAMPLE_RATE);
  encoder.bitRate = 192_000n;
  encoder.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER);
  FFmpegError.throwIfError(await encoder.open2(codec, null), "audio encoder");
  return encoder;
}

/**
 * Brings sound that the player can't decode to AAC. Frames always begin at multiples of their length, counted from the
 * start of the film, so that segments made after different seeks fit together without a gap.
 */
export class EncodedAudio implements TrackOutput {
  readonly #input: MediaInput;
  readonly #stream: Stream;
  readonly #cutter: SegmentCutter;
  readonly #decoder: CodecContext;
  readonly #encoder: CodecContext;
  readonly #filter: FilterAPI;

  private constructor(
    input: MediaInput,
    stream: Stream,
    cutting: CutterOptions,
    decoder: CodecContext,
    encoder: CodecContext,
  ) {
    this.#input = input;
    this.#stream = stream;
    this.#cutter = new SegmentCutter(cutting);
    this.#decoder = decoder;
    this.#encoder = encoder;
    const startSample = (cutting.boundariesMs[cutting.firstSegment]! * ENCODED_SAMPLE_RATE) / 1000;
    // The encoder's first frames hold no sound of their own yet
    const first = Math.max(0, Math.floor(startSample / FRAME_SAMPLES) - 2) * FRAME_SAMPLES;
    this.#filter = FilterAPI.create(
      [
        `aresample=${ENCODED_SAMPLE_RATE}`,
        // Fills and cuts. A step of its own, since it counts in samples of what comes in
        `aresample=async=1:first_pts=${first}`,
        "aformat=sample_fmts=fltp:channel_layouts=stereo",
        `asetnsamples=n=${FRAME_SAMPLES}:p=1`,
      ].join(","),
    );
  }

  static async create(input: MediaInput, stream: Stream, cutting: CutterOptions): Promise<EncodedAudio> {
    return new EncodedAudio(input, stream, cutting, await openDecoder(stream), await openEncoder());
  }

  get next(): number {
    return this.#cutter.next;
  }

  push(packet: Packet): void {
    this.#decode(packet);
  }

  passed(timeMs: number): void {
    this.#cutter.passed(timeMs);
  }

  finish(): void {
    this.#decode(null);
    this.#filter.processSync(null);
    this.#takeFiltered();
    this.#encode(null);
    this.#cutter.finish();
  }

  close(): void {
    this.#filter.close();
    this.#decoder.freeContext();
    this.#encoder.freeContext();
  }

  // A frame of sound is done sooner than it is handed to another thread and back
  #decode(packet: Packet | null): void {
    this.#decoder.sendPacketSync(packet);
    using frame = new Frame();
    frame.alloc();
    while (this.#decoder.receiveFrameSync(frame) >= 0) {
      const timeMs = this.#input.timeOf(frame.bestEffortTimestamp, this.#stream);
      if (timeMs === null) continue;
      frame.timeBase = new Rational(1, frame.sampleRate);
      frame.pts = BigInt(Math.round((timeMs * frame.sampleRate) / 1000));
      this.#filter.processSync(frame);
      this.#takeFiltered();
    }
  }

  #takeFiltered(): void {
    for (let frame = this.#filter.receiveSync(); frame instanceof Frame; frame = this.#filter.receiveSync()) {
      using sound = frame;
      this.#encode(sound);
    }
  }

  #encode(frame: Frame | null): void {
    FFmpegError.throwIfError(this.#encoder.sendFrameSync(frame), "audio encoder");
    using packet = new Packet();
    packet.alloc();
    while (this.#encoder.receivePacketSync(packet) >= 0) {
      this.#cutter.add({
        time: Number(packet.pts),
        duration: FRAME_SAMPLES,
        key: true,
        data: Buffer.from(packet.data!),
      });
      packet.unref();
    }
  }
}
