/*
 * Turns a medium into fragmented MP4, either as a running stream (`begin`, then `more` until null)
 * or as pieces between given times. Both ways pull packets from the reader and push them into one
 * output per track, which copies or encodes them into a sample queue; runs cut from the queues
 * then form a fragment. The first track, the picture if there is one, leads: how far it is ready
 * decides when reading stops. Calls share the reader, tracks and headers, so they run one after
 * another in a chain of turns.
 */
import { AV_CODEC_ID_AAC, AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AVMEDIA_TYPE_VIDEO } from "node-av/constants";
import type { Packet, Stream } from "node-av/lib";
import { MediaFault } from "../media_fault.ts";
import { codecOf, streamsOf } from "./describe_tracks.ts";
import { type HeaderTrack, videoTimescale, writeFilmHeader } from "./film_header.ts";
import { FilmReader } from "./film_reader.ts";
import { writeFragment } from "./fragment.ts";
import type { Clock, MediaInput } from "./media_input.ts";
import type { ConverterCalls, FilmPiece, MediaAddress, StreamBeginning } from "./messages.ts";
import { CopiedTrack } from "./outputs/copied_track.ts";
import { EncodedAudio, encodedSampleRate } from "./outputs/encoded_audio.ts";
import { EncodedVideo } from "./outputs/encoded_video.ts";
import { fullEffort } from "./outputs/encoding_effort.ts";
import { SampleQueue } from "./outputs/sample_queue.ts";
import { NotCopyable, type TrackOutput } from "./outputs/track_output.ts";
import { Pace } from "./pace.ts";
import type { SubtitleReading } from "./subtitles/subtitle_reading.ts";

type Request = ConverterCalls["begin"]["args"];
/**
 * `index` is the stream's number in the medium. The track number in the MP4 is the place in
 * `#tracks` plus 1.
 */
type Track = { index: number; clock: Clock; output: TrackOutput; timescale: number; queue: SampleQueue };

/** The first part is small, so that there is a picture soon. */
const firstPartMs = 120;
const partMs = 500;
/** Containers round times. */
const roundingMs = 8;

/**
 * Makes of a medium, from any place on, one stream that a browser plays. It is read as far as somebody takes it, and a
 * new stream ends the one before.
 */
export class Conversion {
  readonly #reader: FilmReader;
  /**
   * Number of the newest stream. Work for an older one fails with "released".
   */
  #stream = 0;
  /**
   * Settles when the last queued action is over, whether it worked or not.
   */
  #turn: Promise<unknown> = Promise.resolve();
  /** Streams that turned out not to be copyable. */
  readonly #toEncode = new Set<number>();
  /**
   * Kept because a start in mid-stream, after a copy has failed, needs the same choices again.
   */
  #request: Request | null = null;
  #tracks: Track[] = [];
  #headers: HeaderTrack[] = [];
  /** What this machine can do. */
  #effort = fullEffort;
  readonly #pace: Pace;
  /**
   * Time spent pushing packets for the current part. Waiting for the reader isn't counted.
   */
  #workMs = 0;
  #mimeType = "";
  /** To be sent before the next part. Players take another one in the middle of a stream. */
  #header: Uint8Array | null = null;
  /**
   * Fits the current tracks. Each piece comes with it, while a stream gets it just when it is new.
   */
  #filmHeader: Uint8Array = new Uint8Array();
  /** Where the next piece has to begin to follow the last one. */
  #nextPieceMs: number | null = null;
  /** How far the first track is to be read for the next part. */
  #goalMs = 0;
  /**
   * Film time up to which the lead track was handed out, and the place where a restart begins.
   */
  #sentToMs = 0;
  #hasEnded = false;

  constructor(address: MediaAddress, input: MediaInput, subtitles: SubtitleReading, pace = new Pace()) {
    this.#pace = pace;
    this.#reader = new FilmReader(address, input, subtitles);
  }

  begin(request: Request): Promise<StreamBeginning> {
    // Counted up before waiting for the turn, so that an older stream still being read stops after
    // its current packet.
    const stream = ++this.#stream;
    return this.#inTurn(stream, async () => {
      this.#request = request;
      await this.#start(request.fromMs);
      const part = (await this.#part()) ?? Buffer.alloc(0);
      const isSilent = this.#tracks.some(({ output }) => output instanceof EncodedAudio && output.isLost);
      return { stream, mimeType: this.#mimeType, isSilent, part };
    });
  }

  /** Null at the end of the film. */
  more(stream: number): Promise<Uint8Array | null> {
    return this.#inTurn(stream, () => this.#part());
  }

  /** Pieces that are asked for one after the other are read in one go. `toMs` is infinite for the last. */
  piece({ fromMs, toMs, ...request }: ConverterCalls["piece"]["args"]): Promise<FilmPiece> {
    // Takes the present number instead of a new one: pieces don't end each other, but a later
    // `begin` ends them.
    return this.#inTurn(this.#stream, async () => {
      const follows = this.#nextPieceMs === fromMs;
      // Stays null if this piece fails halfway, so the next one starts afresh instead of building
      // on half-read queues.
      this.#nextPieceMs = null;
      if (!follows) {
        this.#request = { ...request, fromMs };
        await this.#start(fromMs);
      }
      await this.#readTo(toMs + roundingMs);
      let endMs = toMs + roundingMs;
      const runs = this.#tracks.flatMap(({ queue, timescale }, index) => {
        // For `toMs` 6000 the picture's limit is 6008 * 90000 / 1000 = 540720 ticks, which still
        // takes in a key picture that rounding moved a little late.
        const run = toMs === Number.POSITIVE_INFINITY ? queue.takeAll() : queue.takeToKey((endMs * timescale) / 1000);
        if (run === null) return [];
        // The lead comes first in the list, and its real end becomes the limit of the tracks after
        // it, so that sound is cut where the picture is.
        if (index === 0) endMs = (run.end * 1000) / timescale;
        return [{ ...run, track: index + 1 }];
      });
      this.#sentToMs = endMs;
      // The time asked for, not the real end, since the next call's `fromMs` is compared with it
      // exactly.
      this.#nextPieceMs = toMs;
      return { header: this.#filmHeader, piece: runs.length === 0 ? new Uint8Array() : writeFragment(runs) };
    });
  }

  #inTurn<T>(stream: number, action: () => Promise<T>): Promise<T> {
    const turn = this.#turn.then(() => {
      this.#throwIfOver(stream);
      return action();
    });
    // The chain goes on after a failure, which reaches the caller through `turn`.
    this.#turn = turn.catch(() => {});
    return turn;
  }

  #throwIfOver(stream: number): void {
    if (stream !== this.#stream) throw new MediaFault("released");
  }

  async #start(fromMs: number): Promise<void> {
    // `splice(0)` also empties the shared list, so no old output is closed twice or pushed to
    // again.
    for (const { output } of this.#tracks.splice(0)) output.close();
    const { treatments, audioIndex } = this.#request!;
    // Chooses by position in the lists of `streamsOf`, so it works for the input the reader passes
    // in as well as for the one it ends up with. An unknown audio index falls back to the first
    // sound track. Without sound, `indexOf` gives -1 and copying is off.
    const choose = (input: MediaInput) => {
      const { video, audio } = streamsOf(input);
      const sound = audio[audioIndex] ?? audio[0];
      return {
        picture: treatments.video === null ? undefined : video[0],
        sound,
        mayCopySound: treatments.audio[audio.indexOf(sound!)] === "copy",
      };
    };
    await this.#reader.to(fromMs, (input) => {
      const { picture, sound } = choose(input);
      return [picture, sound].filter((stream) => stream !== undefined);
    });
    const { picture, sound, mayCopySound } = choose(this.#reader.input);
    const headers: HeaderTrack[] = [];
    this.#headers = headers;
    // The picture is added first, which makes it the lead and track 1.
    if (picture) headers.push(await this.#addTrack(picture, treatments.video === "copy", fromMs));
    if (sound) headers.push(await this.#addTrack(sound, mayCopySound, fromMs));
    const codecs = headers.map(({ parameters }) => codecOf(parameters));
    this.#mimeType = `${picture ? "video" : "audio"}/mp4; codecs="${codecs.join(",")}"`;
    this.#hasEnded = false;
    this.#pace.begin();
    this.#sentToMs = fromMs;
    this.#goalMs = fromMs + firstPartMs;
    this.#filmHeader = await writeFilmHeader(headers);
    this.#header = this.#filmHeader;
  }

  async #addTrack(stream: Stream, mayCopy: boolean, fromMs: number): Promise<HeaderTrack> {
    const { index, codecpar } = stream;
    const isVideo = codecpar.codecType === AVMEDIA_TYPE_VIDEO;
    // The request must allow the copy, no earlier try may have failed, and the stream has to fit
    // into an MP4.
    const copies = mayCopy && !this.#toEncode.has(index) && isDescribed(stream);
    // Sound is timed in its own samples: at 48000, an AAC frame of 1024 samples lasts exactly 1024
    // ticks.
    const timescale = isVideo ? videoTimescale : copies ? codecpar.sampleRate : encodedSampleRate;
    const queue = new SampleQueue();
    const clock = this.#reader.input.clockOf(stream);
    const options = { clock, fromMs, timescale, emit: queue.add.bind(queue) };
    if (copies) {
      this.#tracks.push({ index, clock, timescale, queue, output: new CopiedTrack(stream, options) });
      // Safari plays HEVC in an MP4 under this tag, but not under `hev1`.
      return { parameters: codecpar, timescale, codecTag: codecpar.codecId === AV_CODEC_ID_HEVC ? "hvc1" : null };
    }
    const output = isVideo
      ? await EncodedVideo.create(stream, {
          ...options,
          effort: this.#effort,
          subtitles: this.#request!.treatments.burntIn,
        })
      : await EncodedAudio.create(stream, options);
    this.#tracks.push({ index, clock, timescale, queue, output });
    return { parameters: output.parameters, timescale, codecTag: null };
  }

  async #part(): Promise<Uint8Array | null> {
    // `isFirst` holds for the part after each new header, so also for the one after `#saveWork`.
    const [before, isFirst] = [this.#sentToMs, this.#header !== null];
    this.#workMs = 0;
    await this.#readTo(this.#goalMs);
    // Before the first part, pictures had to be decoded that nobody sees
    if (!isFirst) this.#pace.note(readyMs(this.#tracks[0]!) - before, this.#workMs);
    // The order matters, as `#saveWork` changes the encoder: it may run only when there is more to
    // come and the pace is too slow.
    const hasNewPictures = !this.#hasEnded && this.#pace.isTooSlow && (await this.#saveWork());
    const lead = this.#tracks[0]!;
    const runs = this.#tracks.flatMap(({ queue }, index) => {
      // After a change of encoder, all pictures of the old encoding have to leave before the new
      // header, so the lead's queue is emptied. The other tracks go on as usual.
      const run = this.#hasEnded || (hasNewPictures && index === 0) ? queue.takeAll() : queue.take();
      return run === null ? [] : [{ ...run, track: index + 1 }];
    });
    if (runs.length === 0) return null;
    // Tracks without a run are left out, so the first run may belong to another track. The
    // position then stays as it was.
    if (runs[0]!.track === 1) this.#sentToMs = (runs[0]!.end * 1000) / lead.timescale;
    // A start at 0 has the goal 120. If the lead was sent up to 480, the next goal is max(120,
    // 480) + 500 = 980.
    this.#goalMs = Math.max(this.#goalMs, this.#sentToMs) + partMs;
    const header = this.#header;
    // A new header waits for the next part, because this one still holds pictures of the old
    // encoding.
    this.#header = hasNewPictures ? this.#filmHeader : null;
    return header === null ? writeFragment(runs) : Buffer.concat([header, writeFragment(runs)]);
  }

  /** False when it is as little as can be. */
  async #saveWork(): Promise<boolean> {
    const { output } = this.#tracks[0]!;
    this.#pace.begin();
    if (!(output instanceof EncodedVideo) || !(await output.saveWork())) return false;
    // Later starts of this conversion begin with the lowered effort.
    this.#effort = output.effort;
    this.#filmHeader = await writeFilmHeader(this.#headers);
    return true;
  }

  async #readTo(goalMs: number): Promise<void> {
    const stream = this.#stream;
    try {
      while (!this.#hasEnded && readyMs(this.#tracks[0]!) < goalMs) {
        await this.#readPacket();
        this.#throwIfOver(stream);
      }
    } catch (error) {
      if (!(error instanceof NotCopyable)) throw error;
      // The failed track is in `#toEncode` by now, so it isn't copied again. Samples that were
      // queued but not sent are made anew, from the last sent position on.
      await this.#start(this.#sentToMs);
      await this.#readTo(goalMs);
    }
  }

  async #readPacket(): Promise<void> {
    const next = await this.#reader.next();
    if (next === null) {
      // Outputs are finished before `#hasEnded` is set, so their last samples are queued when
      // `#part` empties the queues.
      for (const { output } of this.#tracks) await output.finish();
      this.#hasEnded = true;
      return;
    }
    // `using` frees the native packet when the method is left, also after an error.
    using packet = next;
    // The clock starts after the packet has arrived, so a slow origin isn't taken for a slow
    // machine.
    const begunAt = performance.now();
    await this.#push(packet);
    this.#workMs += performance.now() - begunAt;
  }

  async #push(packet: Packet): Promise<void> {
    const track = this.#tracks.find(({ index }) => index === packet.streamIndex)!;
    const timeMs = track.clock(packet.dts) ?? track.clock(packet.pts) ?? 0;
    const [lead, ...others] = this.#tracks;
    await this.#orEncode(track, () => track.output.push(packet));
    // The other tracks hear how far the lead has come even when they have no packets of their own.
    if (track === lead) for (const other of others) await this.#orEncode(other, () => other.output.passed(timeMs));
  }

  /**
   * Marks the track whose own action failed, which can be another than the packet's, and throws on
   * so that `#readTo` starts again.
   */
  async #orEncode({ index }: Track, action: () => Promise<void> | void): Promise<void> {
    try {
      await action();
    } catch (error) {
      if (error instanceof NotCopyable) this.#toEncode.add(index);
      throw error;
    }
  }
}

function readyMs({ queue, timescale }: Track): number {
  const ready = queue.readyTo;
  // With nothing ready, minus infinity lies below any goal, so reading goes on. 45000 ticks at
  // 90000 are 500 ms.
  return ready === null ? Number.NEGATIVE_INFINITY : (ready * 1000) / timescale;
}

/**
 * The MP4 header describes these codecs by their setup data, which has to come from `extradata`.
 */
const needDescription = new Set([AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AV_CODEC_ID_AAC]);
const progressive = 1;

/** Whether the stream can stand in an MP4 as it is, and looks right there. */
function isDescribed({ codecpar }: Stream): boolean {
  if (needDescription.has(codecpar.codecId) && codecpar.extradata === null) return false;
  // Browsers show the two halves of interlaced pictures at once
  const { fieldOrder = 0 } = codecpar.toJSON() as { fieldOrder?: number };
  // FFmpeg gives 0 for an unknown order, which passes like progressive; higher values are
  // interlaced and have to be encoded.
  return fieldOrder <= progressive;
}
