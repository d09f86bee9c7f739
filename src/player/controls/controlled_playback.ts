import type { ReadonlySignal } from "@preact/signals";

/** What the shared controls show and drive. Times in milliseconds. */
export interface ControlledPlayback {
  readonly isPlaying: ReadonlySignal<boolean>;
  readonly positionMs: ReadonlySignal<number>;
  readonly buffered: ReadonlySignal<readonly (readonly [number, number])[]>;
  /** 0 while it isn't known, and for a live stream. */
  readonly durationMs: number;
  /** The picture of the last seek isn't there yet. */
  readonly isSeeking: boolean;
  play(): unknown;
  pause(): unknown;
  seek(positionMs: number): unknown;
  /** A small picture; null where there is none. */
  thumbnail(positionMs: number, width: number): Promise<Uint8Array | null>;
}
