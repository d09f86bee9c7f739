import { AV_CODEC_ID_MPEG4 } from "node-av/constants";
import type { Packet, Stream } from "node-av/lib";
import { MediaFault } from "../media_fault.ts";
import { streamsOf } from "./describe_tracks.ts";
import { type Clock, MediaInput } from "./media_input.ts";
import type { MediaAddress } from "./messages.ts";
import { PacketOrder } from "./packet_order.ts";
import type { SubtitleObserver, SubtitleReading } from "./subtitles/subtitle_reading.ts";

/** Containers round times to milliseconds, and indexes name the time of a key frame, not of its first shown picture. */
const roundingMs = 8;
/** Decoders of sound need a little of what comes before. */
const soundBeforeMs = 100;
/** These have no index and end up anywhere near a place. */
const seeksRoughly = /^(mpeg|hls|dash)/;
const firstStepBackMs = 2500;
/** Sound may be stored this much later than its pictures. */
const latestSoundMs = 3000;
/** All sound of a segment may come after all its pictures. */
const inSegments = /^(hls|dash)/;
const longestSegmentMs = 15_000;
/** In place of a picture that came with the one before; after a key frame it is told to be another one. */
const largestPlaceholderBytes = 8;
/** Lengths told by containers are not exact. */
const mostMissingMs = 8000;
/** These tell their length at their beginning, where it stays when the rest is cut off. */
const tellsLength = /^(matroska|mov|avi|asf)/;

/** Sound and pictures that lie further apart are of two clocks. */
const largestStepBackMs = 20_000;
/** A clock that went back may seem to go on a day later: the times in a transport stream begin again after that long. */
const largestStepMs = 600_000;

/** Chooses what is read. The first stream leads: reading begins at its key frames. */
type Choice = (input: MediaInput) => Stream[];

/** Reads a medium from any place on. */
export class FilmReader {
  readonly #address: MediaAddress;
  readonly #subtitles: SubtitleReading;
  #input: MediaInput;
  #choose: Choice = () => [];
  #streams: Stream[] = [];
  #clocks = new Map<number, Clock>();
  #observer: SubtitleObserver | null = null;
  #isAtStart = true;
  /** So much before the wanted place the search begins, since not every container has an index: what was needed last. */
  #earlierMs = 0;
  #order = new PacketOrder([], 0);
  #hasEnded = false;
  /** The latest packet, also when it wasn't wanted: sound may go on long after the last picture. */
  #reachedMs = 0;
  /** It has to be opened anew. */
  #isBroken = false;

  constructor(address: MediaAddress, input: MediaInput, subtitles: SubtitleReading) {
    this.#address = address;
    this.#input = input;
    this.#subtitles = subtitles;
    if (seeksRoughly.test(input.format)) this.#earlierMs = firstStepBackMs;
  }

  get input(): MediaInput {
    return this.#input;
  }

  /** Reads to the place: the next packets will be those from the last key frame on. */
  async to(placeMs: number, choose: Choice): Promise<void> {
    this.#choose = choose;
    if (this.#isBroken) await this.#reopen(placeMs);
    this.#begin(placeMs);
    try {
      while (!(await this.#gather(placeMs, await this.#seekBefore(placeMs)))) {
        this.#earlierMs = Math.max(firstStepBackMs, this.#earlierMs * 4);
      }
    } catch (error) {
      this.#isBroken = true;
      throw error;
    }
  }

  #begin(placeMs: number): void {
    this.#streams = this.#choose(this.#input);
    this.#clocks = new Map(this.#streams.map((stream) => [stream.index, this.#input.clockOf(stream)]));
    this.#input.keepOnly([...this.#streams, ...streamsOf(this.#input).subtitles]);
    this.#reachedMs = 0;
    this.#hasEnded = false;
    this.#order.clear();
    const delayMs = inSegments.test(this.#input.format) ? longestSegmentMs : latestSoundMs;
    this.#order = new PacketOrder(
      this.#streams.map(({ index }) => index),
      delayMs,
    );
    this.#observer = this.#subtitles.observe(this.#input, placeMs);
  }

  /** True when the reading now begins at the very start. */
  async #seekBefore(placeMs: number): Promise<boolean> {
    const startMs = placeMs === 0 ? 0 : Math.max(0, placeMs + roundingMs - this.#earlierMs);
    if (startMs === 0 && this.#isAtStart) return true;
    try {
      await this.#input.seek(this.#streams[0]!, startMs);
      return startMs === 0;
    } catch {
      await this.#beginAnew(placeMs);
      return true;
    }
  }

  /** Some media can only be read from their beginning on. */
  async #beginAnew(placeMs: number): Promise<void> {
    await this.#reopen(placeMs);
    this.#begin(placeMs);
  }

  /** The next packet, which is the caller's then; null at the end. */
  async next(): Promise<Packet | null> {
    for (;;) {
      const next = this.#order.take(this.#hasEnded);
      if (next !== null || this.#hasEnded) return next;
      try {
        const reachedMs = this.#reachedMs;
        const packet = await this.#read();
        if (packet !== null && this.#beginsAnew(packet, reachedMs))
          throw new MediaFault("unreachable", "another clock");
        if (packet !== null) this.#pass(packet);
        else if (this.#isCutShort()) throw new MediaFault("damaged", "ends too early");
        else this.#hasEnded = true;
      } catch (error) {
        this.#isBroken = true;
        throw error;
      }
    }
  }

  /** False when the reading has begun after the key frame that is needed. */
  async #gather(placeMs: number, isWholeWay: boolean): Promise<boolean> {
    const { index: lead, codecpar } = this.#streams[0]!;
    const smallestKey = codecpar.codecId === AV_CODEC_ID_MPEG4 ? largestPlaceholderBytes + 1 : 0;
    let hasKey = false;
    let packet = await this.#read();
    if (packet === null && isWholeWay) {
      // It has passed over the way back without a word
      await this.#beginAnew(placeMs);
      packet = await this.#read();
    }
    for (; ; packet = await this.#read()) {
      if (packet === null) return hasKey || isWholeWay;
      const timeMs = this.#timeOf(packet, "pts");
      if (timeMs === null) continue;
      const isLead = packet.streamIndex === lead;
      if (isLead && packet.isKeyframe && packet.size >= smallestKey) {
        const isInTime = timeMs <= placeMs + roundingMs;
        if (!isInTime && !hasKey && !isWholeWay) {
          this.#order.clear();
          return false;
        }
        if (isInTime) this.#order.clear(lead);
        hasKey = true;
      }
      if (isLead ? hasKey : timeMs >= placeMs - soundBeforeMs) this.#pass(packet);
      if (isLead && hasKey && timeMs >= placeMs) return true;
    }
  }

  async #reopen(placeMs: number): Promise<void> {
    const { beginning } = this.#input;
    await this.#input.close();
    this.#input = await MediaInput.open(this.#address);
    if (beginning !== null) await this.#input.lookAtBeginning(beginning, placeMs);
    this.#isBroken = false;
    this.#isAtStart = true;
  }

  #pass(packet: Packet): void {
    const timeMs = this.#timeOf(packet, "dts");
    if (timeMs === null) return;
    if (packet.streamIndex === this.#streams[0]!.index) this.#observer?.passed(timeMs);
    this.#order.add(packet.clone()!, timeMs);
  }

  /** The next packet of the chosen streams. Those of subtitles are kept on the way. */
  async #read(): Promise<Packet | null> {
    this.#isAtStart = false;
    for (;;) {
      const packet = await this.#input.read();
      if (packet === null) return null;
      if (this.#clocks.has(packet.streamIndex)) {
        this.#reachedMs = Math.max(this.#reachedMs, this.#timeOf(packet, "dts") ?? 0);
        return packet;
      }
      this.#observer?.packet(packet);
    }
  }

  #timeOf({ streamIndex, pts, dts }: Packet, first: "pts" | "dts"): number | null {
    const clock = this.#clocks.get(streamIndex)!;
    return first === "pts" ? (clock(pts) ?? clock(dts)) : (clock(dts) ?? clock(pts));
  }

  /** A broadcast that broke off may count from 0 when it comes again. What follows would be late for ever. */
  #beginsAnew(packet: Packet, reachedMs: number): boolean {
    if (this.#input.beginning === null) return false;
    const stepMs = (this.#timeOf(packet, "dts") ?? reachedMs) - reachedMs;
    return stepMs < -largestStepBackMs || stepMs > largestStepMs;
  }

  #isCutShort(): boolean {
    const { format, durationMs } = this.#input;
    return tellsLength.test(format) && durationMs - this.#reachedMs > mostMissingMs;
  }
}
