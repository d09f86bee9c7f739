import type { ReadonlySignal } from "@preact/signals";

/** What the shared controls show and drive. Times in milliseconds. */
export interface ControlledPlayback {
  readonly isPlaying: ReadonlySignal<boolean>;
  readonly positionMs: ReadonlySignal<number>;
  readonly buffered: ReadonlySignal<readonly (readonly [number, number])[]>;
  /** 0 while it isn't known, and for a live stream. */
  readonly durationMs: number;
  /** Whether the picture can follow a drag now; it waits for the end of the drag otherwise. */
  readonly canFollow: boolean;
  play(): unknown;
  pause(): unknown;
  /** Ends when the medium has been sent there, or couldn't be; it never fails. */
  seek(positionMs: number): unknown;
  /** A small picture; null where there is none. */
  thumbnail(positionMs: number, width: number): Promise<Uint8Array | null>;
}
