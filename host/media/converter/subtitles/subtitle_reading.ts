import type { Packet, Stream } from "node-av/lib";
import { MediaFault } from "../../media_fault.ts";
import type { SubtitleCues, SubtitleTrack } from "../../media_info.ts";
import { streamsOf } from "../describe_tracks.ts";
import { MediaInput } from "../media_input.ts";
import type { MediaAddress } from "../messages.ts";
import { type Stretch, SubtitleLog, showsSinceMs } from "./subtitle_log.ts";

/** How far a reading for subtitles alone goes, where it has to pass over pictures and sound as well. */
const readAtOnceMs = 20_000;
/** The reading for pictures and sound may be about to come past. */
const waitForConversionMs = 1500;
const lookAgainMs = 50;

/** Told of everything that a reading comes past, whatever it reads for. */
export type SubtitleObserver = { packet(packet: Packet): void; passed(timeMs: number): void };

/** The subtitle tracks of one medium. */
export class SubtitleReading {
  readonly #address: MediaAddress;
  readonly #logs: SubtitleLog[];
  #own: MediaInput | null = null;
  #queue: Promise<unknown> = Promise.resolve();

  constructor(address: MediaAddress, input: MediaInput, tracks: readonly SubtitleTrack[]) {
    this.#address = address;
    const streams = streamsOf(input).subtitles;
    this.#logs = tracks.map(({ index, codec, bitmap }) => {
      const settings = streams[index]!.codecpar.extradata?.toString("latin1") ?? "";
      return new SubtitleLog(codec, bitmap, settings);
    });
  }

  observe(input: MediaInput, fromMs: number): SubtitleObserver {
    const streams = streamsOf(input).subtitles;
    const stretches = this.#logs.map((log) => log.begin(fromMs));
    return {
      packet: (packet) => {
        const index = streams.findIndex((stream) => stream.index === packet.streamIndex);
        if (index >= 0) store(this.#logs[index]!, stretches[index]!, packet, input, streams[index]!);
      },
      passed: (timeMs) => {
        for (const [index, log] of this.#logs.entries()) log.passed(stretches[index]!, timeMs);
      },
    };
  }

  /** `converting`: a reading for pictures and sound is under way. */
  async cues(index: number, fromMs: number, toMs: number, converting: boolean): Promise<SubtitleCues> {
    const log = this.#logs[index];
    if (log === undefined) throw new MediaFault("http_404", "no such track");
    for (let waited = 0; ; waited += lookAgainMs) {
      const found = log.cues(fromMs, toMs);
      if (found !== null) return found;
      if (!converting || !log.isExpected(fromMs) || waited >= waitForConversionMs) break;
      await new Promise((resolve) => setTimeout(resolve, lookAgainMs));
    }
    // One after the other: the next call may find what this one has read
    const read = this.#queue.then(async () => {
      const found = log.cues(fromMs, toMs);
      if (found !== null) return found;
      await this.#read(fromMs, toMs);
      return log.cues(fromMs, toMs) ?? { cues: [], untilMs: toMs };
    });
    this.#queue = read.catch(async () => {
      await this.#own?.close();
      this.#own = null;
    });
    return read;
  }

  async #read(fromMs: number, toMs: number): Promise<void> {
    this.#own ??= await MediaInput.open(this.#address);
    const input = this.#own;
    const { video, audio, subtitles } = streamsOf(input);
    // An MP4 knows the place of each line; elsewhere other packets have to show how far the reading is
    const indexed = input.format.startsWith("mov");
    const lead = indexed ? subtitles[0]! : (video[0] ?? audio[0] ?? subtitles[0]!);
    input.keepOnly(indexed ? subtitles : [lead, ...subtitles]);
    const startMs = Math.max(0, fromMs - showsSinceMs);
    await input.seek(lead, startMs);
    const observer = this.observe(input, startMs);
    const endMs = indexed ? toMs : Math.min(toMs, fromMs + readAtOnceMs);
    for (;;) {
      const packet = await input.read();
      if (packet === null) return observer.passed(Number.POSITIVE_INFINITY);
      observer.packet(packet);
      const stream = input.streams[packet.streamIndex]!;
      const timeMs = input.timeOf(packet.dts, stream) ?? input.timeOf(packet.pts, stream);
      if (timeMs === null || (!indexed && stream.index !== lead.index)) continue;
      observer.passed(timeMs);
      if (timeMs >= endMs) return;
    }
  }
}

function store(log: SubtitleLog, stretch: Stretch, packet: Packet, input: MediaInput, stream: Stream): void {
  const timeMs = input.timeOf(packet.pts, stream);
  if (timeMs === null || packet.data === null) return;
  const { num, den } = stream.timeBase;
  const durationMs = (Number(packet.duration) * num * 1000) / den;
  log.add(stretch, { timeMs, durationMs, data: Buffer.from(packet.data) });
}
