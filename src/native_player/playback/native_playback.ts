/*
 * Wraps the media engine and its video element, and keeps what is known of the medium in signals
 * that controls can read but not write. A load or reload goes through #start(), which opens the
 * medium, applies the wanted quality, gives the listener time to choose the sound, and then plays.
 * Because the steps wait for the engine, each start and stop raises a counter, and results that
 * come back under an older number are dropped. The phase decides whether the engine's position is
 * shown: it is followed only while "ready".
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import type { MediaEngine } from "../../browser_platform/media_engine/media_engine.ts";
import { MediaError } from "../../browser_platform/media_engine/media_error.ts";
import type { MediaServiceClient } from "../../browser_platform/media_engine/media_service_client.ts";
import type {
  AudioChoice,
  Medium,
  Quality,
  ReadyMedium,
  SubtitleChoice,
} from "../../browser_platform/media_engine/medium.ts";
import { createMediaEngine } from "../../browser_platform/media_engine/video_element_engine.ts";
import type { MediaVolume } from "../../platform/media_volume.ts";
import type { ControlledPlayback } from "../../player_kit/controls/controlled_playback.ts";
import { SeekHold } from "../../player_kit/controls/seek/seek_hold.ts";
import type { TarvixQualityFirst } from "../../player_kit/sources/data_source.ts";
import { automaticTrack, compareVideoTracks, pickTrackForQuality } from "../../player_kit/sources/film_tracks.ts";
import type { TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import { nothingShown, type ShownSubtitles } from "../../shared/subtitles/subtitle_clock.ts";

export type PlaybackListener = {
  /** Nothing is heard before this ends, unless it takes long. */
  opened(): Promise<void>;
  initialized(medium: ReadyMedium): void;
  buffering(on: boolean): void;
  failed(error: MediaError): void;
  refused(status: number): void;
  ended(): void;
  /** Of something that playback goes on without. */
  notice(message: string): void;
};

export type PlaybackOptions = { service: MediaServiceClient; volume: MediaVolume; listener: PlaybackListener };

export type PlaybackPhase = "idle" | "loading" | "ready" | "ended" | "failed";

/** What the viewer can choose from. */
export const speeds = [0.5, 0.75, 1, 1.25, 1.5, 1.75, 2];

const bufferMs = 60_000;
/** Until it is known which sound the viewer wants. */
const longestChoiceMs = 2000;
/** Between two pictures that a drag is followed by. */
const followMs = 250;

/** The player's one medium, with everything about it that its controls show. */
export class Playback implements ControlledPlayback {
  /**
   * One element for the player's whole life; each medium is loaded into it.
   */
  readonly video = document.createElement("video");
  readonly #engine: MediaEngine;
  readonly #listener: PlaybackListener;
  readonly #phase = signal<PlaybackPhase>("idle");
  readonly #error = signal<MediaError | null>(null);
  readonly #isPlaying = signal(false);
  readonly #isBuffering = signal(false);
  readonly #positionMs = signal(0);
  /**
   * A duration of 0 means that none is known: isLive and seek() depend on that.
   */
  readonly #medium = signal<ReadyMedium>({ durationMs: 0, width: 0, height: 0 });
  readonly #buffered = signal<readonly [number, number][]>([]);
  readonly #speed = signal(1);
  readonly #audioTracks = signal<readonly AudioChoice[]>([]);
  readonly #embeddedSubtitles = signal<readonly SubtitleChoice[]>([]);
  readonly #qualities = signal<readonly Quality[]>([]);
  readonly #maxHeight = signal<number | null>(null);
  readonly #subtitles = signal(nothingShown);
  readonly #needsTap = signal(false);
  /**
   * Number of the present load. Whoever waits for the engine notes it before and compares it
   * afterwards.
   */
  #load = 0;
  /** Until it is applied, or the viewer has chosen. */
  #forcedQuality: TarvixQualityFirst = "auto";
  readonly #seekHold = new SeekHold();
  #soughtAt = 0;
  /**
   * Turned off by the first missing picture and on again by load(), though not by reload().
   */
  #canSeeThumbnails = true;

  readonly phase: ReadonlySignal<PlaybackPhase> = this.#phase;
  readonly error: ReadonlySignal<MediaError | null> = this.#error;
  /** What was asked for; a picture that waits for data counts as playing. */
  readonly isPlaying: ReadonlySignal<boolean> = this.#isPlaying;
  readonly isBuffering: ReadonlySignal<boolean> = this.#isBuffering;
  readonly positionMs: ReadonlySignal<number> = this.#positionMs;
  readonly medium: ReadonlySignal<ReadyMedium> = this.#medium;
  readonly buffered: ReadonlySignal<readonly [number, number][]> = this.#buffered;
  readonly speed: ReadonlySignal<number> = this.#speed;
  readonly audioTracks: ReadonlySignal<readonly AudioChoice[]> = this.#audioTracks;
  readonly embeddedSubtitles: ReadonlySignal<readonly SubtitleChoice[]> = this.#embeddedSubtitles;
  readonly qualities: ReadonlySignal<readonly Quality[]> = this.#qualities;
  /** Null: automatic. */
  readonly maxHeight: ReadonlySignal<number | null> = this.#maxHeight;
  readonly subtitles: ReadonlySignal<ShownSubtitles> = this.#subtitles;
  /** The browser plays only after a tap. */
  readonly needsTap: ReadonlySignal<boolean> = this.#needsTap;

  constructor({ service, volume, listener }: PlaybackOptions) {
    this.#listener = listener;
    const { video } = this;
    video.playsInline = true;
    video.tabIndex = -1;
    this.#engine = createMediaEngine({
      service,
      video,
      volume,
      bufferMs,
      listener: {
        buffering: (on) => {
          this.#isBuffering.value = on;
          listener.buffering(on);
        },
        buffered: (ranges) => {
          this.#buffered.value = ranges;
        },
        ended: () => {
          this.#phase.value = "ended";
          this.#isPlaying.value = false;
          // Shows the full duration, as the engine may stop a little short of it; without a known
          // duration its own position has to do.
          this.#positionMs.value = this.#medium.value.durationMs || this.#engine.positionMs;
          listener.ended();
        },
        playedFromOutside: () => {
          this.#isPlaying.value = true;
        },
        pausedFromOutside: () => {
          this.#isPlaying.value = false;
        },
        refused: (status) => listener.refused(status),
        failed: (error) => this.#fail(error),
        silent: listener.notice,
        subtitles: (shown) => {
          this.#subtitles.value = shown;
        },
      },
    });
    for (const event of ["timeupdate", "seeked"]) video.addEventListener(event, () => this.#updatePosition());
  }

  get durationMs(): number {
    return this.#medium.value.durationMs;
  }

  get canFollow(): boolean {
    // The last seek must have finished and be at least 250 ms old, so that a drag doesn't flood
    // the engine with seeks.
    return !this.video.seeking && performance.now() - this.#soughtAt >= followMs;
  }

  get isLive(): boolean {
    // The phase matters as well, because the duration is also 0 while a medium is still loading.
    return this.#phase.value === "ready" && this.durationMs === 0;
  }

  /** Where the data ends that follows the position without a gap. */
  get bufferedMs(): number {
    // Read from the element: there may be data before there is a medium
    const { buffered } = this.video;
    // Peeked, so that reading this getter doesn't subscribe anyone to the position.
    const position = this.#positionMs.peek() / 1000;
    for (let index = 0; index < buffered.length; index++) {
      // Data may begin up to half a second late: at 10 s, a range from 10.4 to 30 counts and gives
      // 30000, one from 11 doesn't.
      const isHere = buffered.start(index) <= position + 0.5 && buffered.end(index) >= position;
      if (isHere) return Math.round(buffered.end(index) * 1000);
    }
    return 0;
  }

  /** Plays as soon as it can; `gain` is 1 or more. */
  async load(medium: Medium, startMs: number, gain: number, quality: TarvixQualityFirst): Promise<void> {
    this.#forcedQuality = quality;
    // Shown at once as the place, and not overwritten before the phase is "ready". The resets that
    // follow keep tracks and qualities of the former medium out of the controls.
    this.#positionMs.value = startMs;
    this.#medium.value = { durationMs: 0, width: 0, height: 0 };
    this.#buffered.value = [];
    this.#audioTracks.value = [];
    this.#embeddedSubtitles.value = [];
    this.#qualities.value = [];
    this.#maxHeight.value = null;
    this.#subtitles.value = nothingShown;
    this.#canSeeThumbnails = true;
    this.#engine.setGain(gain);
    await this.#start(() => this.#engine.load(medium, { startMs }));
  }

  /** The same medium again, from where it was. */
  async reload(): Promise<void> {
    // Unlike load(), this leaves tracks, qualities and the position in place. When idle there is
    // nothing to open again.
    if (this.#phase.value !== "idle") await this.#start(() => this.#engine.reload());
  }

  async stop(): Promise<void> {
    // Makes a start that is still waiting give up, so it can't set the phase or play after the
    // stop.
    this.#load++;
    this.#phase.value = "idle";
    this.#isPlaying.value = false;
    this.#error.value = null;
    await this.#engine.unload();
  }

  async play(): Promise<void> {
    // Starts over; seek() also turns the phase back to "ready".
    if (this.#phase.value === "ended") this.seek(0);
    // Set before the engine answers, so the controls react at once; it is taken back if playing
    // was refused, and needsTap then asks for a tap.
    this.#isPlaying.value = true;
    const mayPlay = await this.#engine.play();
    if (!mayPlay) this.#isPlaying.value = false;
    this.#needsTap.value = !mayPlay;
  }

  pause(): void {
    this.#isPlaying.value = false;
    this.#engine.pause();
  }

  seek(positionMs: number): void {
    const { durationMs } = this;
    // With a duration of 60000, a target of 75000 becomes 60000 and one of -5 becomes 0. Without a
    // known duration only the lower bound holds.
    const target = Math.round(Math.max(0, durationMs > 0 ? Math.min(positionMs, durationMs) : positionMs));
    // Otherwise the position would stay frozen, since it is followed only in "ready".
    if (this.#phase.value === "ended") this.#phase.value = "ready";
    this.#soughtAt = performance.now();
    // #updatePosition() passes the engine's position through this hold, which knows the target;
    // the signal itself shows the target right away.
    this.#seekHold.begin(target);
    this.#positionMs.value = target;
    this.#engine.seek(target);
  }

  setSpeed(speed: number): void {
    this.#engine.setSpeed(speed);
    this.#speed.value = speed;
  }

  async selectAudio(index: number): Promise<void> {
    // Marks the track before the engine has switched. The list is built anew because a signal
    // tells its readers of a new value, not of a changed object.
    this.#audioTracks.value = this.#audioTracks.value.map((track) => ({ ...track, selected: track.index === index }));
    await this.#engine.selectAudio(index);
  }

  limitHeight(height: number | null): void {
    // From here on a height was chosen, so a later start doesn't apply the wanted quality again.
    this.#forcedQuality = "auto";
    this.#maxHeight.value = height;
    this.#engine.limitQuality({ width: null, height, bitrate: null });
  }

  showSubtitles(subtitles: number | readonly TarvixSubtitle[] | null): void {
    this.#engine.showSubtitles(subtitles);
  }

  setSubtitleDelay(delayMs: number): void {
    this.#engine.setSubtitleDelay(delayMs);
  }

  renew(url: string, headers: Readonly<Record<string, string>>): Promise<string> {
    return this.#engine.renew(url, headers);
  }

  /** A small JPEG; null where there is none. */
  async thumbnail(positionMs: number, width: number): Promise<Uint8Array | null> {
    if (!this.#canSeeThumbnails) return null;
    const load = this.#load;
    const picture = await this.#engine.thumbnail(positionMs, width);
    // The number is compared so that a late answer for the former medium doesn't turn thumbnails
    // off for the new one.
    if (!picture && load === this.#load) this.#canSeeThumbnails = false;
    return picture;
  }

  /** Asked again when a panel opens: some streams tell their tracks late. */
  async refreshTracks(): Promise<void> {
    const load = this.#load;
    const [audio, subtitles] = await Promise.all([this.#engine.audioTracks(), this.#engine.subtitleTracks()]);
    // Lists that belong to a former medium are thrown away.
    if (load !== this.#load) return;
    this.#audioTracks.value = audio;
    this.#embeddedSubtitles.value = subtitles;
    this.#qualities.value = this.#engine.qualities();
  }

  async #start(open: () => Promise<ReadyMedium>): Promise<void> {
    // Raising the number also cancels any start that is still under way.
    const load = ++this.#load;
    this.#phase.value = "loading";
    this.#error.value = null;
    // Stands for the wish to play. A pause() during the opening sets it to false, and the check
    // before play() below respects that.
    this.#isPlaying.value = true;
    this.#seekHold.end();
    try {
      const medium = await open();
      if (load !== this.#load) return;
      this.#medium.value = medium;
      this.#phase.value = "ready";
      this.#updatePosition();
      // Before much is fetched in another one
      this.#forceQuality();
      // Whichever ends first: the choice of the sound or 2000 ms. A slower choice isn't cancelled,
      // it just no longer holds up the film.
      await Promise.race([this.#listener.opened(), new Promise((resolve) => setTimeout(resolve, longestChoiceMs))]);
      if (load !== this.#load) return;
      if (this.#isPlaying.value) await this.play();
      // It may take long until something plays
      if (load !== this.#load || this.#error.value !== null) return;
      this.#listener.initialized(medium);
    } catch (error) {
      // An error of a start that was replaced or stopped says nothing about the present medium.
      if (load === this.#load && error instanceof MediaError) this.#fail(error);
    }
  }

  #forceQuality(): void {
    if (this.#forcedQuality === "auto") return;
    // Fills in what the engine's qualities lack from the automatic track, so that the shared
    // sorting and picking can handle them. If the pick has no height, nothing is limited.
    const tracks = this.#engine.qualities().map((quality) => ({ ...automaticTrack, ...quality }));
    const { height } = pickTrackForQuality(tracks.sort(compareVideoTracks), this.#forcedQuality);
    if (height) this.limitHeight(height);
  }

  #fail(error: MediaError): void {
    // The state changes before the listener is called, so what it reads already says "failed".
    this.#phase.value = "failed";
    this.#error.value = error;
    this.#isPlaying.value = false;
    this.#listener.failed(error);
  }

  #updatePosition(): void {
    // While loading, the start position stays on show, and after the end the full duration does.
    if (this.#phase.value === "ready") this.#positionMs.value = this.#seekHold.shownFor(this.#engine.positionMs);
  }
}
