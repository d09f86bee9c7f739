import type { Packet } from "node-av/lib";
import type { Sample } from "../fragment.ts";
import type { Clock } from "../media_input.ts";

export type OutputOptions = {
  clock: Clock;
  /** The place from which on the track is wanted. */
  fromMs: number;
  /** Units of a second in which samples tell their times. */
  timescale: number;
  emit(sample: Sample): void;
};

/** Turns packets of one track, read in order from some key frame on, into samples. */
export interface TrackOutput {
  push(packet: Packet): Promise<void> | void;
  /** The pictures have got to this time. */
  passed(timeMs: number): void;
  /** The medium has ended. */
  finish(): Promise<void> | void;
  close(): void;
}

/** Decoders and filters hold so much back. */
export const heldBackMs = 500;

/** A track can't be passed on as it is from here on: it has to be encoded. */
export class NotCopyable extends Error {}
