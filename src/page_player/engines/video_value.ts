import type { TimeRange, VideoEvent } from "./video_event.ts";

/** What an engine reports of the video. Times in milliseconds. */
export interface VideoValue {
  /** Null until the source is ready; 0 for a live stream. */
  readonly duration: number | null;
  readonly position: number;
  /** Wall-clock time of the position, for streams that carry one. */
  readonly absolutePosition: Date | null;
  readonly buffered: readonly TimeRange[];
  readonly isPlaying: boolean;
  readonly isLooping: false;
  readonly isBuffering: boolean;
  /** 0 to 1. */
  readonly volume: number;
  readonly speed: number;
  /** Null while all is well. */
  readonly errorDescription: string | null;
  readonly size: { readonly width: number; readonly height: number } | null;
  readonly isPip: boolean;
  readonly castSessionAvailable: boolean;
  /** The lines and pictures of a track that the engine reads itself. */
  readonly subtitleTexts: readonly string[];
  readonly subtitleImages: readonly Uint8Array[];
}

export const freshVideoValue: VideoValue = {
  duration: null,
  position: 0,
  absolutePosition: null,
  buffered: [],
  isPlaying: false,
  isLooping: false,
  isBuffering: false,
  volume: 1,
  speed: 1,
  errorDescription: null,
  size: null,
  isPip: false,
  castSessionAvailable: false,
  subtitleTexts: [],
  subtitleImages: [],
};

/** For a failure that was noticed outside the engine. */
export function erroneousVideoValue(errorDescription: string): VideoValue {
  return { ...freshVideoValue, errorDescription };
}

/** What an event changes by itself. */
export function changeOfValue(event: VideoEvent): Partial<VideoValue> {
  switch (event.eventType) {
    case "initialized":
      return { duration: event.duration, size: event.size, errorDescription: null };
    case "bufferingUpdate":
      return { buffered: event.buffered };
    case "bufferingStart":
    case "bufferingEnd":
      return { isBuffering: event.eventType === "bufferingStart" };
    case "subtitle":
      return { subtitleTexts: event.subtitleTexts, subtitleImages: event.subtitleImages };
    case "pipStart":
    case "pipStop":
      return { isPip: event.eventType === "pipStart" };
    case "castSessionAvailable":
    case "castSessionUnavailable":
      return { castSessionAvailable: event.eventType === "castSessionAvailable" };
    default:
      return {};
  }
}
