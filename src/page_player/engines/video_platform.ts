import type { ComponentChild } from "preact";
import type { TarvixNetworkBufferingConfiguration } from "../../player_kit/sources/buffering.ts";
import type { AudioTrackMap, SubtitleTrackMap } from "../../shared/channels/player.ts";
import type { VideoFit } from "../configuration/player_configuration.ts";
import type { DataSource, TrackParameters } from "./engine_source.ts";
import type { VideoEvent } from "./video_event.ts";

export interface VideoEventListener {
  event(event: VideoEvent): void;
  /** Playback has failed. */
  error(error: unknown): void;
}

/** An engine that plays, each of its players under an id. Times in milliseconds. */
export interface VideoPlatform {
  /** Once, before the first player. */
  init(): Promise<void>;
  create(buffering: TarvixNetworkBufferingConfiguration): Promise<number | null>;
  /** Ends when the player accepted the source; the event "initialized" tells when it is ready. */
  setDataSource(textureId: number, source: DataSource): Promise<void>;
  videoEventsFor(textureId: number, listener: VideoEventListener): () => void;
  setLooping(textureId: number, looping: false): Promise<void>;
  play(textureId: number): Promise<void>;
  pause(textureId: number): Promise<void>;
  setVolume(textureId: number, volume: number): Promise<void>;
  /** May fail: the speed then stays. */
  setSpeed(textureId: number, speed: number): Promise<void>;
  seekTo(textureId: number, position: number): Promise<void>;
  getPosition(textureId: number): Promise<number>;
  getAbsolutePosition(textureId: number): Promise<Date | null>;
  setTrackParameters(textureId: number, limits: TrackParameters): Promise<void>;
  setAudioTrack(textureId: number, name: string | null, index: number | null): Promise<void>;
  setSubtitleTrack(textureId: number, name: string | null, index: number): Promise<void>;
  setSubtitleDelay(textureId: number, delay: number): Promise<void>;
  getAudioTracks(textureId: number): Promise<readonly AudioTrackMap[] | null>;
  getSubtitleTracks(textureId: number): Promise<readonly SubtitleTrackMap[] | null>;
  isPictureInPictureSupported(textureId: number): Promise<boolean>;
  enablePictureInPicture(textureId: number): Promise<void>;
  enableCast(textureId: number): Promise<void>;
  disableCast(textureId: number): Promise<void>;
  /** Loads and plays the same source again. False: this engine can't. */
  retrySource(textureId: number): Promise<boolean>;
  /** "applied", "unchanged", "unsupported", "incompatible" and a reason, or anything else for a failure. */
  renewDataSource(textureId: number, url: string, headers: ReadonlyMap<string, string>): Promise<string>;
  dispose(textureId: number): Promise<void>;
  /** Shows the picture, filling its box. */
  buildView(textureId: number): ComponentChild;
  /**
   * Only of an engine whose players live in their views: the view is to be shown before anything is opened, and fits the
   * picture into its box itself. Never fails.
   */
  applyVideoFit?(textureId: number, fit: VideoFit): Promise<void>;
}
