/*
 * Checks downloaded files and copies their streams, without coding them anew, into one MP4 file.
 * Each resource becomes a track: `FileTracks` reads packets through FFmpeg, `TextTrack` makes them
 * from cues. All streams have to be added before the header is written, and only after it are the
 * output's time bases settled. Then `writeInOrder` lets the track that is furthest behind write
 * one packet at a time until none is left, and the trailer closes the file. FFmpeg's result codes
 * go through `check`, which turns failures into a `DownloadFault`.
 */
import {
  AV_CODEC_ID_MOV_TEXT,
  AV_DISPOSITION_ATTACHED_PIC,
  AV_DISPOSITION_FORCED,
  AV_LOG_QUIET,
  AV_NOPTS_VALUE,
  AV_PKT_FLAG_DISCARD,
  AVERROR_EOF,
  AVMEDIA_TYPE_AUDIO,
  AVMEDIA_TYPE_SUBTITLE,
  AVMEDIA_TYPE_VIDEO,
} from "node-av/constants";
import { Dictionary, FFmpegError, FormatContext, Log, Packet, type Rational, type Stream } from "node-av/lib";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import type { MediaDownloadResource, TrackNames } from "../../../src/shared/downloads/download_task.ts";
import { languageOfTrack } from "../../../src/shared/subtitles/language_of_track.ts";
import { MediaInput } from "../../media/converter/media_input.ts";
import { isCutOff } from "./cut_off.ts";
import { sizeOf } from "./fetch_piece.ts";
import { languageOfThreeLetters } from "./language_codes.ts";
import type { TextCue } from "./text_cue.ts";
import { readTextTrack } from "./text_track.ts";

const progressEveryMs = 250;
/** Readers of these count the time from 0, whatever the film's clock says. */
const withoutClock = /^(aac|ac3|eac3|mp3)$/;
/** A jump in the time of a stream that goes on where another one ended. */
const longestGapMs = 10_000;
/** So much earlier the sound may end than the pictures, or later. */
const mostApartMs = 1000;

// Holds for FFmpeg in the whole process; failures still arrive as result codes.
Log.setLevel(AV_LOG_QUIET);

/** Fails unless the file holds what its role promises. */
export async function checkMedia({ path, role }: MediaDownloadResource): Promise<void> {
  if (isCutOff(path)) throw new DownloadFault("missing", "the file ends before its own end");
  const input = await openFile(path);
  const types = input.streams.map((stream) => stream.codecpar.codecType);
  await input.close();
  // A file for sound alone must have sound; for any other role either pictures or sound will do.
  const wanted = role === "audio" ? [AVMEDIA_TYPE_AUDIO] : [AVMEDIA_TYPE_VIDEO, AVMEDIA_TYPE_AUDIO];
  if (!types.some((type) => wanted.includes(type as never))) throw new DownloadFault("not_media", `no ${role} inside`);
}

/** Puts the chosen streams of all files into one MP4 file as they are. */
export async function mergeResources(
  resources: readonly MediaDownloadResource[],
  outputPath: string,
  onProgress: (bytes: number, total: number) => void,
): Promise<void> {
  const output = new FormatContext();
  check(output.allocOutputContext2(null, "mp4", outputPath), "output");
  const inputs = new Map<MediaDownloadResource, MediaInput>();
  try {
    // Text files count here, but their tracks report no bytes, and neither does what lies between
    // packets. Progress may therefore end short of the total.
    const total = resources.reduce((sum, { path }) => sum + sizeOf(path), 0);
    for (const resource of resources) {
      if (resource.selector !== "text") inputs.set(resource, await openFile(resource.path));
    }
    // All inputs with a clock are moved by the same amount, which keeps them in step. With starts
    // of 10,000 and 10,040 ms both move back by 10,000, and the second still begins 40 ms later.
    const starts = [...inputs.values()].filter(hasClock).map((input) => input.startMs);
    const startMs = starts.length > 0 ? Math.min(...starts) : 0;
    const tracks: Track[] = [];
    for (const resource of resources) {
      const input = inputs.get(resource);
      if (input) {
        // Without a clock to compare, a file is moved by its own start and so begins at 0.
        const ownStartMs = hasClock(input) ? startMs : input.startMs;
        tracks.push(new FileTracks(output, input, resource, ownStartMs));
        continue;
      }
      const { names, path } = resource;
      const cues = await readTextTrack(path, startMs, languageOfTrack(names?.language ?? null, names?.name ?? null));
      // Without cues no stream is added, so the film gets no empty subtitle track.
      if (cues.length > 0) tracks.push(new TextTrack(output, cues, names));
    }
    check(await output.openOutput(), outputPath);
    check(await output.writeHeader(null), "these codings don't fit into an MP4 file");
    await writeInOrder(tracks, (bytes) => onProgress(bytes, total));
    check(await output.writeTrailer(), outputPath);
  } finally {
    await output.closeOutput();
    output.freeContext();
    for (const input of inputs.values()) await input.close();
  }
}

async function writeInOrder(tracks: readonly Track[], onProgress: (bytes: number) => void): Promise<void> {
  let told = performance.now();
  for (;;) {
    let next: Track | null = null;
    // Among equals the earlier resource goes first. Taking the one furthest behind keeps the
    // tracks close together, so FFmpeg has little to hold back while it interleaves them.
    for (const track of tracks) if (!track.hasEnded && (next === null || track.timeMs < next.timeMs)) next = track;
    if (next === null) return;
    next.writeNext();
    if (performance.now() - told < progressEveryMs) continue;
    told = performance.now();
    onProgress(tracks.reduce((sum, track) => sum + track.bytes, 0));
    // Lets the message out
    await new Promise((resolve) => setImmediate(resolve));
  }
}

/** Streams that come from one place. */
interface Track {
  /** How far it has been written. */
  readonly timeMs: number;
  readonly hasEnded: boolean;
  readonly bytes: number;
  /**
   * Must not be called once `hasEnded` is true: by then there is no packet or cue left to write.
   */
  writeNext(): void;
}

/**
 * What has to be remembered of a stream from one packet to the next. `lastDts` and `end` are in
 * ticks of the output with the shift already added; `shiftMs` is what is added to the times of the
 * input.
 */
interface CopiedStream {
  readonly from: Stream;
  readonly to: Stream;
  /** Asked once: there are hundreds of thousands of packets. */
  times: { readonly from: Rational; readonly to: Rational; readonly ticksPerMs: number; readonly index: number } | null;
  lastDts: bigint | null;
  /** When the last packet is over. */
  end: bigint;
  shiftMs: number;
  hasJumped: boolean;
}

/** Of the output they are known once its beginning is written. */
function timesOf({ from, to }: CopiedStream) {
  // A time base of 1/90000 gives 90 ticks per millisecond.
  const { num, den } = to.timeBase;
  return { from: from.timeBase, to: to.timeBase, ticksPerMs: den / num / 1000, index: to.index };
}

class FileTracks implements Track {
  /**
   * Lower than any real time, so every file is read once before times are compared.
   */
  timeMs = Number.NEGATIVE_INFINITY;
  hasEnded = false;
  bytes = 0;
  readonly #output: FormatContext;
  readonly #input: MediaInput;
  /**
   * By the index of the stream in the input, with holes for the streams that are left out.
   */
  readonly #copied: (CopiedStream | undefined)[] = [];
  /**
   * One packet serves for all: FFmpeg takes over its content on writing and leaves it blank, and
   * `unref` empties those that are skipped.
   */
  readonly #packet = new Packet();
  readonly #mayJump: boolean;
  /** Of the stream that jumped last: the others are soon to follow. */
  #shiftMs: number;

  /** `startMs`: what becomes the beginning of the film. */
  constructor(
    output: FormatContext,
    input: MediaInput,
    { selector, names }: Pick<MediaDownloadResource, "selector" | "names">,
    startMs: number,
  ) {
    this.#shiftMs = -startMs;
    this.#output = output;
    this.#input = input;
    this.#packet.alloc();
    // Only in these formats is a jump in time looked for; elsewhere a long gap stays as it is.
    this.#mayJump = /^(mpegts|mov,)/.test(input.format);
    for (const from of input.streams) {
      if (!isWanted(from, selector)) continue;
      const to = output.newStream();
      check(from.codecpar.copy(to.codecpar), "parameters");
      // The tag belongs to the container that the stream came from; 0 lets the MP4 writer choose
      // its own.
      to.codecpar.codecTag = 0;
      to.timeBase = from.timeBase;
      to.metadata = from.metadata;
      if (names && from.codecpar.codecType === AVMEDIA_TYPE_AUDIO) nameStream(to, names);
      this.#copied[from.index] = {
        from,
        to,
        times: null,
        lastDts: null,
        end: 0n,
        shiftMs: this.#shiftMs,
        hasJumped: false,
      };
    }
    if (this.#copied.length === 0) throw new DownloadFault("not_media", `nothing for "${selector}" inside`);
    input.keepOnly(input.streams.filter(({ index }) => this.#copied[index]));
  }

  writeNext(): void {
    const packet = this.#packet;
    const result = this.#input.context.readFrameSync(packet);
    if (result === AVERROR_EOF) {
      this.hasEnded = true;
      packet.free();
      return;
    }
    check(result, "reading");
    const stream = this.#copied[packet.streamIndex];
    if (stream) this.#write(packet, stream);
    else packet.unref();
  }

  #write(packet: Packet, stream: CopiedStream): void {
    stream.times ??= timesOf(stream);
    const { from, to, ticksPerMs, index } = stream.times;
    const { lastDts } = stream;
    this.bytes += packet.size;
    packet.rescaleTs(from, to);
    let { dts, pts } = packet;
    // Where one of the two times is missing, the other stands in for it.
    if (dts === AV_NOPTS_VALUE) dts = pts === AV_NOPTS_VALUE ? (lastDts ?? 0n) : pts;
    if (pts === AV_NOPTS_VALUE) pts = dts;
    if (this.#mayJump && lastDts !== null) {
      // How many milliseconds after `time`, which is in the output, this packet would come with
      // the present shift.
      const msAfter = (time: bigint) => Number(dts - time) / ticksPerMs + stream.shiftMs;
      const gapMs = msAfter(stream.end);
      // Smaller steps back are left to the correction of `dts` below, and shorter gaps are kept.
      // Say the last packet began at 59,960 ms and ended at 60,000, with a shift of 0. A next one
      // at 0 has a gap of -60,000, so the shift becomes 60,000 and it begins right where the last
      // one ended.
      if (msAfter(lastDts) < -100 || gapMs > longestGapMs) this.#follow(stream, stream.shiftMs - gapMs);
    }
    // The reader takes what follows a jump back for something to leave out
    if (stream.hasJumped) packet.clearFlags(AV_PKT_FLAG_DISCARD);
    const shift = BigInt(Math.round(stream.shiftMs * ticksPerMs));
    // Taken before `dts` is changed, so that the picture keeps its distance from it.
    const delay = pts - dts;
    dts += shift;
    // FFmpeg refuses times that don't grow within a stream: after 500, a packet at 498 is written
    // at 501.
    if (lastDts !== null && dts <= lastDts) dts = lastDts + 1n;
    stream.lastDts = dts;
    stream.end = dts + packet.duration;
    this.timeMs = Number(dts) / ticksPerMs;
    packet.dts = dts;
    // Nothing may be shown before it is decoded; the writer would refuse such a packet.
    packet.pts = delay < 0n ? dts : dts + delay;
    packet.streamIndex = index;
    check(this.#output.interleavedWriteFrameSync(packet), "writing");
  }

  /** Sound and pictures that jump together stay together, although one of them ended a moment earlier. */
  #follow(stream: CopiedStream, shiftMs: number): void {
    // Another stream has jumped since this one did, and to nearly the same place. If the pictures
    // moved to a shift of 60,000 and the sound, which ended at 59,900, asks for 59,900, it gets
    // 60,000 too and stays in step.
    const isNext = this.#shiftMs !== stream.shiftMs && Math.abs(this.#shiftMs - shiftMs) < mostApartMs;
    if (!isNext) this.#shiftMs = shiftMs;
    stream.shiftMs = this.#shiftMs;
    stream.hasJumped = true;
  }
}

/** Lines of text, each followed by an empty one for as long as nothing shows. */
class TextTrack implements Track {
  readonly bytes = 0;
  readonly #output: FormatContext;
  readonly #stream: Stream;
  readonly #samples: readonly TextCue[];
  #next = 0;

  constructor(output: FormatContext, cues: readonly TextCue[], names: TrackNames | null) {
    this.#output = output;
    this.#stream = output.newStream();
    this.#stream.codecpar.codecType = AVMEDIA_TYPE_SUBTITLE;
    this.#stream.codecpar.codecId = AV_CODEC_ID_MOV_TEXT;
    this.#samples = cues;
    if (names) nameStream(this.#stream, names);
  }

  get hasEnded(): boolean {
    return this.#next >= this.#samples.length;
  }

  /**
   * The time of the cue to come, not of the last one written. The 0 after the last cue has no
   * effect, as `hasEnded` is true by then.
   */
  get timeMs(): number {
    return this.#samples[this.#next]?.startMs ?? 0;
  }

  writeNext(): void {
    const { startMs, endMs, text } = this.#samples[this.#next++]!;
    // Read here and not in the constructor, because writing the header may change it.
    const { num, den } = this.#stream.timeBase;
    const ticks = (ms: number) => BigInt(Math.round((ms * den) / num / 1000));
    // A sample is the length in two bytes, then the text in UTF-8: "Hi" becomes 0, 2, 72, 105. Two
    // bytes can't tell a length above 65,535, so longer text is cut there.
    const letters = Buffer.from(text).subarray(0, 0xffff);
    const data = Buffer.alloc(letters.length + 2);
    data.writeUInt16BE(letters.length);
    letters.copy(data, 2);
    const packet = new Packet();
    packet.alloc();
    packet.data = data;
    packet.pts = ticks(startMs);
    packet.dts = packet.pts;
    // The difference of two rounded times, not a rounded difference: a cue that starts at this
    // `endMs` then follows without a gap or overlap of one tick.
    packet.duration = ticks(endMs) - packet.pts;
    packet.streamIndex = this.#stream.index;
    check(this.#output.interleavedWriteFrameSync(packet), "writing text");
    packet.free();
  }
}

function nameStream(stream: Stream, { name, language, isForced }: TrackNames): void {
  const code = language && languageOfThreeLetters(language);
  // Later entries win, so a name or language from the task replaces that of the file, and what the
  // task doesn't tell stays. For files this needs the metadata to have been copied before.
  stream.metadata = Dictionary.fromObject({
    ...stream.metadata?.getAll(),
    ...(name && { title: name }),
    ...(code && { language: code }),
  });
  if (isForced) stream.disposition = AV_DISPOSITION_FORCED;
}

/**
 * Cover pictures are stored as video streams and must not become a track. A selector other than
 * "audio" or "video" takes both kinds, and the file's own subtitles are left out in any case.
 */
function isWanted({ codecpar, disposition }: Stream, selector: string): boolean {
  if (disposition & AV_DISPOSITION_ATTACHED_PIC) return false;
  const isVideo = codecpar.codecType === AVMEDIA_TYPE_VIDEO;
  const isAudio = codecpar.codecType === AVMEDIA_TYPE_AUDIO;
  return (isVideo && selector !== "audio") || (isAudio && selector !== "video");
}

function hasClock({ context }: MediaInput): boolean {
  return !withoutClock.test(context.iformat?.name ?? "");
}

async function openFile(path: string): Promise<MediaInput> {
  return MediaInput.openFile(path).catch((error) => {
    throw new DownloadFault("not_media", String(error));
  });
}

/**
 * FFmpeg tells a failure by a negative number; 0 and above pass.
 */
function check(result: number, what: string): void {
  if (result >= 0) return;
  const text = `${what}: ${FFmpegError.strerror(result)}`;
  // Its numbers are those of the system, but negative
  throw /space|quota|too large/i.test(text)
    ? new DownloadFault("disk_full", text)
    : new DownloadFault("not_mergeable", text);
}
