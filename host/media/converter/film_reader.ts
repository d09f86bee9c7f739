import { setTimeout as wait } from "node:timers/promises";
import type { Packet, Stream } from "node-av/lib";
import { MediaFault } from "../media_fault.ts";
import { MediaInput } from "./media_input.ts";
import type { SubtitleObserver, SubtitleReading } from "./subtitles/subtitle_reading.ts";

/** Containers round times to milliseconds, and indexes name the time of a key frame, not of its first shown picture. */
const ROUNDING_MS = 8;
/** Decoders of sound need a little of what comes before. */
const SOUND_BEFORE_MS = 100;
/** These have no index and end up anywhere near a place. */
const SEEKS_ROUGHLY = /^mpeg/;
const FIRST_STEP_BACK_MS = 2500;
const RECONNECT_MS = 1000;
/** Lengths told by containers are not exact. */
const MOST_MISSING_MS = 8000;
/** These tell their length at their beginning, where it stays when the rest is cut off. */
const TELLS_LENGTH = /^(matroska|mov|avi|asf)/;

/** Chooses what is read. The first stream leads: reading begins at its key frames. */
type Choice = (input: MediaInput) => Stream[];

/** Reads a medium from any place on, and goes on where it was when the line has been gone. */
export class FilmReader {
  readonly #address: string;
  readonly #subtitles: SubtitleReading;
  #input: MediaInput;
  #choose: Choice = () => [];
  #streams: Stream[] = [];
  #observer: SubtitleObserver | null = null;
  #isAtStart = true;
  /** So much before the wanted place the search begins, since not every container has an index: what was needed last. */
  #earlierMs = 0;
  /** The latest packet of each stream, and up to where it has been read already when the line was gone. */
  readonly #latestMs = new Map<number, number>();
  readonly #repeatedMs = new Map<number, number>();
  /** It has to be opened anew, and how often that has led nowhere. */
  #isBroken = false;
  #vainAttempts = 0;

  constructor(address: string, input: MediaInput, subtitles: SubtitleReading) {
    this.#address = address;
    this.#input = input;
    this.#subtitles = subtitles;
    if (SEEKS_ROUGHLY.test(input.format)) this.#earlierMs = FIRST_STEP_BACK_MS;
  }

  get input(): MediaInput {
    return this.#input;
  }

  /** Reads to the place, and answers what there is from the last key frame on. The packets are the caller's. */
  async to(placeMs: number, choose: Choice): Promise<Packet[]> {
    this.#choose = choose;
    if (this.#isBroken) await this.#reopen();
    this.#begin(placeMs);
    try {
      for (;;) {
        const packets = await this.#gather(placeMs, await this.#seekBefore(placeMs));
        if (packets !== null) return packets;
        this.#earlierMs = Math.max(FIRST_STEP_BACK_MS, this.#earlierMs * 4);
      }
    } catch (error) {
      this.#isBroken = true;
      throw error;
    }
  }

  #begin(placeMs: number): void {
    this.#streams = this.#choose(this.#input);
    this.#latestMs.clear();
    this.#repeatedMs.clear();
    this.#observer = this.#subtitles.observe(this.#input, placeMs);
  }

  /** True when the reading now begins at the very start. */
  async #seekBefore(placeMs: number): Promise<boolean> {
    const startMs = placeMs === 0 ? 0 : Math.max(0, placeMs + ROUNDING_MS - this.#earlierMs);
    if (startMs === 0 && this.#isAtStart) {
      this.#isAtStart = false;
      return true;
    }
    try {
      await this.#input.seek(this.#streams[0]!, startMs);
      return startMs === 0;
    } catch {
      // Some media can only be read from their beginning on
      await this.#reopen();
      this.#begin(placeMs);
      this.#isAtStart = false;
      return true;
    }
  }

  /** The next packet, valid until the next call. "later": the line is gone, but may come back. */
  async next(): Promise<Packet | "end" | "later"> {
    for (;;) {
      try {
        if (this.#isBroken) await this.#goOn();
        const packet = await this.#input.read();
        if (packet === null) {
          // Some containers take a lost line for the end
          if (!this.#isCutShort()) return "end";
          throw new MediaFault("damaged", "ends too early");
        }
        if (this.#pass(packet)) return packet;
      } catch (error) {
        this.#isBroken = true;
        if (this.#vainAttempts > 1) throw error;
        return "later";
      }
    }
  }

  /** Null when the reading has begun after the key frame that is needed. */
  async #gather(placeMs: number, isWholeWay: boolean): Promise<Packet[] | null> {
    const lead = this.#streams[0]!.index;
    let kept: Packet[] = [];
    let hasKey = false;
    for (;;) {
      const packet = await this.#input.read();
      if (packet === null) return kept;
      const timeMs = this.#timeOf(packet, "pts");
      if (timeMs === null) continue;
      if (packet.streamIndex === lead && packet.isKeyframe) {
        const isInTime = timeMs <= placeMs + ROUNDING_MS;
        if (!isInTime && !hasKey && !isWholeWay) {
          free(kept);
          return null;
        }
        if (isInTime) {
          const [pictures, sounds] = [true, false].map((isLead) =>
            kept.filter(({ streamIndex }) => (streamIndex === lead) === isLead),
          );
          free(pictures!);
          kept = sounds!;
        }
        hasKey = true;
      }
      this.#pass(packet);
      const isWanted = packet.streamIndex === lead ? hasKey : timeMs >= placeMs - SOUND_BEFORE_MS;
      if (isWanted) kept.push(packet.clone()!);
      if (packet.streamIndex === lead && hasKey && timeMs >= placeMs) return kept;
    }
  }

  /** Opens the medium anew and goes to where the reading was. */
  async #goOn(): Promise<void> {
    try {
      await this.#reopen();
    } catch {
      await wait(RECONNECT_MS);
      throw new MediaFault("unreachable");
    }
    this.#vainAttempts++;
    this.#streams = this.#choose(this.#input);
    const reachedMs = Math.min(...this.#latestMs.values());
    this.#observer = this.#subtitles.observe(this.#input, reachedMs);
    for (const [index, timeMs] of this.#latestMs) this.#repeatedMs.set(index, timeMs);
    const beforeMs = Math.max(0, reachedMs - FIRST_STEP_BACK_MS);
    // What has no end can't be sought in
    if (Number.isFinite(beforeMs)) await this.#input.seek(this.#streams[0]!, beforeMs).catch(() => {});
    this.#isAtStart = false;
  }

  async #reopen(): Promise<void> {
    await this.#input.close();
    this.#input = await MediaInput.open(this.#address);
    this.#isBroken = false;
    this.#isAtStart = true;
  }

  /** False for what isn't in use, and for what was read before the line was gone. */
  #pass(packet: Packet): boolean {
    const { streamIndex } = packet;
    const timeMs = this.#timeOf(packet, "dts");
    if (timeMs === null || timeMs <= (this.#repeatedMs.get(streamIndex) ?? Number.NEGATIVE_INFINITY)) return false;
    this.#latestMs.set(streamIndex, timeMs);
    this.#vainAttempts = 0;
    if (streamIndex === this.#streams[0]!.index) this.#observer?.passed(timeMs);
    return true;
  }

  /** Null for packets that aren't in use. Those of subtitles are kept on the way. */
  #timeOf(packet: Packet, first: "pts" | "dts"): number | null {
    const stream = this.#streams.find(({ index }) => index === packet.streamIndex);
    if (stream === undefined) {
      this.#observer?.packet(packet);
      return null;
    }
    const { pts, dts } = packet;
    const clock = this.#input.clockOf(stream);
    return first === "pts" ? (clock(pts) ?? clock(dts)) : (clock(dts) ?? clock(pts));
  }

  #isCutShort(): boolean {
    const { format, durationMs } = this.#input;
    const reachedMs = this.#latestMs.get(this.#streams[0]!.index) ?? 0;
    return TELLS_LENGTH.test(format) && durationMs - reachedMs > MOST_MISSING_MS;
  }
}

export function free(packets: readonly Packet[]): void {
  for (const packet of packets) packet.free();
}
