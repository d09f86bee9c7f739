import { FilterAPI } from "node-av/api";
import {
  AV_CHANNEL_LAYOUT_STEREO,
  AV_CODEC_FLAG_GLOBAL_HEADER,
  AV_SAMPLE_FMT_FLTP,
  FF_ENCODER_AAC,
} from "node-av/constants";
import { Codec, CodecContext, CodecParameters, FFmpegError, Frame, Packet, Rational, type Stream } from "node-av/lib";
import { openDecoder } from "./coding.ts";
import { heldBackMs, type OutputOptions, type TrackOutput } from "./track_output.ts";

export const encodedSampleRate = 48_000;
const frameSamples = 1024;
/** Decoders may need some packets before they give anything. */
const packetsBeforeDoubt = 8;
const silentFrame = Buffer.alloc(frameSamples * 2 * Float32Array.BYTES_PER_ELEMENT);

/**
 * Brings sound that the player can't decode to AAC, and fills with silence what is missing. Frames always begin at
 * multiples of their length, counted from the start of the film, so that parts made after different seeks fit together.
 */
export class EncodedAudio implements TrackOutput {
  readonly #options: OutputOptions;
  /** Null when there is none for this sound. */
  readonly #decoder: CodecContext | null;
  readonly #encoder: CodecContext;
  #filter: FilterAPI;
  /** The kind of sound that the filter is for. */
  #kind = "";
  readonly parameters: CodecParameters;
  /** Where the next frame to be encoded begins. */
  #nextSample: number;
  #pushed = 0;
  #isHeard = false;

  private constructor(options: OutputOptions, decoder: CodecContext | null, encoder: CodecContext) {
    this.#options = options;
    this.#decoder = decoder;
    this.#encoder = encoder;
    this.parameters = new CodecParameters();
    this.parameters.alloc();
    FFmpegError.throwIfError(this.parameters.fromContext(encoder), "audio parameters");
    const startSample = (options.fromMs * encodedSampleRate) / 1000;
    // The encoder's first frames hold no sound of their own yet
    this.#nextSample = Math.max(0, Math.floor(startSample / frameSamples) - 2) * frameSamples;
    this.#filter = this.#createFilter();
  }

  static async create(stream: Stream, options: OutputOptions): Promise<EncodedAudio> {
    const decoder = await openDecoder(stream).catch(() => null);
    return new EncodedAudio(options, decoder, await openEncoder());
  }

  #createFilter(): FilterAPI {
    return FilterAPI.create(
      [
        `aresample=${encodedSampleRate}`,
        // Fills and cuts. A step of its own, since it counts in samples of what comes in
        `aresample=async=1:first_pts=${this.#nextSample}`,
        "aformat=sample_fmts=fltp:channel_layouts=stereo",
        `asetnsamples=n=${frameSamples}:p=1`,
      ].join(","),
    );
  }

  /** Nothing of this sound can be decoded. */
  get isLost(): boolean {
    return !this.#isHeard && (this.#decoder === null || this.#pushed > packetsBeforeDoubt);
  }

  push(packet: Packet): void {
    this.#pushed++;
    this.#decode(packet);
  }

  passed(timeMs: number): void {
    this.#fillTo(this.isLost ? timeMs : timeMs - heldBackMs);
  }

  finish(): void {
    this.#decode(null);
    if (this.#isHeard) this.#filter.processSync(null);
    this.#takeFiltered();
    this.#encode(null);
  }

  close(): void {
    this.#filter.close();
    this.#decoder?.freeContext();
    this.#encoder.freeContext();
    this.parameters.free();
  }

  // A frame of sound is done sooner than it is handed to another thread and back
  #decode(packet: Packet | null): void {
    if (this.#decoder === null) return;
    this.#decoder.sendPacketSync(packet);
    using frame = new Frame();
    frame.alloc();
    while (this.#decoder.receiveFrameSync(frame) >= 0) {
      const timeMs = this.#options.clock(frame.bestEffortTimestamp);
      if (timeMs === null) continue;
      this.#isHeard = true;
      this.#fitFilter(frame);
      frame.timeBase = new Rational(1, frame.sampleRate);
      frame.pts = BigInt(Math.round((timeMs * frame.sampleRate) / 1000));
      this.#filter.processSync(frame);
      this.#takeFiltered();
    }
  }

  /** Left to itself, the filter would fill with silence what lies between its first beginning and the other sound. */
  #fitFilter({ sampleRate, format, channels }: Frame): void {
    const kind = `${sampleRate} ${format} ${channels}`;
    if (this.#kind !== "" && this.#kind !== kind) {
      this.#filter.processSync(null);
      this.#takeFiltered();
      this.#filter.close();
      this.#filter = this.#createFilter();
    }
    this.#kind = kind;
  }

  #takeFiltered(): void {
    for (let frame = this.#filter.receiveSync(); frame instanceof Frame; frame = this.#filter.receiveSync()) {
      using sound = frame;
      // It has been silence already
      if (Number(sound.pts) >= this.#nextSample) this.#encode(sound);
    }
  }

  #fillTo(timeMs: number): void {
    const until = (timeMs * encodedSampleRate) / 1000;
    while (this.#nextSample + frameSamples <= until) {
      using silence = Frame.fromAudioBuffer(silentFrame, {
        nbSamples: frameSamples,
        format: AV_SAMPLE_FMT_FLTP,
        sampleRate: encodedSampleRate,
        channelLayout: AV_CHANNEL_LAYOUT_STEREO,
        timeBase: new Rational(1, encodedSampleRate),
        pts: BigInt(this.#nextSample),
      });
      this.#encode(silence);
    }
  }

  #encode(frame: Frame | null): void {
    if (frame !== null) this.#nextSample = Number(frame.pts) + frameSamples;
    FFmpegError.throwIfError(this.#encoder.sendFrameSync(frame), "audio encoder");
    using packet = new Packet();
    packet.alloc();
    while (this.#encoder.receivePacketSync(packet) >= 0) {
      const time = Number(packet.pts);
      const isWanted = time >= 0 && ((time + frameSamples) * 1000) / encodedSampleRate > this.#options.fromMs;
      if (isWanted) this.#options.emit({ time, duration: frameSamples, key: true, data: Buffer.from(packet.data!) });
      packet.unref();
    }
  }
}

async function openEncoder(): Promise<CodecContext> {
  const codec = Codec.findEncoderByName(FF_ENCODER_AAC);
  const encoder = new CodecContext();
  encoder.allocContext3(codec);
  encoder.sampleRate = encodedSampleRate;
  encoder.sampleFormat = AV_SAMPLE_FMT_FLTP;
  encoder.channelLayout = AV_CHANNEL_LAYOUT_STEREO;
  encoder.timeBase = new Rational(1, encodedSampleRate);
  encoder.bitRate = 192_000n;
  encoder.setFlags(AV_CODEC_FLAG_GLOBAL_HEADER);
  FFmpegError.throwIfError(await encoder.open2(codec, null), "audio encoder");
  return encoder;
}
