import type { MediaVolume } from "../../platform/media_volume.ts";
import { isRefusedStatus } from "../../shared/refused_status.ts";
import { cuesOfText } from "../../shared/subtitles/cue_source.ts";
import type { TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import type { SubtitleClock } from "../../shared/subtitles/subtitle_clock.ts";
import { inStep } from "../../shared/subtitles/subtitle_sync.ts";
import { pick } from "../../ui_kit/index.ts";
import { loadStreamLibrary } from "./adaptive/stream_presentation.ts";
import { BreakingPlace } from "./breaking_place.ts";
import { findDecoderShortage } from "./decoder_shortage.ts";
import { LastPicture } from "./last_picture.ts";
import { Loudness } from "./loudness.ts";
import type { MediaEngine, MediaEngineListener } from "./media_engine.ts";
import { MediaError, Superseded } from "./media_error.ts";
import type { MediaServiceClient } from "./media_service_client.ts";
import type { Medium, QualityLimit, ReadyMedium } from "./medium.ts";
import { OpenMedium } from "./open_medium.ts";
import { outlastOutage } from "./outage.ts";
import { StallWatch } from "./stall_watch.ts";
import { followVideo } from "./subtitles/video_subtitles.ts";

export type MediaEngineOptions = {
  service: MediaServiceClient;
  /** The caller's: its place, size and look. The rest of it belongs to the engine. */
  video: HTMLVideoElement;
  /** The device's media volume. */
  volume: MediaVolume;
  listener: MediaEngineListener;
  /** How much of a stream is fetched ahead. */
  bufferMs?: number;
};

/** How long a refused origin may take to get a new address, while nothing plays. */
const renewalMs = 15_000;
/** In seconds. A live stream that has stopped shows its last parts again whenever it is opened. */
const liveRepeat = 30;
/** In seconds. The position is told a few times a second. */
const largestGapAtEnd = 5;

export function createMediaEngine(options: MediaEngineOptions): MediaEngine {
  // The first stream shouldn't wait for it
  void loadStreamLibrary().catch(() => {});
  return new VideoElementEngine(options);
}

class VideoElementEngine implements MediaEngine {
  readonly video: HTMLVideoElement;
  readonly #options: MediaEngineOptions;
  readonly #listener: MediaEngineListener;
  readonly #loudness: Loudness;
  readonly #subtitles: SubtitleClock;
  readonly #stalls: StallWatch;
  readonly #picture: LastPicture;
  readonly #breakingPlace = new BreakingPlace();
  readonly #disposed = new AbortController();
  #medium: OpenMedium | null = null;
  #source: Medium | null = null;
  /** With which the element was filled last; another one once the address has been renewed. */
  #filledFrom: Medium | null = null;
  #subtitleChoice: number | readonly TarvixSubtitle[] | null = null;
  #qualityLimit: QualityLimit | null = null;
  #speed = 1;
  #shouldPlay = false;
  #isBuffering = false;
  /** Where playback will go on while the element is being filled anew; its own position says nothing then. */
  #openingAtMs: number | null = null;
  /** Where to go once the present seek has arrived. */
  #nextSeekMs: number | null = null;
  #waitingForRenewal = 0;
  #isRefusalTold = false;
  #isSilenceTold = false;
  /** Whose origin can't be reached at present. */
  #cutOff: OpenMedium | null = null;
  /** Of the source, if it tells no length. */
  #beginning: string | undefined;
  /** In seconds: the last position before the end, reached or sought. */
  #lastSeenAt = 0;
  /** In seconds, as the medium told it at first; the browser shortens it to what it got. */
  #toldLength = 0;

  constructor(options: MediaEngineOptions) {
    const { video, volume, listener } = options;
    this.video = video;
    this.#options = options;
    this.#listener = listener;
    this.#picture = new LastPicture(video);
    this.#loudness = new Loudness(video, volume);
    this.#subtitles = followVideo(video, (shown) => listener.subtitles?.(shown), this.#disposed.signal);
    this.#stalls = new StallWatch(
      video,
      () => this.#medium?.presentation?.stream?.received ?? 0,
      () => this.#medium?.fault() ?? Promise.resolve(null),
      (error) => this.#medium && void this.#explain(this.#medium, error),
    );
    this.#hearElement();
    void options.service.call("expect", {}).catch(() => {});
  }

  async load(medium: Medium, { startMs = 0 } = {}): Promise<ReadyMedium> {
    await this.unload();
    this.#source = medium;
    this.#beginning = undefined;
    return this.#openNew(medium, startMs);
  }

  async reload(): Promise<ReadyMedium> {
    const source = this.#source;
    if (!source) throw new Superseded();
    const [startMs, shouldPlay] = [this.positionMs, this.#shouldPlay];
    await this.#closeMedium();
    const ready = await this.#openNew(source, startMs);
    if (shouldPlay) await this.play();
    return ready;
  }

  async unload(): Promise<void> {
    this.#source = null;
    this.#subtitleChoice = null;
    this.#qualityLimit = null;
    this.#shouldPlay = false;
    this.#openingAtMs = null;
    await this.#closeMedium();
  }

  async dispose(): Promise<void> {
    if (this.#disposed.signal.aborted) return;
    this.#disposed.abort();
    this.#loudness.close();
    await this.unload();
  }

  async play(): Promise<boolean> {
    // While it was paused, nobody saw it stand still
    if (!this.#shouldPlay) this.#breakingPlace.forget();
    this.#shouldPlay = true;
    // The element starts when it is filled
    if (this.#openingAtMs !== null) return true;
    try {
      await this.video.play();
      void this.#loudness.amplify();
      return true;
    } catch (error) {
      if ((error as Error).name !== "NotAllowedError") return true;
      this.#shouldPlay = false;
      return false;
    }
  }

  pause(): void {
    this.#shouldPlay = false;
    this.video.pause();
  }

  /** A stream that is sent on before it has arrived may lose parts: it takes one step after the other. */
  seek(positionMs: number): void {
    if (this.#openingAtMs !== null) this.#openingAtMs = positionMs;
    else if (this.video.seeking && this.#medium?.presentation?.stream) this.#nextSeekMs = positionMs;
    else {
      this.#picture.take();
      this.video.currentTime = positionMs / 1000;
    }
  }

  get positionMs(): number {
    // Who has seen the end is at the end, though the browser counts what it got to the millisecond
    const isOver = this.video.ended && Number.isFinite(this.#toldLength);
    // The stream library empties the element before it says that something is wrong
    const isEmpty = this.#medium !== null && this.video.readyState === HTMLMediaElement.HAVE_NOTHING;
    const seconds = isOver ? this.#toldLength : isEmpty ? this.#lastSeenAt : this.video.currentTime;
    return this.#openingAtMs ?? this.#nextSeekMs ?? Math.round(seconds * 1000);
  }

  get wallClockMs(): number | null {
    return this.#medium?.presentation?.stream?.wallClockMs ?? null;
  }

  setSpeed(speed: number): void {
    this.video.playbackRate = speed;
    this.video.defaultPlaybackRate = speed;
    this.#speed = speed;
  }

  setVolume(volume: number): void {
    this.#loudness.setVolume(volume);
  }

  setGain(gain: number): void {
    this.#loudness.setGain(gain);
  }

  limitQuality(limit: QualityLimit): void {
    this.#qualityLimit = limit;
    this.#medium?.presentation?.stream?.limitQuality(limit);
  }

  qualities() {
    return this.#medium?.presentation?.stream?.qualities() ?? [];
  }

  async audioTracks() {
    return (await this.#medium?.audioTracks()) ?? [];
  }

  async selectAudio(index: number): Promise<void> {
    await this.#medium?.selectAudio(index);
  }

  async subtitleTracks() {
    return (await this.#medium?.subtitleTracks()) ?? [];
  }

  showSubtitles(choice: number | readonly TarvixSubtitle[] | null): void {
    this.#subtitleChoice = choice;
    if (typeof choice === "number") this.#subtitles.use(this.#medium?.subtitles(choice) ?? null);
    else this.#subtitles.use(choice && cuesOfText(choice));
  }

  setSubtitleDelay(delayMs: number): void {
    this.#subtitles.setSync({ ...inStep, offset: delayMs });
  }

  async renew(url: string, headers: Readonly<Record<string, string>>): Promise<string> {
    if (!this.#source) return "unsupported";
    const medium = this.#medium;
    if (!medium) {
      // It broke off meanwhile: `reload` takes the new address
      this.#source = { ...this.#source, url, headers };
      return "applied";
    }
    const outcome = await medium.renew(url, headers);
    if (this.#medium !== medium || !outcome.startsWith("applied")) return outcome;
    this.#source = { ...this.#source, url, headers };
    this.#isRefusalTold = false;
    this.#breakingPlace.forget();
    if (this.#waitingForRenewal !== 0 || outcome !== "applied") await this.#reopen();
    return "applied";
  }

  async thumbnail(positionMs: number, width: number) {
    return (await this.#medium?.thumbnail(positionMs, width)) ?? null;
  }

  async decoderShortage() {
    const track = (await this.#medium?.inspected())?.video[0];
    return track ? findDecoderShortage(track) : null;
  }

  get #isLive(): boolean {
    return this.#medium?.presentation?.stream?.isLive ?? false;
  }

  async #openNew(source: Medium, startMs: number): Promise<ReadyMedium> {
    if (this.#disposed.signal.aborted) throw new Superseded();
    this.#isRefusalTold = false;
    this.#isSilenceTold = false;
    this.#breakingPlace.forget();
    const medium = new OpenMedium({
      service: this.#options.service,
      video: this.video,
      medium: source,
      bufferSeconds: (this.#options.bufferMs ?? 30_000) / 1000,
      beginning: this.#beginning,
      isToPlay: () => this.#shouldPlay,
      onBroken: (error) => void this.#explain(medium, error),
      onRefused: (status) => this.#tellRefusal(status),
      onSilent: () => this.#tellSilence(),
      onUnfit: () => this.#reopen(),
    });
    this.#medium = medium;
    try {
      await this.#open(medium, startMs);
    } catch (error) {
      if (this.#medium === medium) await this.#closeMedium();
      throw error;
    }
    this.#beginning = medium.beginning;
    const { duration, videoWidth, videoHeight } = this.video;
    const durationMs = Number.isFinite(duration) ? Math.round(duration * 1000) : (medium.info?.durationMs ?? 0);
    return { durationMs: this.#isLive ? 0 : durationMs, width: videoWidth, height: videoHeight };
  }

  async #open(medium: OpenMedium, startMs: number): Promise<void> {
    this.#picture.hold();
    this.#openingAtMs = startMs;
    this.#nextSeekMs = null;
    this.#filledFrom = this.#source;
    this.#setBuffering(true);
    await medium.open(startMs);
    if (this.#medium !== medium) throw new Superseded();
    this.#toldLength = this.video.duration;
    const wantedMs = this.#openingAtMs ?? startMs;
    // The place may come from a longer cut of the film
    const targetMs = wantedMs >= this.#toldLength * 1000 ? 0 : wantedMs;
    this.#openingAtMs = null;
    this.#lastSeenAt = targetMs / 1000;
    if (targetMs !== startMs) this.seek(targetMs);
    if (this.video.readyState >= HTMLMediaElement.HAVE_FUTURE_DATA) this.#setBuffering(false);
    else this.#stalls.setWaiting(true);
    this.setSpeed(this.#speed);
    if (this.#qualityLimit) this.limitQuality(this.#qualityLimit);
    if (typeof this.#subtitleChoice === "number") this.showSubtitles(this.#subtitleChoice);
    if (this.#shouldPlay) void this.play();
  }

  /** Once for each address, however often the players ask it again. */
  #tellRefusal(status: number): void {
    if (this.#isRefusalTold) return;
    this.#isRefusalTold = true;
    this.#listener.refused?.(status);
  }

  #tellSilence(): void {
    if (this.#isSilenceTold) return;
    this.#isSilenceTold = true;
    this.#listener.silent?.(
      pick("El sonido de este video no se puede reproducir", "This video's sound can't be played"),
    );
  }

  /** Fills the element anew under a running medium. */
  async #reopen(): Promise<void> {
    const medium = this.#medium;
    if (!medium) return;
    this.#stopWaitingForRenewal();
    try {
      await this.#open(medium, this.positionMs);
    } catch (error) {
      if (this.#medium === medium && error instanceof MediaError) this.#break(error);
    }
  }

  /** A failure in mid-play: the origin knows more about it than the browser does. */
  async #explain(medium: OpenMedium, error: MediaError): Promise<void> {
    if (this.#cutOff === medium) return;
    this.#openingAtMs = this.positionMs;
    const source = this.#source;
    const explained = (await medium.fault()) ?? error;
    const isRefused = isRefusedStatus(explained.httpStatus);
    // What comes when the line is gone, such as a login page, doesn't show what the browser can play
    const isGone = !isRefused && (await this.#options.service.line.isGone(medium.address));
    const isBrowsersFault = explained === error && !isGone;
    // At what was refused the browser may fail only after the address has been renewed
    const isOutdated = isBrowsersFault && error.failure === "damaged" && this.#source !== this.#filledFrom;
    const canChange = isBrowsersFault && !isOutdated && (await medium.canChange(error));
    if (this.#medium !== medium || this.#cutOff === medium) return;
    this.#picture.hold();
    const isRenewed = this.#source !== source;
    if (canChange || isOutdated || isRenewed) return this.#reopen();
    // A live stream that has stopped is only silent. Where requests fail, its origin may just be starting again
    const standsStill = !this.#isLive || explained.failure === "timeout";
    const isCounted = !isRefused && !isGone && this.#shouldPlay && standsStill;
    // The time of a live stream begins anew whenever it is opened
    if (isCounted && this.#breakingPlace.isFinal(this.#isLive ? 0 : this.positionMs)) return this.#break(explained);
    if (!isRefused) return this.#outlastOutage(medium, explained);
    if (this.#waitingForRenewal !== 0) return this.#break(explained);
    this.#setBuffering(true);
    this.#stalls.setWaiting(false);
    this.#waitingForRenewal = window.setTimeout(() => this.#break(explained), renewalMs);
  }

  async #outlastOutage(medium: OpenMedium, error: MediaError): Promise<void> {
    this.#cutOff = medium;
    this.#setBuffering(true);
    this.#stalls.setWaiting(false);
    const { address, closed: signal } = medium;
    const { line } = this.#options.service;
    const open = () => this.#open(medium, this.positionMs);
    const onLineBack = () => this.#breakingPlace.forget();
    const failure = await outlastOutage({ error, line, address, open, onLineBack, signal });
    if (this.#cutOff === medium) this.#cutOff = null;
    if (failure && this.#medium === medium) this.#break(failure);
  }

  #break(error: MediaError): void {
    this.#stopWaitingForRenewal();
    this.#openingAtMs = this.positionMs;
    this.#setBuffering(false);
    this.#listener.failed?.(error);
    void this.#closeMedium();
  }

  async #closeMedium(): Promise<void> {
    this.#stopWaitingForRenewal();
    const medium = this.#medium;
    this.#medium = null;
    this.#nextSeekMs = null;
    this.#subtitles.use(null);
    this.#setBuffering(false);
    await medium?.close();
  }

  #stopWaitingForRenewal(): void {
    clearTimeout(this.#waitingForRenewal);
    this.#waitingForRenewal = 0;
  }

  #setBuffering(on: boolean): void {
    if (on === this.#isBuffering) return;
    this.#isBuffering = on;
    if (!on) this.#picture.letGo();
    this.#stalls.setWaiting(on && this.#openingAtMs === null);
    this.#listener.buffering?.(on);
  }

  #hearElement(): void {
    const { video } = this;
    const hear = (event: string, action: () => void) => {
      const heard = () => {
        // What the element says while it is emptied and filled is no news of the medium
        if (this.#openingAtMs === null && this.#medium) action();
      };
      video.addEventListener(event, heard, { signal: this.#disposed.signal });
    };
    hear("waiting", () => {
      this.#picture.take();
      this.#setBuffering(true);
    });
    for (const event of ["playing", "canplay", "canplaythrough"]) hear(event, () => this.#setBuffering(false));
    hear("progress", () => {
      const { buffered } = video;
      const ranges = Array.from({ length: buffered.length }, (_, index): [number, number] => {
        return [Math.round(buffered.start(index) * 1000), Math.round(buffered.end(index) * 1000)];
      });
      this.#listener.buffered?.(ranges);
    });
    for (const event of ["timeupdate", "seeking"]) {
      hear(event, () => {
        const isEmpty = video.readyState === HTMLMediaElement.HAVE_NOTHING;
        if (!isEmpty && (!video.ended || video.seeking)) this.#lastSeenAt = video.currentTime;
        const gained = this.#isLive ? secondsPlayed(video) - liveRepeat : video.currentTime;
        if (!isEmpty) this.#breakingPlace.pass(gained * 1000);
      });
    }
    hear("seeked", () => {
      const next = this.#nextSeekMs;
      this.#nextSeekMs = null;
      if (next !== null) this.seek(next);
    });
    hear("ended", () => {
      this.#shouldPlay = false;
      this.#setBuffering(false);
      void this.#end();
    });
    // These come late: a call may have changed everything again, and its echo would come back as another call
    hear("play", () => {
      if (this.#shouldPlay || video.paused) return;
      this.#shouldPlay = true;
      this.#listener.playedFromOutside?.();
    });
    hear("pause", () => {
      if (!this.#shouldPlay || !video.paused || video.ended || video.error) return;
      this.#shouldPlay = false;
      this.#listener.pausedFromOutside?.();
    });
  }

  /** To the browser a file that breaks off has just ended. */
  async #end(): Promise<void> {
    const medium = this.#medium;
    // What went wrong on the way is no matter to who has seen the end
    const missing = this.#toldLength - this.#lastSeenAt;
    // A stream may lack its last part, and says itself when it broke off
    const isStream = medium?.presentation?.stream != null;
    const isCut = isStream ? false : Number.isFinite(missing) ? missing > largestGapAtEnd : null;
    const error = isCut === false ? null : ((await medium?.fault()) ?? (isCut ? new MediaError("damaged") : null));
    if (this.#medium !== medium) return;
    if (error) this.#break(error);
    else this.#listener.ended?.();
  }
}

/** Since the element was filled. A live stream plays at 0 for a moment before it goes to the present. */
function secondsPlayed({ played }: HTMLVideoElement): number {
  let seconds = 0;
  for (let part = 0; part < played.length; part++) seconds += played.end(part) - played.start(part);
  return seconds;
}
