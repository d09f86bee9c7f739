import { CodecParameters, FFmpegError, type Stream } from "node-av/lib";
import { byteReaderFor, hasByteRanges } from "../byte_reader.ts";
import { MediaFault } from "../media_fault.ts";
import { codecOf, frameRateOf, streamsOf } from "./describe_tracks.ts";
import { writeFragment } from "./fragment.ts";
import { readKeyFrames } from "./key_frames/key_frames.ts";
import { MediaInput } from "./media_input.ts";
import type { ConversionPlan, ConvertedTrackName, ConverterCalls } from "./messages.ts";
import { CopiedTrack } from "./outputs/copied_track.ts";
import type { CutterOptions } from "./outputs/segment_cutter.ts";
import type { TrackOutput } from "./outputs/track_output.ts";
import { boundariesAtKeyFrames, evenBoundaries } from "./segment_plan.ts";
import type { SubtitleObserver, SubtitleReading } from "./subtitles/subtitle_reading.ts";
import { writeTrackHeader } from "./track_header.ts";

type Treatments = ConverterCalls["convert"]["args"];

type Track = {
  name: ConvertedTrackName;
  stream: Stream;
  encoded: boolean;
  timescale: number;
  /** For an encoded track, what its encoder makes; else the stream's own. */
  parameters: CodecParameters;
  finished: Map<number, Uint8Array>;
  waiting: Map<number, PromiseWithResolvers<Uint8Array>>;
  /** The segment that the player asked for last. */
  asked: number;
  output: TrackOutput | null;
};

const VIDEO_TIMESCALE = 90_000;
/** How much is made before anybody asks for it. */
const READ_AHEAD_MS = 8000;
/** A request for a segment this near waits for the reading to get there instead of moving it. */
const WORTH_WAITING_MS = 6000;
/** The player may hold this much more of one track than of another that has just been chosen. */
const HELD_BY_PLAYER = 40;
/** Sound may be stored this much later than its pictures. */
const LATEST_SOUND_MS = 3000;
/** Lengths told by containers are not exact. */
const MOST_MISSING_MS = 8000;
const MAX_FINISHED_BYTES = 96 * 1024 * 1024;
/** Requests for sound and pictures of one place come one after the other; the reading moves once for both. */
const GATHER_REQUESTS_MS = 3;

/**
 * Makes the segments of a medium as they are asked for. One reading serves all tracks in use and goes on from where it
 * is; it moves only for a segment that it won't reach soon.
 */
export class Conversion {
  readonly #address: string;
  readonly #treatments: Treatments;
  readonly #subtitles: SubtitleReading;
  #observer: SubtitleObserver | null = null;
  #input: MediaInput;
  #tracks: Track[] = [];
  #boundariesMs: number[] = [];
  #audio: Track | null = null;
  #isReading = false;
  /** The reading has to begin anew, for segments that it wouldn't reach. */
  #moved = true;
  /** Nothing has been read since the medium was opened. */
  #atStart = true;
  /** Without byte ranges the way to a place leads through all that comes before it. */
  #seekable = true;
  #ended = false;
  #failed = false;
  #wake = Promise.withResolvers<void>();

  constructor(address: string, input: MediaInput, treatments: Treatments, subtitles: SubtitleReading) {
    this.#subtitles = subtitles;
    this.#address = address;
    this.#input = input;
    this.#treatments = treatments;
  }

  async plan(): Promise<ConversionPlan> {
    const streams = streamsOf(this.#input);
    const video = this.#treatments.video === null ? undefined : streams.video[0];
    const durationMs = this.#input.durationMs;
    if (durationMs === 0) throw new MediaFault("unsupported", "without a length");
    const ranges = hasByteRanges(this.#address);
    let videoTreatment = this.#treatments.video;
    this.#boundariesMs = evenBoundaries(durationMs);
    if (video !== undefined && videoTreatment === "copy") {
      const keyFrames = await readKeyFrames(this.#input, video, byteReaderFor(this.#address));
      // Segments can't be announced without knowing the key frames: then new ones are made
      if (keyFrames === null) videoTreatment = "encode";
      else this.#boundariesMs = boundariesAtKeyFrames(keyFrames, durationMs);
    }
    if (video !== undefined) this.#tracks.push(await this.#track("video", video, videoTreatment === "encode"));
    for (const [index, stream] of streams.audio.entries()) {
      this.#tracks.push(await this.#track(`audio${index}`, stream, this.#treatments.audio[index] !== "copy"));
    }
    if (this.#tracks.length === 0) throw new MediaFault("unsupported", "no tracks");
    this.#seekable = await ranges;
    const sounds = this.#tracks.filter((track) => track.name !== "video");
    this.#audio = sounds[this.#treatments.audioIndex] ?? sounds[0] ?? null;
    const videoEncoded = video !== undefined && videoTreatment === "encode";
    return { boundariesMs: this.#boundariesMs, videoEncoded, tracks: this.#describeTracks() };
  }

  header(name: ConvertedTrackName): Promise<Uint8Array> {
    const track = this.#find(name);
    const hevc = codecOf(track.stream).startsWith("h") && !track.encoded;
    return writeTrackHeader(track.parameters, track.timescale, hevc ? "hvc1" : null);
  }

  segment(name: ConvertedTrackName, index: number): Promise<Uint8Array> {
    const track = this.#find(name);
    if (!(index >= 0 && index < this.#boundariesMs.length - 1)) throw new MediaFault("http_404", "no such segment");
    track.asked = index;
    if (name !== "video" && this.#audio !== track) {
      this.#giveUpWaiting(this.#audio!, () => true);
      this.#audio = track;
    }
    this.#giveUpWaiting(track, (old) => old !== index && Math.abs(this.#lengthMs(old, index)) > WORTH_WAITING_MS);
    for (const old of track.finished.keys()) if (old < index) track.finished.delete(old);
    const finished = track.finished.get(index);
    if (finished === undefined) {
      const next = track.output?.next ?? Number.POSITIVE_INFINITY;
      if (this.#ended || index < next || this.#lengthMs(next, index) > WORTH_WAITING_MS) this.#moved = true;
    }
    const waiting = track.waiting.get(index) ?? Promise.withResolvers<Uint8Array>();
    if (finished !== undefined) waiting.resolve(finished);
    else track.waiting.set(index, waiting);
    this.#wake.resolve();
    if (!this.#isReading) void this.#read();
    return waiting.promise;
  }

  /** From the beginning of one segment to that of another. */
  #lengthMs(from: number, to: number): number {
    return this.#boundariesMs[to]! - this.#boundariesMs[from]!;
  }

  #find(name: ConvertedTrackName): Track {
    const track = this.#tracks.find((candidate) => candidate.name === name);
    if (track === undefined) throw new MediaFault("http_404", "no such track");
    return track;
  }

  async #track(name: ConvertedTrackName, stream: Stream, encoded: boolean): Promise<Track> {
    let timescale = name === "video" ? VIDEO_TIMESCALE : stream.codecpar.sampleRate;
    let parameters = new CodecParameters();
    parameters.alloc();
    FFmpegError.throwIfError(stream.codecpar.copy(parameters), "codec parameters");
    if (encoded && name === "video") {
      const { videoEncoderParameters } = await import("./outputs/encoded_video.ts");
      parameters = await videoEncoderParameters(stream, timescale);
    } else if (encoded) {
      const { audioEncoderParameters, ENCODED_SAMPLE_RATE } = await import("./outputs/encoded_audio.ts");
      timescale = ENCODED_SAMPLE_RATE;
      parameters = await audioEncoderParameters();
    }
    return {
      name,
      stream,
      encoded,
      timescale,
      parameters,
      finished: new Map(),
      waiting: new Map(),
      asked: 0,
      output: null,
    };
  }

  #describeTracks(): ConversionPlan["tracks"] {
    const described: ConversionPlan["tracks"] = {};
    for (const track of this.#tracks) {
      described[track.name] = {
        codec: track.parameters.getCodecString() ?? codecOf(track.stream),
        width: track.parameters.width,
        height: track.parameters.height,
        frameRate: frameRateOf(track.stream),
        bitrate: Number(track.parameters.bitRate),
      };
    }
    return described;
  }

  async #read(): Promise<never> {
    this.#isReading = true;
    for (;;) {
      try {
        if (this.#moved) await this.#move();
        if (this.#enoughRead()) {
          this.#wake = Promise.withResolvers<void>();
          await this.#wake.promise;
        } else await this.#readPacket();
      } catch (error) {
        this.#failed = true;
        this.#moved = true;
        this.#failWaiting(error instanceof MediaFault ? error : new MediaFault("damaged", String(error)));
        this.#wake = Promise.withResolvers<void>();
        await this.#wake.promise;
      }
    }
  }

  #inUse(): Track[] {
    return this.#tracks.filter((track) => track.name === "video" || track === this.#audio);
  }

  #enoughRead(): boolean {
    const tracks = this.#inUse();
    if (tracks.some((track) => track.waiting.size > 0)) return false;
    return (
      this.#ended ||
      tracks.every(({ output, asked }) => output === null || this.#lengthMs(asked + 1, output.next) >= READ_AHEAD_MS)
    );
  }

  /** Begins to read at the first segment that is waited for. */
  async #move(): Promise<void> {
    await new Promise((resolve) => setTimeout(resolve, GATHER_REQUESTS_MS));
    this.#moved = false;
    this.#ended = false;
    this.#dropOutputs();
    if (this.#failed) await this.#reopen();
    const tracks = this.#inUse();
    const first = Math.min(...tracks.flatMap((track) => [...track.waiting.keys()]));
    if (first === Number.POSITIVE_INFINITY) return;
    const lead = tracks[0]!;
    if (!this.#atStart && !this.#seekable) await this.#reopen();
    if (this.#seekable && !(this.#atStart && first === 0)) {
      await this.#input.seek(lead.stream, this.#boundariesMs[first]! + toleranceOf(lead));
    }
    this.#atStart = false;
    this.#observer = this.#subtitles.observe(this.#input, this.#boundariesMs[first]!);
    for (const track of tracks) track.output = await this.#outputFor(track, this.#firstFor(track, first));
  }

  /** After a change of the sound, the player still holds pictures that needn't be made again. */
  #firstFor(track: Track, first: number): number {
    if (track.waiting.size > 0) return Math.min(...track.waiting.keys());
    if (track.name !== "video") return first;
    let next = track.asked + 1;
    while (track.finished.has(next)) next++;
    return next > first && next <= first + HELD_BY_PLAYER && next < this.#boundariesMs.length - 1 ? next : first;
  }

  async #outputFor(track: Track, firstSegment: number): Promise<TrackOutput> {
    const cutting: CutterOptions = {
      boundariesMs: this.#boundariesMs,
      timescale: track.timescale,
      firstSegment,
      toleranceMs: toleranceOf(track),
      emit: (index, segment) => this.#finished(track, index, segment),
    };
    if (!track.encoded) return new CopiedTrack(this.#input, track.stream, cutting);
    if (track.name === "video") {
      const { EncodedVideo } = await import("./outputs/encoded_video.ts");
      return EncodedVideo.create(this.#input, track.stream, cutting);
    }
    const { EncodedAudio } = await import("./outputs/encoded_audio.ts");
    return EncodedAudio.create(this.#input, track.stream, cutting);
  }

  async #readPacket(): Promise<void> {
    const packet = await this.#input.read();
    const tracks = this.#inUse().filter((track) => track.output !== null);
    if (packet === null) {
      for (const track of tracks) await track.output!.finish();
      this.#ended = true;
      this.#observer?.passed(Number.POSITIVE_INFINITY);
      this.#fillTo(tracks);
      return;
    }
    const track = tracks.find((candidate) => candidate.stream.index === packet.streamIndex);
    if (track === undefined) return this.#observer?.packet(packet);
    const timeMs = this.#input.timeOf(packet.dts, track.stream) ?? this.#input.timeOf(packet.pts, track.stream);
    await track.output!.push(packet);
    if (track !== tracks[0] || timeMs === null) return;
    this.#observer?.passed(timeMs);
    for (const other of tracks) if (other !== track) other.output!.passed(timeMs - LATEST_SOUND_MS);
  }

  /** Tracks may end a little before the film does. A film that ends long before its own end is damaged. */
  #fillTo(tracks: Track[]): void {
    const count = this.#boundariesMs.length - 1;
    const missingMs = this.#boundariesMs[count]! - this.#boundariesMs[tracks[0]!.output!.next]!;
    if (missingMs > MOST_MISSING_MS) throw new MediaFault("damaged", "ends too early");
    for (const track of tracks) {
      for (let index = track.output!.next; index < count; index++) this.#finished(track, index, writeFragment([]));
    }
  }

  #finished(track: Track, index: number, segment: Uint8Array): void {
    const waiting = track.waiting.get(index);
    track.waiting.delete(index);
    waiting?.resolve(segment);
    if (index < track.asked) return;
    track.finished.set(index, segment);
    this.#keepWithinMemory();
  }

  #keepWithinMemory(): void {
    const sizes = this.#tracks.flatMap((track) => [...track.finished.values()].map((segment) => segment.length));
    let size = sizes.reduce((sum, length) => sum + length, 0);
    for (const track of this.#tracks) {
      for (const [index, segment] of track.finished) {
        if (size <= MAX_FINISHED_BYTES) return;
        track.finished.delete(index);
        size -= segment.length;
      }
    }
  }

  async #reopen(): Promise<void> {
    await this.#input.close();
    this.#input = await MediaInput.open(this.#address);
    const streams = streamsOf(this.#input);
    for (const track of this.#tracks) {
      const stream = track.name === "video" ? streams.video[0] : streams.audio[Number(track.name.slice(5))];
      if (stream === undefined) throw new MediaFault("changed", "other tracks than before");
      track.stream = stream;
    }
    this.#failed = false;
    this.#atStart = true;
  }

  #dropOutputs(): void {
    for (const track of this.#tracks) {
      track.output?.close();
      track.output = null;
    }
  }

  #failWaiting(fault: MediaFault): void {
    for (const track of this.#tracks) {
      for (const waiting of track.waiting.values()) waiting.reject(fault);
      track.waiting.clear();
    }
  }

  /** The player has moved on and no longer wants these. */
  #giveUpWaiting(track: Track, unwanted: (index: number) => boolean): void {
    for (const [index, waiting] of track.waiting) {
      if (!unwanted(index)) continue;
      waiting.reject(new MediaFault("released"));
      track.waiting.delete(index);
    }
  }
}

/** Containers round times to milliseconds, and indexes name the time of a key frame, not of its first shown picture. */
function toleranceOf(track: Track): number {
  return track.name === "video" ? 8 : 0;
}
