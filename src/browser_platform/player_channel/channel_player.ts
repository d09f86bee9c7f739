/*
 * Lets channel calls drive one video element and its media engine, and turns what the engine, the
 * media keys and the picture-in-picture window report into events in one queue. Setting a source
 * returns at once, and its outcome follows as an "initialized" event or an error. Each load takes
 * a new number, and an outcome that arrives under an old number is ignored. The key of the source
 * set last is added to each event as it is sent.
 */
import type { MediaVolume } from "../../platform/media_volume.ts";
import type { DataSourceMap, PlayerEvent } from "../../shared/channels/player.ts";
import { PlatformError } from "../../shared/host_protocol/index.ts";
import { showToast } from "../../ui_kit/index.ts";
import type { MediaEngine } from "../media_engine/media_engine.ts";
import { MediaError } from "../media_engine/media_error.ts";
import { hearMediaKeys } from "../media_engine/media_keys.ts";
import type { MediaServiceClient } from "../media_engine/media_service_client.ts";
import type { ReadyMedium } from "../media_engine/medium.ts";
import { canShowInPicture, hearPictureInPicture, leavePictureInPicture } from "../media_engine/picture_in_picture.ts";
import { createMediaEngine } from "../media_engine/video_element_engine.ts";
import { EventQueue } from "./event_queue.ts";
import { mediumOf } from "./medium_of_source.ts";
import { chooseTrack } from "./track_choice.ts";

export type ChannelPlayerOptions = { service: MediaServiceClient; volume: MediaVolume; bufferMs: number };

/** The application hears of a decoder only once its own load has returned. */
const shortageDelayMs = 500;

type TrackRequest = { index?: number | null; name?: string | null };

/** One player behind the player channel. */
export class ChannelPlayer {
  readonly video = document.createElement("video");
  readonly events = new EventQueue();
  readonly #engine: MediaEngine;
  readonly #service: MediaServiceClient;
  #key: string | null = null;
  /**
   * Number of the newest load; raising it makes the outcome of earlier ones stale.
   */
  #load = 0;
  #releaseKeys = () => {};

  constructor(options: ChannelPlayerOptions) {
    const { video } = this;
    this.#service = options.service;
    video.playsInline = true;
    video.style.cssText = "display: block; width: 100%; height: 100%; object-fit: fill";
    this.#engine = createMediaEngine({
      ...options,
      video,
      listener: {
        buffering: (on) => this.#send({ event: on ? "bufferingStart" : "bufferingEnd" }),
        buffered: (values) => this.#send({ event: "bufferingUpdate", values }),
        ended: () => this.#send({ event: "completed" }),
        playedFromOutside: () => this.#send({ event: "play" }),
        pausedFromOutside: () => this.#send({ event: "pause" }),
        refused: () => this.#send({ event: "sourceAuthFailure" }),
        failed: (error) => this.#fail(error),
        silent: showToast,
        subtitles: ({ texts, pictures }) =>
          this.#send({ event: "subtitle", texts, images: pictures.map(({ png }) => png) }),
      },
    });
    hearPictureInPicture(video, {
      started: () => this.#send({ event: "pipStart" }),
      stopped: () => this.#send({ event: "pipStop" }),
    });
  }

  /** Returns once the source is accepted; readiness and failure are events. */
  setDataSource(source: DataSourceMap): void {
    // Comes first because it throws when the source has no address: the key, gain and media keys
    // of the previous source are then still in place.
    const medium = mediumOf(source);
    this.#key = source.key;
    this.#engine.setGain(source.boostAudioProcessorLevel);
    this.#engine.setSpeed(1);
    // Ends the hold of the previous source on the media keys before the new one takes them; the
    // first time this is the empty function.
    this.#releaseKeys();
    this.#releaseKeys = hearMediaKeys({
      service: this.#service,
      video: this.video,
      title: source.title,
      author: source.author,
      artwork: source.imageUrl,
      play: () => this.#send({ event: "play" }),
      pause: () => this.#send({ event: "pause" }),
      seek: (position) => this.#send({ event: "seek", position }),
    });
    // Not awaited, so the call returns before loading ends. Without an initial position the load
    // starts at 0 ms.
    void this.#announce(this.#engine.load(medium, { startMs: source.initialPosition ?? 0 }));
  }

  retry(): void {
    void this.#engine.play();
    void this.#announce(this.#engine.reload());
  }

  async play(): Promise<void> {
    // A false result isn't an error for the caller: the call still succeeds, and a pause event
    // follows it.
    if (await this.#engine.play()) return;
    // The answer to the call goes first
    setTimeout(() => this.#send({ event: "pause" }));
  }

  pause(): void {
    this.#engine.pause();
  }

  seek(positionMs: number): void {
    this.#engine.seek(positionMs);
  }

  get positionMs(): number {
    return this.#engine.positionMs;
  }

  get wallClockMs(): number | null {
    return this.#engine.wallClockMs;
  }

  setVolume(volume: number): void {
    this.#engine.setVolume(volume);
  }

  setSpeed(speed: number): void {
    try {
      this.#engine.setSpeed(speed);
    } catch (error) {
      throw new PlatformError("unsupported_speed", (error as Error).message);
    }
  }

  limitQuality(width: number | null, height: number | null, bitrate: number | null): void {
    this.#engine.limitQuality({ width, height, bitrate });
  }

  audioTracks() {
    return this.#engine.audioTracks();
  }

  subtitleTracks() {
    return this.#engine.subtitleTracks();
  }

  async setAudioTrack(request: TrackRequest): Promise<void> {
    const track = chooseTrack(await this.#engine.audioTracks(), request);
    if (track) await this.#engine.selectAudio(track.index);
  }

  async setSubtitleTrack(request: TrackRequest): Promise<void> {
    const track = chooseTrack(await this.#engine.subtitleTracks(), request);
    // Without a match the engine is given null, whereas the audio counterpart then leaves the
    // current track alone. `??` lets index 0 through as a valid track.
    this.#engine.showSubtitles(track?.index ?? null);
  }

  setSubtitleDelay(delayMs: number): void {
    this.#engine.setSubtitleDelay(delayMs);
  }

  canShowInPicture(): boolean {
    return canShowInPicture(this.video);
  }

  async showInPicture(): Promise<void> {
    try {
      await this.video.requestPictureInPicture();
    } catch (error) {
      throw new PlatformError("pip_refused", (error as Error).message);
    }
  }

  renew(url: string, headers: Readonly<Record<string, string>>): Promise<string> {
    return this.#engine.renew(url, headers);
  }

  async dispose(): Promise<void> {
    // Makes a load that is still under way stale, so that nothing is announced for it after
    // disposal.
    this.#load++;
    this.#releaseKeys();
    await leavePictureInPicture(this.video);
    await this.#engine.dispose();
    this.video.remove();
  }

  async #announce(loading: Promise<ReadyMedium>): Promise<void> {
    // If load 1 is still pending when load 2 begins, `#load` becomes 2; when load 1 then settles,
    // 1 !== 2 and it sends neither "initialized" nor an error.
    const load = ++this.#load;
    try {
      const { durationMs, width, height } = await loading;
      if (load !== this.#load) return;
      this.#send({ event: "initialized", duration: durationMs, width, height });
    } catch (error) {
      if (load === this.#load && error instanceof MediaError) this.#fail(error);
      return;
    }
    const shortage = await this.#engine.decoderShortage();
    if (shortage === null) return;
    await new Promise((resolve) => setTimeout(resolve, shortageDelayMs));
    // Checked again because another source may have been set, or the player disposed, during the
    // two waits above.
    if (load === this.#load) this.#send({ event: "hardwareDecoderUnsupported", ...shortage });
  }

  #fail(error: MediaError): void {
    this.events.sendError(platformErrorOf(error));
  }

  #send(event: PlayerEvent): void {
    this.events.send({ ...event, key: this.#key });
  }
}

function platformErrorOf({ codeName, message, httpStatus }: MediaError): PlatformError {
  // Without an HTTP status the details are null as a whole, not an object with an empty field.
  return new PlatformError(codeName, message, httpStatus === null ? null : { httpStatus });
}
