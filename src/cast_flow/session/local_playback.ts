/** Where a film stands on this device. Times in milliseconds. */
export interface LocalPlace {
  /** Under which its place is kept; null for something that belongs to no title. */
  readonly progressId: string | null;
  /** What plays. */
  readonly address: string;
  readonly position: number;
  /** Null when unknown. */
  readonly duration: number | null;
}

/** The player on this device, as casting needs it. */
export interface LocalPlayback {
  /** Pauses it. Null when there is nothing in it. */
  handOver(): Promise<LocalPlace | null>;
  /** It has this title, and doesn't play. */
  canContinue(progressId: string): boolean;
  continueAt(positionMs: number): Promise<void>;
}
