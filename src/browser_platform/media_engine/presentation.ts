import type { CueSource } from "../../shared/subtitles/cue_source.ts";
import type { MediaError } from "./media_error.ts";
import type { AudioChoice, Quality, QualityLimit, SubtitleChoice } from "./medium.ts";

/** One way to get a medium into the video element. */
export interface Presentation {
  /** Ends when size and duration are known. */
  open(startMs: number): Promise<void>;
  close(): Promise<void>;
  /** What only a stream with renditions of its own has; null for a file. */
  readonly stream: StreamControls | null;
}

export interface StreamControls {
  readonly isLive: boolean;
  readonly wallClockMs: number | null;
  /** Goes up while a part of the stream is arriving, however slowly. */
  readonly received: number;
  limitQuality(limit: QualityLimit): void;
  qualities(): Quality[];
  audioTracks(): AudioChoice[];
  selectAudio(index: number): void;
  subtitleTracks(): SubtitleChoice[];
  subtitles(index: number): CueSource;
}

/** Told when a presentation that had opened breaks off. */
export type OnBroken = (error: MediaError) => void;
