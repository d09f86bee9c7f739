/*
 * Joins playback, window, bars, scrubber and tracks into one player that the channel commands and
 * the controls draw. A launch starts a session if the window is closed, then resets what belonged
 * to the former medium and loads the new one; events of the playback come back through its
 * listener and go out as reports. The current launch also serves as a token: work that waited
 * compares it to see whether it is still wanted. Pauses that the player makes by itself go through
 * one shared interruption, so that it can tell them from the viewer's own.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import type { VNode } from "preact";
import { hearMediaKeys } from "../browser_platform/media_engine/media_keys.ts";
import type { MediaServiceClient } from "../browser_platform/media_engine/media_service_client.ts";
import type { Medium } from "../browser_platform/media_engine/medium.ts";
import type { MediaVolume } from "../platform/media_volume.ts";
import { Bars } from "../player_kit/controls/bars.ts";
import type { ControlledPlayer } from "../player_kit/controls/controlled_player.ts";
import { Scrubber } from "../player_kit/controls/scrubber.ts";
import { appName } from "../shared/app_name.ts";
import { errorText, log } from "../shared/log.ts";
import type {
  NativeCommandName,
  NativePlayerLaunch,
  NativePlayerReport,
  NativePlayerStatus,
} from "../shared/native_player.ts";
import { type VideoScale, videoScales } from "../shared/video_scale.ts";
import { Announcements } from "./announcements.ts";
import { Levels } from "./controls/levels.ts";
import type { PanelName } from "./controls/panels/panel_names.ts";
import { AudioTracks } from "./playback/audio_tracks.ts";
import { Interruption } from "./playback/interruption.ts";
import { Playback } from "./playback/native_playback.ts";
import { PlaybackReports } from "./playback/playback_reports.ts";
import { SubtitleTracks } from "./playback/subtitle_tracks.ts";
import { hearBackButton } from "./window/back_button.ts";
import { keepAwake } from "./window/keep_awake.ts";
import { PictureInPicture } from "./window/picture_in_picture.ts";
import { PlayerWindow } from "./window/player_window.ts";

export type NativePlayerParts = {
  service: MediaServiceClient;
  volume: MediaVolume;
  report(event: NativePlayerReport): void;
  /** The view for the player's own window. */
  draw(player: NativePlayer, frameWindow: Window): VNode;
};

/**
 * How often the place is reported while the film plays.
 */
const progressMs = 1000;

/** The full-screen player, as its channel sees it. It lives until it is closed, whatever the application does. */
export class NativePlayer implements ControlledPlayer {
  readonly #parts: NativePlayerParts;
  readonly #launch = signal<NativePlayerLaunch | null>(null);
  readonly #scale = signal<VideoScale>("fit");
  readonly #reports: PlaybackReports;
  readonly #interruption: Interruption;
  /**
   * One for each session. Aborting it ends the progress timer and what else was started with its
   * signal; #startSession() puts a new one here.
   */
  #closed = new AbortController();
  /** Of the present medium. */
  #releaseKeys = () => {};
  /**
   * Kept up to date even while the window is closed, so a session that begins during an ad knows
   * of it.
   */
  #isAdShowing = false;

  readonly playback: Playback;
  readonly audio: AudioTracks;
  readonly subtitles: SubtitleTracks;
  readonly scrubber: Scrubber;
  readonly bars: Bars<PanelName>;
  readonly areControlsInView = signal(true);
  readonly levels: Levels;
  readonly window: PlayerWindow;
  readonly pictureInPicture: PictureInPicture;
  readonly announced = new Announcements();

  readonly launch: ReadonlySignal<NativePlayerLaunch | null> = this.#launch;
  readonly scale: ReadonlySignal<VideoScale> = this.#scale;

  constructor(parts: NativePlayerParts) {
    this.#parts = parts;
    this.levels = new Levels(parts.volume);
    const { service, volume, report } = parts;
    this.window = new PlayerWindow((showing) => report({ type: "mini", showing }));
    this.playback = new Playback({
      service,
      volume,
      listener: {
        // The error is caught here because the playback waits for this promise before it plays. A
        // rejection would make it skip both the start and the `initialized` event.
        opened: () =>
          this.audio.selectFirst().catch((error) => log(`Unable to restore the sound: ${errorText(error)}`)),
        initialized: (medium) => {
          this.window.setPictureShape(medium.width, medium.height);
          this.#reports.initialized();
          void this.#chooseSubtitles();
        },
        buffering: (on) => report({ type: "buffering", on }),
        failed: (error) => this.#reports.error(error),
        notice: (message) => this.announced.showMessage(message),
        refused: (code) => report({ type: "authFailure", code }),
        ended: () => {
          // The final place goes out before the end is told.
          this.#reports.progress();
          report({ type: "ended" });
          this.bars.show();
        },
      },
    });
    this.#reports = new PlaybackReports(this.playback, report);
    this.#interruption = new Interruption(this.playback);
    this.pictureInPicture = new PictureInPicture(this.playback.video);
    this.audio = new AudioTracks(this.playback, this.#launch);
    this.subtitles = new SubtitleTracks(this.playback);
    this.scrubber = new Scrubber(this.playback);
    // True only while the film plays and no place is being sought with the scrubber.
    this.bars = new Bars(() => this.playback.isPlaying.value && this.scrubber.target.value === null);
    // The application may be gone before the next report
    this.playback.video.addEventListener("seeked", () => this.window.isOpen && this.#reports.progress());
  }

  get isManaged(): boolean {
    return this.#launch.value?.managed ?? false;
  }

  /** The application may still try something else while it manages the playback. */
  get hasFailed(): boolean {
    // A managed player with a playback error hasn't failed yet by this rule; it has once the
    // application sends the status "failed".
    const isOwnFailure = !this.isManaged && this.playback.error.value !== null;
    return this.announced.status.value.phase === "failed" || isOwnFailure;
  }

  /**
   * Does the same as load() apart from the name in the debug log; whether a session is started
   * depends on the window, not on which of the two was called.
   */
  open(launch: NativePlayerLaunch): void {
    this.#startSession();
    this.#begin("open", launch);
  }

  load(launch: NativePlayerLaunch): void {
    this.#startSession();
    this.#begin("load", launch);
  }

  async close(): Promise<void> {
    // Read before anything is torn down, since stopping unloads the medium whose place is
    // reported.
    const { positionMs, durationMs } = this.#reports.place();
    let stopped: Promise<void> | null = null;
    // A player that is already closed skips the teardown but still reports "closed".
    if (this.window.isOpen) {
      this.#closed.abort();
      this.#releaseKeys();
      this.window.close();
      void this.window.fullscreen.leave();
      await this.pictureInPicture.leave();
      // The application needn't wait until the host has cleaned up
      stopped = this.playback.stop();
    }
    // Sent once the window is gone but before the engine has finished unloading; the promise of
    // close() itself waits for that too.
    this.#parts.report({ type: "closed", positionMs, durationMs });
    await stopped;
  }

  minimize(): boolean {
    // The answer tells the caller whether the window did become small; an ad keeps it from doing
    // so.
    if (!this.window.isOpen || this.#isAdShowing) return false;
    this.bars.hide();
    void this.window.fullscreen.leave();
    this.window.show("mini");
    return true;
  }

  expand(): void {
    if (!this.window.isOpen) return;
    this.#fillWindow();
    this.bars.show();
  }

  async retry(): Promise<void> {
    this.announced.clearStatus();
    // The answer tells that it was accepted; what comes of it are events
    void this.playback.reload();
  }

  showApp(): void {
    // A second call while the window is already behind would only pause and report again.
    if (!this.window.isOpen || this.window.place.value === "behind") return;
    this.#interrupt();
    this.window.show("behind");
  }

  /** Playing on, if it had to pause for what was in front or for an episode that isn't there. */
  bringToFront(): void {
    if (!this.window.isOpen) return;
    this.window.show("full");
    // While an ad shows, the interruption is left pending, and setAdShowing(false) ends it later.
    if (!this.#isAdShowing) this.#interruption.end();
  }

  pause(): void {
    this.playback.pause();
    // Comes after a pause that was asked for: without it, a film interrupted earlier would start
    // again when the window comes to the front or an ad ends.
    this.#interruption.forget();
    this.#reports.progress();
  }

  playFrom(positionMs: number): void {
    if (!this.window.isOpen) return;
    // The seek has to come first. play() on an ended film goes to 0, but seek() has by then turned
    // "ended" into "ready", so the wanted place stays.
    this.playback.seek(positionMs);
    void this.playback.play();
  }

  setStatus(status: NativePlayerStatus): void {
    this.announced.setStatus(status);
    if (status.phase === "failed") this.bars.show();
  }

  setAdShowing(isShowing: boolean): void {
    // Only changes count, so repeated messages neither pause nor resume anything.
    if (isShowing === this.#isAdShowing) return;
    this.#isAdShowing = isShowing;
    if (!this.window.isOpen) return;
    if (isShowing) {
      this.#interrupt();
      this.window.hideMini(true);
    } else {
      this.window.hideMini(false);
      // Behind the application the film stays paused after the ad; bringToFront() resumes it.
      if (this.window.place.value !== "behind") this.#interruption.end();
    }
  }

  // What the controls do

  /** The application decides while it manages the playback; otherwise the player does it by itself. */
  ask(name: NativeCommandName, more: { index?: number } = {}): void {
    // Without management, only the four names below do something; "nextEpisode", for example, is
    // passed over.
    if (this.isManaged) this.#parts.report({ type: "command", name, ...more });
    else if (name === "back") void this.close();
    else if (name === "minimize") this.minimize();
    else if (name === "expand") this.expand();
    else if (name === "retry") void this.retry();
  }

  stepEpisode(direction: -1 | 1): void {
    const { hasPrevious, hasNext } = this.announced.episodeSteps.value;
    if (!(direction < 0 ? hasPrevious : hasNext)) return;
    // Pauses while the next episode is awaited. The pause is dropped by #begin() when a launch
    // arrives, or ended by bringToFront() when none does.
    this.#interrupt();
    this.ask(direction < 0 ? "previousEpisode" : "nextEpisode");
  }

  async translateSubtitles(language: string): Promise<void> {
    const label = this.subtitles.selected.value?.label ?? language;
    // A text that can't be read becomes an empty one, so the command still reaches the application
    // with its language and label.
    const content = await this.subtitles.text().catch(() => null);
    this.#parts.report({ type: "command", name: "translate", content: content ?? "", language, label });
  }

  /** Panels first, one after the other, then the bars, then the player. */
  goBack({ hidesBars }: { hidesBars: boolean }): void {
    // Each call undoes one thing. With a sought place and an open panel, the first call drops the
    // place, the second leaves the panel, and a later one gets to the bars or the way out. A
    // locked player shows its bars and goes no further.
    const { bars } = this;
    if (bars.isLocked.value) bars.show();
    else if (this.scrubber.target.value !== null) this.scrubber.forget();
    else if (bars.panel.value !== null) bars.leavePanel();
    else if (hidesBars && bars.areShown.value && this.#hasPicture) bars.hide();
    else this.ask("back");
  }

  /** Without one there is only the way out. */
  get #hasPicture(): boolean {
    // While loading or after a failure this is false, so goBack() asks to leave even where it
    // might have hidden the bars.
    const phase = this.playback.phase.value;
    return (phase === "ready" || phase === "ended") && !this.hasFailed;
  }

  /** Who watches it again sees the picture at once. */
  togglePlay(): void {
    this.scrubber.settle();
    // Checked before play(), which seeks to 0 and thereby ends the "ended" phase.
    if (this.playback.phase.value === "ended") this.bars.hide();
    if (this.playback.isPlaying.value) this.playback.pause();
    else void this.playback.play();
    this.#reports.progress();
  }

  setScale(scale: VideoScale): void {
    this.#scale.value = scale;
  }

  setSubtitleStyle(style: { size?: number; color?: number }): void {
    this.subtitles.setStyle(style);
    // Reports the style after the change rather than the argument, which may hold just a size or
    // just a colour.
    this.#parts.report({ type: "subtitleStyle", ...this.subtitles.style.value });
  }

  #startSession(): void {
    // A launch into an open window keeps its session, or timers and listeners would pile up with
    // each episode. The chosen speed survives for the same reason: it goes back to 1 only with a
    // new session.
    if (this.window.isOpen) return;
    this.playback.setSpeed(1);
    // An aborted controller stays aborted, and listeners added with its signal would never be
    // registered.
    this.#closed = new AbortController();
    const { signal } = this.#closed;
    this.window.open((frameWindow) => this.#parts.draw(this, frameWindow));
    const timer = setInterval(() => {
      // The timer runs through pauses as well but stays silent in them.
      if (this.playback.isPlaying.value) this.#reports.progress();
    }, progressMs);
    signal.addEventListener("abort", () => clearInterval(timer));
    keepAwake(this.playback.isPlaying, signal);
    document.addEventListener("visibilitychange", () => this.#followVisibility(), { signal });
    hearBackButton({
      // In the small window or behind the application, the back button isn't the player's.
      isWanted: () => this.window.place.value === "full",
      goBack: () => this.goBack({ hidesBars: false }),
      signal,
    });
  }

  #begin(method: string, launch: NativePlayerLaunch): void {
    // Names only: addresses and headers are secret
    console.debug(`[Native player] ${method}: ${Object.keys(launch).join(", ")}`);
    // Set before anything is loaded, because the choice of sound and subtitles reads it and later
    // compares against it.
    this.#launch.value = launch;
    this.window.setTitle(launch.title || appName);
    this.announced.reset(launch);
    // A pause noted for the former medium mustn't start this one.
    this.#interruption.forget();
    this.scrubber.forget();
    if (this.window.place.value !== "full") this.#fillWindow();
    if (matchMedia("(pointer: coarse)").matches) void this.window.fullscreen.enter();
    const isRunning = this.playback.phase.value === "ready" || this.playback.phase.value === "ended";
    // An adopted launch takes over the medium that runs already: title and announcements are new,
    // while scale, subtitles and playback stay untouched. If the phase is still "loading" or has
    // "failed", the launch is loaded like any other.
    if (launch.adopt && isRunning) {
      // The answer to the call goes first
      setTimeout(() => this.#reports.initialized());
      return;
    }
    // A scale that isn't in the list becomes "fit".
    this.#scale.value = videoScales.find((scale) => scale === launch.scale) ?? "fit";
    // Null leaves the size as it is; the same goes for the colour.
    if (launch.subtitleSize !== null) this.subtitles.setStyle({ size: launch.subtitleSize });
    if (launch.subtitleColor !== null) this.subtitles.setStyle({ color: launch.subtitleColor });
    this.subtitles.reset(launch);
    this.bars.show();
    this.#hearOutsideKeys(launch);
    // Not awaited, so the call returns while the medium is still opening; the outcome arrives
    // through the listener.
    void this.playback.load(mediumOf(launch), launch.startPositionMs, launch.volumeBoost, launch.quality);
  }

  #fillWindow(): void {
    void this.pictureInPicture.leave();
    this.window.show("full");
  }

  #hearOutsideKeys({ title, subtitle, artwork }: NativePlayerLaunch): void {
    const { playback } = this;
    // The keys of the former medium are let go first, so one set at a time is held.
    this.#releaseKeys();
    this.#releaseKeys = hearMediaKeys({
      service: this.#parts.service,
      video: playback.video,
      title,
      author: subtitle,
      artwork,
      play: () => void playback.play(),
      pause: () => playback.pause(),
      seek: (positionMs) => playback.seek(positionMs),
    });
  }

  async #chooseSubtitles(): Promise<void> {
    const launch = this.#launch.value;
    await this.playback.refreshTracks();
    // Another launch may have come while the tracks were fetched; it makes its own choice, and
    // this one must not interfere.
    if (launch === this.#launch.value) await this.subtitles.selectFirst();
  }

  #followVisibility(): void {
    // With background play or picture in picture, hiding the page neither pauses the film nor
    // resumes it.
    if (this.#launch.value?.background || this.pictureInPicture.isOn) return;
    if (document.visibilityState === "hidden") this.#interrupt();
    else if (this.window.place.value !== "behind") this.#interruption.end();
  }

  #interrupt(): void {
    // Pauses before the report, so the place that goes out is the one where the film stopped.
    this.#interruption.begin();
    this.#reports.progress();
  }
}

function mediumOf({ uri, headers, formatHint, drmLicenseUrl, drmHeaders }: NativePlayerLaunch): Medium {
  // Without a licence address there is no protection to set up, and the headers for it are
  // dropped.
  const drm = drmLicenseUrl ? { licenceUrl: drmLicenseUrl, headers: drmHeaders } : null;
  return { url: uri, headers, format: formatHint, drm };
}
