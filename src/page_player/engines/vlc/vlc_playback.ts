/*
 * Plays one film through the controller and turns the values that come back into events for the
 * session's listeners. open() subscribes before it opens the medium; from then on #follow() takes
 * each new value through the seek watch, the buffering watch, the buffered range and the checks
 * for end and error. What the application wants is kept in the session as wantsPlaying, while
 * #media holds what is needed to open the film again, for a seek after its end or for another
 * quality. end() aborts the signal, which stops the subscription.
 */
import { log } from "../../../shared/log.ts";
import { pick } from "../../../ui_kit/index.ts";
import { type DataSource, dataSourceKey } from "../engine_source.ts";
import { BufferingWatch } from "./buffering_watch.ts";
import type { Display } from "./display.ts";
import { later } from "./later.ts";
import { cachingWindow, mediaOptions, withVariant } from "./media_options.ts";
import { SeekWatch } from "./seek_watch.ts";
import { AudioTracks } from "./tracks/audio_tracks.ts";
import type { PlayedMedium } from "./tracks/played_medium.ts";
import { SubtitleTracks } from "./tracks/subtitle_tracks.ts";
import { VideoTracks } from "./tracks/video_tracks.ts";
import type { VlcController } from "./vlc_controller.ts";
import type { VlcMediaSource } from "./vlc_media_source.ts";
import type { VlcSession } from "./vlc_session.ts";
import type { VlcPlaybackValue } from "./vlc_value.ts";

const startLimitMs = 5000;
/**
 * A position this close before the wanted start counts as there: for 90000 it is enough to reach
 * 88500.
 */
const nearStartMs = 1500;
const surfaceChangeMs = 15_000;
const restoreDelayMs = 180;
const bufferedStepMs = 250;
const unknownSize = { width: 16, height: 9 };

/** One film in a player of the engine. Its `VideoEvent`s are made from what the engine reports. Times in milliseconds. */
export class VlcPlayback implements PlayedMedium {
  readonly source: DataSource;
  readonly controller: VlcController;
  readonly audio: AudioTracks;
  readonly subtitles: SubtitleTracks;
  readonly video: VideoTracks;
  readonly #session: VlcSession;
  readonly #key: string;
  readonly #ended = new AbortController();
  /**
   * Field initialisers run before the constructor's body, so #session and #key are not set yet;
   * the callback reads them when it is called.
   */
  readonly #buffering = new BufferingWatch((on) =>
    this.#session.tell({ eventType: on ? "bufferingStart" : "bufferingEnd", key: this.#key }),
  );
  readonly #seeks = new SeekWatch(() => this.#buffering.show(true));
  #media: VlcMediaSource;
  /** Where the film is to begin, until it is there. */
  #start: { readonly position: number; readonly untilMs: number } | null = null;
  #state: VlcPlaybackValue["state"] = "idle";
  /** Duration and size, as they were told last. */
  #toldShape = "";
  #bufferedEnd = 0;
  #areSettingsRestored = false;
  /** The film begins by itself after it was opened anew, and is paused then. */
  #isPausePending = false;
  #surfaceChangesUntilMs = 0;
  #isRestoring = false;

  constructor(session: VlcSession, source: DataSource, display: Display | null) {
    this.#session = session;
    this.controller = session.controller;
    this.source = source;
    this.#key = dataSourceKey(source);
    this.#media = {
      uri: source.uri ?? "",
      httpHeaders: source.headers ?? new Map(),
      mediaOptions: mediaOptions(source, session.buffering, display),
      startPosition: source.liveStream ? 0 : (source.initialPosition ?? 0),
      title: source.showNotification ? source.title : null,
      artworkUri: source.showNotification ? source.imageUrl : null,
    };
    this.audio = new AudioTracks(this, session.onlyTrackCheck);
    this.subtitles = new SubtitleTracks(this);
    // Another quality may need the medium opened anew with changed options. It then goes on from
    // the engine's position, or from 0 for a live stream.
    this.video = new VideoTracks(this, (variant) => {
      const position = source.liveStream ? 0 : this.controller.value.peek().position;
      return this.#reopen(position, withVariant(this.#media.mediaOptions, variant));
    });
  }

  get signal(): AbortSignal {
    return this.#ended.signal;
  }

  get wantsPlaying(): boolean {
    return this.#session.wantsPlaying;
  }

  /**
   * Until the start is reached this answers the wanted position, so a film that is to begin at
   * 90000 doesn't show as 1000 on the way there.
   */
  get position(): number {
    return this.#start?.position ?? this.controller.value.peek().position;
  }

  async open(): Promise<void> {
    const before = this.controller.value.peek();
    // The comparison is by identity: the very object held before the subscription is passed over,
    // any other is followed.
    const stop = this.controller.value.subscribe((value) => {
      // What it was before belongs to another film
      if (value !== before) this.#follow(value);
    });
    this.signal.addEventListener("abort", stop);
    await this.#openMedia();
  }

  async play(): Promise<void> {
    this.#isPausePending = false;
    // The wait can take about three seconds. The wish and the signal are looked at after it, since
    // a pause or the end of this film may have come meanwhile.
    const hasView = await this.#session.hasView();
    if (hasView && this.wantsPlaying && !this.signal.aborted) await this.controller.play();
  }

  async pause(): Promise<void> {
    // While a pause is pending, #initialise() sends it as soon as the film plays, so none is sent
    // from here.
    if (!this.#isPausePending && this.controller.isAttached) await this.controller.pause();
  }

  async seekTo(position: number): Promise<void> {
    const isFixed = ({ isReady, isSeekable }: VlcPlaybackValue) => isReady && !isSeekable;
    if (position < 0 || this.source.liveStream || isFixed(this.controller.value.peek())) return;
    if (!(await this.#session.hasView()) || this.signal.aborted) return;
    const { state, duration } = this.controller.value.peek();
    // An ended film is opened again at the position instead of being sought in. A duration of 0 is
    // unknown and can't rule the position out.
    if (state === "ended" && (duration === 0 || position < duration)) {
      log(`Reloading ended VLC media at ${Math.round(position)}ms.`);
      return this.#reopen(position);
    }
    // A seek replaces the wanted start; if it stayed, the position getter would go on answering
    // the old one.
    this.#start = null;
    this.#buffering.moveTo(position);
    this.#seeks.begin(position);
    await this.controller.seekTo(position);
  }

  /** The view is about to move, which may pause the film. */
  expectSurfaceChange(): void {
    this.#surfaceChangesUntilMs = performance.now() + surfaceChangeMs;
  }

  end(): void {
    this.#ended.abort();
    this.#buffering.end();
    this.#seeks.end();
  }

  async #openMedia(): Promise<void> {
    const { startPosition } = this.#media;
    // Set before openMedia(), because values that arrive while it is awaited are already measured
    // against the start.
    this.#start = startPosition > 0 ? { position: startPosition, untilMs: performance.now() + startLimitMs } : null;
    this.#buffering.moveTo(0);
    this.#bufferedEnd = 0;
    this.#areSettingsRestored = false;
    await this.controller.openMedia(this.#media);
  }

  async #reopen(startPosition: number, options = this.#media.mediaOptions): Promise<void> {
    if (this.signal.aborted) return;
    this.#media = { ...this.#media, startPosition, mediaOptions: options };
    this.#isPausePending = !this.wantsPlaying;
    this.audio.forget();
    this.subtitles.forget();
    try {
      await this.#openMedia();
    } catch (error) {
      // Nothing was opened that could be paused later, and a flag left on would make pause() do
      // nothing.
      this.#isPausePending = false;
      throw error;
    }
  }

  #follow(value: VlcPlaybackValue): void {
    const { state, position, duration, isReady } = value;
    const isNewState = state !== this.#state;
    this.#state = state;
    const hasMoved = this.#buffering.followPosition(position);
    if (isNewState) this.#logState(value);
    if (state === "idle" || state === "opening") this.#areSettingsRestored = false;
    // The seek watch comes first, since the buffering watch is given its isBuffering for the same
    // value.
    this.#seeks.follow(value);
    this.#buffering.follow(value, this.#seeks.isBuffering);
    if (isReady && position > 0) void this.audio.selectOnlyTrack();
    this.#tellBuffered(value);
    this.#playOnAfterSurfaceChange(value);
    // Any sign of a medium is enough, be it readiness, a duration, a size or movement, but not
    // before the start is reached. This runs for many values; #initialise() itself keeps from
    // repeating what it has told.
    if (!this.#isStartAhead(value) && (isReady || duration > 0 || value.videoSize || hasMoved)) {
      this.#initialise(value);
      this.subtitles.follow();
    }
    // Values go on arriving in the same state, so the end and an error are told on the change of
    // state alone.
    if (isNewState && state === "ended") this.#finish(value);
    if (isNewState && state === "error") this.#session.fail(value.error?.message?.trim() || unplayableText());
  }

  #isStartAhead({ position, isReady, isSeekable }: VlcPlaybackValue): boolean {
    if (!this.#start) return false;
    const { position: wanted, untilMs } = this.#start;
    // The start is given up after five seconds, or at once when the film is ready but not seekable
    // and so can't be brought there. The time is looked at when a value arrives, not by a timer.
    if (position < wanted - nearStartMs && performance.now() < untilMs && (!isReady || isSeekable)) return true;
    log(`VLC initial position resolved at ${position}ms (requested ${Math.round(wanted)}ms).`);
    this.#start = null;
    return false;
  }

  #initialise({ state, duration, videoSize }: VlcPlaybackValue): void {
    if (!this.#areSettingsRestored) {
      this.#areSettingsRestored = true;
      void this.#session.restoreSettings();
    }
    // A film opened with autoPlay starts even if nobody asked for it. It is paused here, once it
    // reports that it plays.
    if (this.wantsPlaying) this.#isPausePending = false;
    else if (state === "playing") {
      this.#isPausePending = false;
      void this.controller.pause().catch(() => {});
    }
    const size = videoSize ?? unknownSize;
    // A two-hour film of unknown size gives "7200000ms 16x9". The event is told again when the
    // duration or the size changes, and not when a reopened film has the same shape.
    const shape = `${duration}ms ${size.width}x${size.height}`;
    if (shape === this.#toldShape) return;
    this.#toldShape = shape;
    this.#session.tell({ eventType: "initialized", key: this.#key, duration, size });
  }

  #finish(value: VlcPlaybackValue): void {
    if (isNearEnd(value)) {
      // With the wish withdrawn, a seek back from the end opens the film paused.
      this.#session.wantsPlaying = false;
      this.#session.tell({ eventType: "completed", key: this.#key });
    } else {
      this.#session.fail(
        pick(
          "VLC no pudo reproducir este video: terminó antes de que se conociera su duración o llegara la imagen.",
          "VLC could not play this media: playback ended before the stream duration or video frames became available.",
        ),
      );
    }
  }

  #tellBuffered({ position, duration, isReady, bufferingProgress, bufferedPosition }: VlcPlaybackValue): void {
    const isKnown = duration > 0 && !this.source.liveStream;
    const progress = bufferingProgress ?? (isReady ? 1 : 0);
    // Without a reported buffer end beyond the position, it is estimated: at 40000 with a window
    // of 20000 and progress 0.5 it is 60000 less half the window, so 50000.
    const estimate = position + cachingWindow(this.source, this.#session.buffering) * progress;
    const end = isKnown ? Math.min(duration, bufferedPosition > position ? bufferedPosition : estimate) : 0;
    // Steps under 250 ms are not told, which spares the listeners an event for each small move. An
    // unknown duration gives 0 and an empty list, told once.
    if (end === this.#bufferedEnd || (isKnown && Math.abs(end - this.#bufferedEnd) < bufferedStepMs)) return;
    this.#bufferedEnd = end;
    this.#session.tell({ eventType: "bufferingUpdate", key: this.#key, buffered: isKnown ? [{ start: 0, end }] : [] });
  }

  #playOnAfterSurfaceChange(value: VlcPlaybackValue): void {
    // Reads the controller's present value rather than the one passed in, because it is asked
    // again after the delay, when the film may play or the wish may be gone.
    const isInterrupted = () => this.wantsPlaying && this.controller.value.peek().state === "paused";
    const isExpected = performance.now() < this.#surfaceChangesUntilMs;
    const isOver = !this.source.liveStream && isNearEnd(value);
    if (this.#isRestoring || !isExpected || isOver || !isInterrupted()) return;
    // Keeps further paused values from starting a second timer while one is running.
    this.#isRestoring = true;
    later(restoreDelayMs, this.signal, () => {
      this.#isRestoring = false;
      if (!isInterrupted()) return;
      log("Restoring VLC playback after the fullscreen surface transition.");
      void this.controller.play().catch(() => {});
    });
  }

  #logState({ state, isReady, isSeekable, isLive, position, duration }: VlcPlaybackValue): void {
    log(
      `VLC state=${state}, ready=${isReady}, seekable=${isSeekable}, live=${isLive}, position=${position}ms, duration=${duration}ms`,
    );
  }
}

function isNearEnd({ position, duration }: VlcPlaybackValue): boolean {
  // A thousandth of the duration, held between 2 and 15 seconds: two hours give 7200 ms, ten
  // minutes give 2000 ms. An unknown duration is never near its end.
  const tolerance = Math.min(15_000, Math.max(2000, Math.floor(duration / 1000)));
  return duration > 0 && position >= duration - tolerance;
}

const unplayableText = () => pick("VLC no pudo reproducir este video.", "VLC could not play this media.");
