import type { Packet } from "node-av/lib";

/** Turns packets of one track, read in order from some key frame on, into finished segments. */
export interface TrackOutput {
  /** The next segment to be finished. */
  readonly next: number;
  push(packet: Packet): Promise<void> | void;
  /** Other tracks have got to this time: what should have come before won't come any more. */
  passed(timeMs: number): void;
  /** The medium has ended. */
  finish(): Promise<void> | void;
  close(): void;
}

export type EmitSegment = (index: number, segment: Uint8Array) => void;
