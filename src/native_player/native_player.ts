import { effect, type ReadonlySignal, signal } from "@preact/signals";
import type { VNode } from "preact";
import type { MediaError } from "../browser_platform/media_engine/media_error.ts";
import { hearMediaKeys } from "../browser_platform/media_engine/media_keys.ts";
import type { MediaServiceClient } from "../browser_platform/media_engine/media_service_client.ts";
import type { Medium } from "../browser_platform/media_engine/medium.ts";
import {
  canShowInPicture,
  hearPictureInPicture,
  leavePictureInPicture,
} from "../browser_platform/media_engine/picture_in_picture.ts";
import { createWakelock } from "../browser_platform/window_controls.ts";
import type { MediaVolume } from "../platform/media_volume.ts";
import { Bars } from "../player/controls/bars.ts";
import type { ControlledPlayer } from "../player/controls/controlled_player.ts";
import { Scrubber } from "../player/controls/seek/scrubber.ts";
import { loadAudioSelection } from "../player/memory/audio_selection.ts";
import { audioTracksFromMaps } from "../player/tracks/audio_matching.ts";
import { rememberAudio } from "../player/tracks/audio_tracks.ts";
import { closestTrack } from "../player/tracks/closest_track.ts";
import type { AddedSubtitle } from "../shared/channels/native_player.ts";
import { errorText, log } from "../shared/log.ts";
import type {
  NativeCommandName,
  NativePlayerLaunch,
  NativePlayerReport,
  NativePlayerStatus,
  NativeTorrentStats,
} from "../shared/native_player.ts";
import { type VideoScale, videoScales } from "../shared/video_scale.ts";
import { Levels } from "./controls/levels.ts";
import type { PanelName } from "./controls/panels/panel_names.ts";
import { Playback } from "./playback/native_playback.ts";
import { SubtitleTracks } from "./playback/subtitle_tracks.ts";
import { hearBackButton } from "./window/back_button.ts";
import { Fullscreen } from "./window/fullscreen.ts";
import type { Area } from "./window/mini_place.ts";
import { type FramePlace, PlayerFrame } from "./window/player_frame.ts";

export type NativePlayerParts = {
  service: MediaServiceClient;
  volume: MediaVolume;
  report(event: NativePlayerReport): void;
  /** The view for the player's own window. */
  draw(player: NativePlayer, frameWindow: Window): VNode;
};

const progressMs = 1000;
const messageMs = 3500;
const noStatus: NativePlayerStatus = { phase: "none" };

/** The full-screen player, as its channel sees it. It lives until it is closed, whatever the application does. */
export class NativePlayer implements ControlledPlayer {
  readonly #parts: NativePlayerParts;
  readonly #launch = signal<NativePlayerLaunch | null>(null);
  readonly #place = signal<FramePlace>("gone");
  readonly #status = signal(noStatus);
  readonly #torrentStats = signal<NativeTorrentStats | null>(null);
  readonly #episodeSteps = signal({ hasPrevious: false, hasNext: false });
  readonly #message = signal<string | null>(null);
  readonly #scale = signal<VideoScale>("fit");
  readonly #isInPicture = signal(false);
  readonly #keepAwake = createWakelock();
  #frame: PlayerFrame | null = null;
  #closed = new AbortController();
  /** Of the present medium. */
  #releaseKeys = () => {};
  #keepClear: readonly Area[] = [];
  #messageTimer = 0;
  #isAdShowing = false;
  /** Playback goes on when the player comes back from where it had to pause. */
  #resumes = false;

  readonly playback: Playback;
  readonly subtitles: SubtitleTracks;
  readonly scrubber: Scrubber;
  readonly bars: Bars<PanelName>;
  readonly areControlsInView = signal(true);
  readonly levels: Levels;
  readonly fullscreen = new Fullscreen();

  readonly launch: ReadonlySignal<NativePlayerLaunch | null> = this.#launch;
  readonly place: ReadonlySignal<FramePlace> = this.#place;
  readonly status: ReadonlySignal<NativePlayerStatus> = this.#status;
  readonly torrentStats: ReadonlySignal<NativeTorrentStats | null> = this.#torrentStats;
  readonly episodeSteps: ReadonlySignal<{ hasPrevious: boolean; hasNext: boolean }> = this.#episodeSteps;
  readonly message: ReadonlySignal<string | null> = this.#message;
  readonly scale: ReadonlySignal<VideoScale> = this.#scale;
  /** The browser shows the video in a window of its own. */
  readonly isInPicture: ReadonlySignal<boolean> = this.#isInPicture;

  constructor(parts: NativePlayerParts) {
    this.#parts = parts;
    this.levels = new Levels(parts.volume);
    const { service, volume, report } = parts;
    this.playback = new Playback({
      service,
      volume,
      listener: {
        opened: () => this.#chooseAudio().catch((error) => log(`Unable to restore the sound: ${errorText(error)}`)),
        initialized: (medium) => {
          this.#frame?.setPictureShape(medium.width, medium.height);
          this.#reportInitialized();
          void this.#chooseSubtitles();
        },
        buffering: (on) => report({ type: "buffering", on }),
        failed: (error) => this.#reportError(error),
        notice: (message) => this.showMessage(message),
        refused: (code) => report({ type: "authFailure", code }),
        ended: () => {
          this.#reportProgress();
          report({ type: "ended" });
          this.bars.show();
        },
      },
    });
    this.subtitles = new SubtitleTracks(this.playback);
    this.scrubber = new Scrubber(this.playback);
    this.bars = new Bars(() => this.playback.isPlaying.value && this.scrubber.target.value === null);
    // The application may be gone before the next report
    this.playback.video.addEventListener("seeked", () => this.#frame && this.#reportProgress());
    hearPictureInPicture(this.playback.video, {
      started: () => {
        this.#isInPicture.value = true;
      },
      stopped: () => {
        this.#isInPicture.value = false;
      },
    });
  }

  get isManaged(): boolean {
    return this.#launch.value?.managed ?? false;
  }

  /** The application may still try something else while it manages the playback. */
  get hasFailed(): boolean {
    const isOwnFailure = !this.isManaged && this.playback.error.value !== null;
    return this.#status.value.phase === "failed" || isOwnFailure;
  }

  open(launch: NativePlayerLaunch): void {
    this.#startSession();
    this.#begin("open", launch);
  }

  load(launch: NativePlayerLaunch): void {
    this.#startSession();
    this.#begin("load", launch);
  }

  async close(): Promise<void> {
    const { positionMs, durationMs } = this.#progress();
    const frame = this.#frame;
    this.#frame = null;
    let stopped: Promise<void> | null = null;
    if (frame) {
      this.#closed.abort();
      this.#releaseKeys();
      this.#show("gone");
      frame.close();
      void this.fullscreen.leave();
      await leavePictureInPicture(this.playback.video);
      // The application needn't wait until the host has cleaned up
      stopped = this.playback.stop();
    }
    this.#parts.report({ type: "closed", positionMs, durationMs });
    await stopped;
  }

  minimize(): boolean {
    if (!this.#frame || this.#isAdShowing) return false;
    this.bars.hide();
    void this.fullscreen.leave();
    this.#frame.keepClearOf(this.#keepClear);
    this.#show("mini");
    return true;
  }

  expand(): void {
    if (!this.#frame) return;
    void leavePictureInPicture(this.playback.video);
    this.#show("full");
    this.bars.show();
  }

  async retry(): Promise<void> {
    this.#status.value = noStatus;
    // The answer tells that it was accepted; what comes of it are events
    void this.playback.reload();
  }

  showApp(): void {
    if (!this.#frame || this.#place.value === "behind") return;
    this.#interrupt();
    this.#show("behind");
  }

  /** Playing on, if it had to pause for what was in front or for an episode that isn't there. */
  bringToFront(): void {
    if (!this.#frame) return;
    this.#show("full");
    if (!this.#isAdShowing) this.#goOn();
  }

  pause(): void {
    this.playback.pause();
    this.#resumes = false;
    this.#reportProgress();
  }

  playFrom(positionMs: number): void {
    if (!this.#frame) return;
    this.playback.seek(positionMs);
    void this.playback.play();
  }

  showMessage(text: string): void {
    clearTimeout(this.#messageTimer);
    this.#message.value = text;
    this.#messageTimer = window.setTimeout(() => {
      this.#message.value = null;
    }, messageMs);
  }

  setStatus(status: NativePlayerStatus): void {
    this.#status.value = status;
    if (status.phase !== "failed") return;
    // What was said before no longer holds
    this.#message.value = null;
    this.bars.show();
  }

  setEpisodeSteps(steps: { hasPrevious: boolean; hasNext: boolean }): void {
    this.#episodeSteps.value = steps;
  }

  setTorrentStats(stats: NativeTorrentStats): void {
    this.#torrentStats.value = stats;
  }

  async addSubtitle(subtitle: AddedSubtitle): Promise<void> {
    await this.subtitles.add(subtitle);
  }

  keepMiniClearOf(areas: readonly Area[]): void {
    this.#keepClear = areas;
    if (this.#place.value === "mini") this.#frame?.keepClearOf(areas);
  }

  setAdShowing(isShowing: boolean): void {
    if (isShowing === this.#isAdShowing) return;
    this.#isAdShowing = isShowing;
    if (!this.#frame) return;
    if (isShowing) {
      this.#interrupt();
      if (this.#place.value === "mini") this.#frame.show("behind");
    } else {
      this.#frame.show(this.#place.value);
      if (this.#place.value !== "behind") this.#goOn();
    }
  }

  renew(uri: string, headers: Readonly<Record<string, string>>): Promise<string> {
    return this.playback.renew(uri, headers);
  }

  // What the controls do

  /** The application decides while it manages the playback; otherwise the player does it by itself. */
  ask(name: NativeCommandName, more: { index?: number } = {}): void {
    if (this.isManaged) this.#parts.report({ type: "command", name, ...more });
    else if (name === "back") void this.close();
    else if (name === "minimize") this.minimize();
    else if (name === "expand") this.expand();
    else if (name === "retry") void this.retry();
  }

  stepEpisode(direction: -1 | 1): void {
    const { hasPrevious, hasNext } = this.#episodeSteps.value;
    if (!(direction < 0 ? hasPrevious : hasNext)) return;
    this.#interrupt();
    this.ask(direction < 0 ? "previousEpisode" : "nextEpisode");
  }

  async translateSubtitles(language: string): Promise<void> {
    const label = this.subtitles.selected.value?.label ?? language;
    const content = await this.subtitles.text().catch(() => null);
    this.#parts.report({ type: "command", name: "translate", content: content ?? "", language, label });
  }

  /** Panels first, one after the other, then the bars, then the player. */
  goBack({ hidesBars }: { hidesBars: boolean }): void {
    const { bars } = this;
    if (bars.isLocked.value) bars.show();
    else if (this.scrubber.target.value !== null) this.scrubber.forget();
    else if (bars.panel.value !== null) bars.leavePanel();
    else if (hidesBars && bars.areShown.value && this.#hasPicture) bars.hide();
    else this.ask("back");
  }

  /** Without one there is only the way out. */
  get #hasPicture(): boolean {
    const phase = this.playback.phase.value;
    return (phase === "ready" || phase === "ended") && !this.hasFailed;
  }

  togglePlay(): void {
    this.scrubber.settle();
    if (this.playback.isPlaying.value) this.playback.pause();
    else void this.playback.play();
    this.#reportProgress();
  }

  setScale(scale: VideoScale): void {
    this.#scale.value = scale;
  }

  chooseAudio(index: number): void {
    void this.playback.selectAudio(index);
    const track = audioTracksFromMaps(this.playback.audioTracks.value).find((track) => track.index === index);
    const memory = this.#launch.value?.memory;
    if (memory && track) rememberAudio(memory, track);
  }

  setSubtitleStyle(style: { size?: number; color?: number }): void {
    this.subtitles.setStyle(style);
    this.#parts.report({ type: "subtitleStyle", ...this.subtitles.style.value });
  }

  get canShowInPicture(): boolean {
    return canShowInPicture(this.playback.video);
  }

  async showInPicture(): Promise<void> {
    await this.playback.video.requestPictureInPicture().catch(() => {});
  }

  moveMini(byX: number, byY: number): void {
    this.#frame?.moveMini(byX, byY);
  }

  resizeMini(byWidth: number): void {
    this.#frame?.resizeMini(byWidth);
  }

  settleMini(): void {
    this.#frame?.settleMini();
  }

  #startSession(): void {
    if (this.#frame) return;
    const frame = new PlayerFrame();
    this.#frame = frame;
    this.playback.setSpeed(1);
    this.#closed = new AbortController();
    const { signal } = this.#closed;
    frame.draw(this.#parts.draw(this, frame.window));
    const timer = setInterval(() => {
      if (this.playback.isPlaying.value) this.#reportProgress();
    }, progressMs);
    const stopWaking = effect(() => void this.#keepAwake(this.playback.isPlaying.value));
    signal.addEventListener("abort", () => {
      clearInterval(timer);
      stopWaking();
      void this.#keepAwake(false);
    });
    document.addEventListener("visibilitychange", () => this.#followVisibility(), { signal });
    hearBackButton({
      isWanted: () => this.#place.value === "full",
      goBack: () => this.goBack({ hidesBars: false }),
      signal,
    });
  }

  #begin(method: string, launch: NativePlayerLaunch): void {
    // Names only: addresses and headers are secret
    console.debug(`[Native player] ${method}: ${Object.keys(launch).join(", ")}`);
    this.#launch.value = launch;
    this.#frame!.title = launch.title || "Lumora";
    this.#status.value = noStatus;
    this.#torrentStats.value = null;
    this.#episodeSteps.value = { hasPrevious: launch.hasPreviousEpisode, hasNext: launch.hasNextEpisode };
    this.#resumes = false;
    this.scrubber.forget();
    if (this.#place.value !== "full") this.#show("full");
    if (matchMedia("(pointer: coarse)").matches) void this.fullscreen.enter();
    const isRunning = this.playback.phase.value === "ready" || this.playback.phase.value === "ended";
    if (launch.adopt && isRunning) {
      // The answer to the call goes first
      setTimeout(() => this.#reportInitialized());
      return;
    }
    this.#scale.value = videoScales.find((scale) => scale === launch.scale) ?? "fit";
    if (launch.subtitleSize !== null) this.subtitles.setStyle({ size: launch.subtitleSize });
    if (launch.subtitleColor !== null) this.subtitles.setStyle({ color: launch.subtitleColor });
    this.subtitles.reset(launch);
    this.bars.show();
    this.#hearOutsideKeys(launch);
    void this.playback.load(mediumOf(launch), launch.startPositionMs, launch.volumeBoost);
  }

  #hearOutsideKeys({ title, subtitle, artwork }: NativePlayerLaunch): void {
    const { playback } = this;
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

  #show(place: FramePlace): void {
    const wasMini = this.#place.value === "mini";
    this.#place.value = place;
    this.#frame?.show(place);
    if (wasMini !== (place === "mini")) this.#parts.report({ type: "mini", showing: place === "mini" });
  }

  async #chooseSubtitles(): Promise<void> {
    const launch = this.#launch.value;
    await this.playback.refreshTracks();
    if (launch === this.#launch.value) await this.subtitles.selectFirst();
  }

  /** What the viewer chose, else what the application prefers. */
  async #chooseAudio(): Promise<void> {
    const launch = this.#launch.value;
    if (!launch) return;
    const chosen = await loadAudioSelection(launch.memory);
    const wanted = [chosen, ...launch.preferredAudioLanguages.map((language) => ({ language }))];
    if (!wanted.some(Boolean)) return;
    await this.playback.refreshTracks();
    if (launch !== this.#launch.value) return;
    const tracks = this.playback.audioTracks.value;
    const known = audioTracksFromMaps(tracks);
    const index = wanted.map((track) => track && closestTrack(known, track)?.index).find((found) => found != null);
    const track = tracks.find((each) => each.index === index);
    if (track && !track.selected) await this.playback.selectAudio(track.index);
  }

  #followVisibility(): void {
    if (this.#launch.value?.background || this.#isInPicture.value) return;
    if (document.visibilityState === "hidden") this.#interrupt();
    else if (this.#place.value !== "behind") this.#goOn();
  }

  #interrupt(): void {
    this.#resumes ||= this.playback.isPlaying.value;
    this.playback.pause();
    this.#reportProgress();
  }

  #goOn(): void {
    if (this.#resumes) void this.playback.play();
    this.#resumes = false;
  }

  #progress() {
    const { playback } = this;
    return {
      positionMs: Math.round(playback.positionMs.value),
      durationMs: playback.durationMs,
      bufferedMs: playback.bufferedMs,
    };
  }

  #reportProgress(): void {
    this.#parts.report({ type: "progress", ...this.#progress() });
  }

  #reportInitialized(): void {
    this.#parts.report({ type: "initialized", ...this.playback.medium.value });
  }

  #reportError({ codeNumber, codeName, message, httpStatus }: MediaError): void {
    const status = httpStatus === null ? {} : { httpStatus };
    this.#parts.report({ type: "error", code: codeNumber, name: codeName, message, ...status });
  }
}

function mediumOf({ uri, headers, formatHint, drmLicenseUrl, drmHeaders }: NativePlayerLaunch): Medium {
  const drm = drmLicenseUrl ? { licenceUrl: drmLicenseUrl, headers: drmHeaders } : null;
  return { url: uri, headers, format: formatHint, drm };
}
