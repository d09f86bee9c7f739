import type { DecoderShortage } from "../../shared/channels/player.ts";
import type { TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import type { ShownSubtitles } from "../../shared/subtitles/subtitle_clock.ts";
import type { MediaError } from "./media_error.ts";
import type { AudioChoice, Medium, Quality, QualityLimit, ReadyMedium, SubtitleChoice } from "./medium.ts";

/** What happens to a medium. Nothing is told that a call of the engine's user brought about. */
export type MediaEngineListener = {
  buffering?(on: boolean): void;
  /** Start and end of each part that is there, in milliseconds. */
  buffered?(ranges: [number, number][]): void;
  ended?(): void;
  /** The browser or the viewer started or paused playback without a call. */
  playedFromOutside?(): void;
  pausedFromOutside?(): void;
  /** The origin answered 401, 403 or 410. Playback goes on for as long as there is something buffered. */
  refused?(status: number): void;
  /** Playback has ended with this; `reload` tries again. Failures of `load` are told by its promise alone. */
  failed?(error: MediaError): void;
  subtitles?(shown: ShownSubtitles): void;
  /** The film plays, but nothing can decode its sound. `message` says so to the viewer. */
  silent?(message: string): void;
};

/** One medium in one video element, whatever its format: the engine finds out how it can be played. */
export interface MediaEngine {
  readonly video: HTMLVideoElement;

  /**
   * Drops the medium before, and ends when the new one can start. It doesn't start by itself. Fails with a `MediaError`,
   * or with `Superseded` when another call took its place.
   */
  load(medium: Medium, options?: { startMs?: number }): Promise<ReadyMedium>;
  /** The same medium again, from the present position, playing on if it was to play. */
  reload(): Promise<ReadyMedium>;
  /** Frees everything that belongs to the medium. */
  unload(): Promise<void>;
  /** Also frees the element's connections. The element itself is the caller's. */
  dispose(): Promise<void>;

  /** False: the browser wants a tap first, and nothing plays. */
  play(): Promise<boolean>;
  pause(): void;
  seek(positionMs: number): void;
  readonly positionMs: number;
  /** Wall-clock time of the position, for streams that have one. */
  readonly wallClockMs: number | null;
  setSpeed(speed: number): void;
  /** 0 to 1. The device's media volume and the gain multiply it. */
  setVolume(volume: number): void;
  /** 1 and more. */
  setGain(gain: number): void;

  limitQuality(limit: QualityLimit): void;
  qualities(): Quality[];
  audioTracks(): Promise<AudioChoice[]>;
  selectAudio(index: number): Promise<void>;
  /** The tracks inside the medium. */
  subtitleTracks(): Promise<SubtitleChoice[]>;
  /** A track inside the medium, cues from elsewhere, or null for none. They come as `subtitles`. */
  showSubtitles(subtitles: number | readonly TarvixSubtitle[] | null): void;
  setSubtitleDelay(delayMs: number): void;

  /** Puts another address under the running medium: "applied", "unchanged", "unsupported", "incompatible: …" or "failed". */
  renew(url: string, headers: Readonly<Record<string, string>>): Promise<string>;
  /** A small JPEG of the picture near a position; null where there is none. */
  thumbnail(positionMs: number, width: number): Promise<Uint8Array | null>;
  /** Null when the device decodes the picture well. */
  decoderShortage(): Promise<DecoderShortage | null>;
}
