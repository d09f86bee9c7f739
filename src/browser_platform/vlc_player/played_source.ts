/*
 * Plays one source in a video element made for it and turns what the media engine tells into
 * complete player events. The constructor wires the engine's listener and the media keys; open()
 * then loads the source. Calls from above and news from the engine meet in a few fields, chiefly
 * #phase and #isPlaying, from which the reported state is derived. Changes of phase, of playing
 * and of the buffer end in #report(). An instance keeps its source for life, so another film needs
 * another instance, and close() must end this one.
 */
import type { MediaVolume } from "../../platform/media_volume.ts";
import type {
  VlcMediaInfoMap,
  VlcPlaybackState,
  VlcPlayerEvent,
  VlcSourceMap,
  VlcTrackInfoMap,
  VlcTrackMap,
} from "../../shared/channels/vlc_player.ts";
import type { ShownSubtitles } from "../../shared/subtitles/subtitle_clock.ts";
import type { MediaEngine } from "../media_engine/media_engine.ts";
import { MediaError } from "../media_engine/media_error.ts";
import { hearMediaKeys } from "../media_engine/media_keys.ts";
import type { MediaServiceClient } from "../media_engine/media_service_client.ts";
import type { ReadyMedium } from "../media_engine/medium.ts";
import { createMediaEngine } from "../media_engine/video_element_engine.ts";
import { readSourceOptions, type SourceOptions } from "./source_options.ts";
import { subtitleName } from "./subtitle_name.ts";

export type PlayedSourceOptions = {
  source: VlcSourceMap;
  service: MediaServiceClient;
  volume: MediaVolume;
  tell(event: VlcPlayerEvent): void;
  show(subtitles: ShownSubtitles): void;
};

/** What a viewer set, whatever plays. */
export type PlaybackSettings = { volumePercent: number; speed: number; subtitleDelayMs: number };

/** The engine is asked for a jump to where it is after each choice of a track; this near it would only interrupt. */
const sameMomentMs = 1000;

const unknownTrack: Omit<VlcTrackInfoMap, "id" | "type"> = {
  codec: null,
  language: null,
  bitrate: null,
  width: null,
  height: null,
  channels: null,
  sampleRate: null,
};

/**
 * Buffering, playing and paused are told apart only within "open"; the other phases are reported
 * under their own names.
 */
type Phase = "opening" | "open" | "stopped" | "ended" | "error";

/** One source in an element of its own, from its opening to its end. */
export class PlayedSource {
  readonly video = document.createElement("video");
  readonly #source: VlcSourceMap;
  readonly #options: SourceOptions;
  readonly #engine: MediaEngine;
  readonly #tell: PlayedSourceOptions["tell"];
  readonly #releaseKeys: () => void;
  #phase: Phase = "opening";
  /**
   * Zeros mean "not known". A duration of 0 makes the source not seekable, and live once it is
   * ready; a width of 0 keeps videoSize out of the events.
   */
  #ready: ReadyMedium = { durationMs: 0, width: 0, height: 0 };
  /**
   * The wish to play, which may run ahead of the engine: it starts as autoPlay, before anything is
   * loaded.
   */
  #isPlaying: boolean;
  #isBuffering = false;
  #buffered: readonly [startMs: number, endMs: number][] = [];
  #error: VlcPlayerEvent["error"];

  constructor({ source, service, volume, tell, show }: PlayedSourceOptions) {
    const { video } = this;
    video.playsInline = true;
    video.disablePictureInPicture = true;
    video.style.cssText = "display: block; width: 100%; height: 100%";
    video.addEventListener("timeupdate", () => this.#report());
    this.#source = source;
    this.#options = readSourceOptions(source.mediaOptions ?? []);
    this.#isPlaying = source.autoPlay;
    this.#tell = tell;
    this.#engine = createMediaEngine({
      service,
      video,
      volume,
      bufferMs: this.#options.bufferMs,
      listener: {
        // Kept apart from #isPlaying, so that the state goes back to playing or paused by itself
        // when the waiting is over.
        buffering: (on) => {
          this.#isBuffering = on;
          this.#report();
        },
        buffered: (ranges) => {
          this.#buffered = ranges;
          this.#report();
        },
        // The engine isn't called from here; the flag just follows what has already happened to
        // the element.
        playedFromOutside: () => this.#setPlaying(true),
        pausedFromOutside: () => this.#setPlaying(false),
        ended: () => this.#enter("ended"),
        failed: (error) => this.#fail(error),
        subtitles: show,
      },
    });
    const { title = null, artworkUri: artwork = null } = source;
    this.#releaseKeys = hearMediaKeys({
      service,
      video,
      title,
      artwork,
      play: () => void this.play(),
      pause: () => this.pause(),
      seek: (positionMs) => this.seek(positionMs),
    });
  }

  /** Plays at once when the source says so. A failure is told as an event. */
  async open(): Promise<void> {
    const { uri: url, httpHeaders: headers, startPosition: startMs = 0 } = this.#source;
    this.#report();
    try {
      this.#ready = await this.#engine.load({ url, headers, format: this.#options.format }, { startMs });
    } catch (error) {
      // Only a MediaError has the code name and HTTP status that #fail() passes on. After any
      // other error the phase stays as it is, and the promise still resolves.
      if (error instanceof MediaError) this.#fail(error);
      return;
    }
    this.#engine.limitQuality(this.#options.limit);
    this.#enter("open");
    // Read after the load, so a play() or pause() that came in meanwhile counts: with autoPlay and
    // a pause during the opening, the film stays paused.
    if (this.#isPlaying) await this.play();
  }

  async play(): Promise<void> {
    this.#setPlaying(true);
    // There is nothing to start yet. The wish is noted, and open() calls this method again once
    // the load is done.
    if (this.#phase === "opening") return;
    // Without this the state would go on saying "ended" while the film plays again.
    if (this.#phase === "ended") this.#enter("open");
    // The flag was set before the engine had agreed; a refusal takes it back, and the state
    // returns to paused.
    if (!(await this.#engine.play())) this.#setPlaying(false);
  }

  pause(): void {
    this.#engine.pause();
    this.#setPlaying(false);
  }

  async stop(): Promise<void> {
    // The phase changes before the wait, so "stopped" and position 0 are told while the engine is
    // still unloading.
    this.#enter("stopped");
    await this.#engine.unload();
  }

  seek(positionMs: number): void {
    // While playing at 60,000 ms, a jump to 60,400 is dropped and one to 61,000 is made, as the
    // distance must be below 1000. While paused, small steps count too and go through.
    const isThere = this.#isPlaying && Math.abs(positionMs - this.#engine.positionMs) < sameMomentMs;
    if (!isThere) this.#engine.seek(positionMs);
  }

  apply({ volumePercent, speed, subtitleDelayMs }: PlaybackSettings): void {
    // One percentage feeds two controls: 50 gives volume 0.5 and gain 1, 150 gives volume 1 and
    // gain 1.5.
    this.#engine.setVolume(Math.min(1, volumePercent / 100));
    this.#engine.setGain(Math.max(1, volumePercent / 100));
    this.#engine.setSpeed(speed);
    this.#engine.setSubtitleDelay(subtitleDelayMs);
  }

  async audioTracks(): Promise<VlcTrackMap[]> {
    // The engine's index serves as the id, which comes back through selectAudio().
    return (await this.#engine.audioTracks()).map(({ index, label, language }) => ({
      id: index,
      name: label,
      language,
    }));
  }

  async subtitleTracks(): Promise<VlcTrackMap[]> {
    return (await this.#engine.subtitleTracks()).map((track) => {
      return { id: track.index, name: subtitleName(track), language: track.language };
    });
  }

  selectAudio(id: number): Promise<void> {
    return this.#engine.selectAudio(id);
  }

  /** Null: none. */
  showSubtitles(id: number | null): void {
    this.#engine.showSubtitles(id);
  }

  /** The best rendition that may play; null: as the source's options say. */
  limitTo(id: number | null): void {
    // The id is a place in the engine's list of qualities, the same number that mediaInfo() gives
    // a video track. An id without a rendition falls back to the source's own limit, as null does.
    const quality = id === null ? undefined : this.#engine.qualities()[id];
    this.#engine.limitQuality(quality ?? this.#options.limit);
  }

  async mediaInfo(): Promise<VlcMediaInfoMap> {
    const { width, height, durationMs } = this.#ready;
    const [sounds, subtitles] = await Promise.all([this.#engine.audioTracks(), this.#engine.subtitleTracks()]);
    const renditions = this.#engine.qualities();
    // Without a list of renditions, the loaded picture itself is shown as a single track with id
    // 0, its bitrate unknown.
    const pictures = renditions.length > 0 ? renditions : [{ width, height, bitrate: null }];
    return {
      title: this.#source.title ?? null,
      artist: null,
      album: null,
      duration: durationMs,
      videoTracks: pictures.map(({ width, height, bitrate }, id) => {
        return { ...unknownTrack, id, type: "video", width, height, bitrate };
      }),
      audioTracks: sounds.map(({ index, language }) => ({ ...unknownTrack, id: index, type: "audio", language })),
      subtitleTracks: subtitles.map(({ index, language, codec }) => {
        return { ...unknownTrack, id: index, type: "subtitle", language, codec };
      }),
    };
  }

  async close(): Promise<void> {
    // The keys go first, so that none of them reaches an engine that is being disposed of.
    this.#releaseKeys();
    await this.#engine.dispose();
    this.video.remove();
  }

  #setPlaying(isPlaying: boolean): void {
    this.#isPlaying = isPlaying;
    this.#report();
  }

  #enter(phase: Phase): void {
    this.#phase = phase;
    this.#report();
  }

  #fail({ codeName: code, message, httpStatus }: MediaError): void {
    // Nothing clears the error again, so the later events of this source carry it too.
    this.#error = { code, message, details: httpStatus === null ? null : { httpStatus } };
    this.#enter("error");
  }

  get #state(): VlcPlaybackState {
    if (this.#phase !== "open") return this.#phase;
    if (this.#isBuffering) return "buffering";
    return this.#isPlaying ? "playing" : "paused";
  }

  /** All of it each time, so that nothing of a source before stays. */
  #report(): void {
    const isReady = this.#phase === "open" || this.#phase === "ended";
    const { durationMs: duration, width, height } = this.#ready;
    // While a film is being opened, its place isn't reached yet
    const position = isReady || (this.#phase === "error" && duration > 0) ? Math.max(0, this.#engine.positionMs) : 0;
    // The range around the position counts, not the furthest one: at 5000 with 0–2000 and
    // 4000–9000 buffered, the buffered position is 9000. In a gap between ranges it is 0.
    const part = this.#buffered.find(([startMs, endMs]) => position >= startMs && position <= endMs);
    const bufferedPosition = part?.[1] ?? 0;
    // Progress is the time buffered ahead, measured against cachingMs: 250 ms ahead of a wanted
    // 1000 gives 0.25. A buffered position of 0 would make it negative, hence the lower bound.
    this.#tell({
      state: this.#state,
      isReady,
      position,
      duration,
      bufferedPosition,
      isSeekable: duration > 0,
      isLive: isReady && duration === 0,
      bufferingProgress: Math.min(1, Math.max(0, bufferedPosition - position) / this.#options.cachingMs),
      ...(width > 0 && { videoSize: { width, height } }),
      ...(this.#error && { error: this.#error }),
    });
  }
}
