/*
 * Puts one object in front of the functions that open, play and tune a film. `TarvixController`
 * makes a `ControllerState` and passes it to functions of other modules, which read and change it;
 * the changes come back to views as signals through `state`, and to listeners as events. Making a
 * controller starts the opening of its source at once, without waiting for the outcome. Whoever
 * holds the controller ends it with `dispose`, which starts saving the progress before it lets go
 * of the engine's player.
 */
import type { ReadonlySignal, Signal } from "@preact/signals";
import { platform } from "../../platform/index.ts";
import type { LifecycleState } from "../../platform/lifecycle.ts";
import type { TarvixEngine } from "../../player_kit/settings/engine_preference.ts";
import { showPlayerSettings } from "../../player_kit/settings/screen/show_player_settings.ts";
import { isTorrent, type TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import type { ManifestAudioTrack, ManifestVideoTrack } from "../../player_kit/sources/film_tracks.ts";
import type { TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { errorText, log } from "../../shared/log.ts";
import type { SyncPoint } from "../../shared/subtitles/subtitle_sync.ts";
import type { TarvixControlsConfiguration } from "../configuration/controls_configuration.ts";
import type { TarvixConfiguration, TarvixEvent, VideoFit } from "../configuration/player_configuration.ts";
import type { TarvixControllerEvent, TarvixEventType } from "../configuration/player_enums.ts";
import { translationsForLocale } from "../configuration/translations.ts";
import type { VideoValue } from "../engines/video_value.ts";
import { resolveEngine } from "./opening/engine_choice.ts";
import { dropEnginePlayer } from "./opening/engine_player.ts";
import { switchEngine } from "./opening/engine_switch.ts";
import { type SetupOptions, setupDataSource } from "./opening/opening.ts";
import { retryCurrentSource } from "./opening/retry.ts";
import { followTorrentSession, releaseTorrentSession } from "./opening/torrent_session.ts";
import {
  beginControlsHold,
  endControlsHold,
  holdControlsDuring,
  setControlsEnabled,
} from "./playing/controls_visibility.ts";
import { canEnterPictureInPicture, enablePictureInPicture, setFullScreen } from "./playing/full_screen.ts";
import { persistPlaybackProgress } from "./playing/keep_progress.ts";
import { onAppLifecycleChanged, onPlayerVisibilityChanged } from "./playing/lifecycle.ts";
import {
  cancelNextVideoCountdown,
  pause,
  play,
  playNextVideo,
  seekTo,
  setSpeed,
  setVolume,
} from "./playing/transport.ts";
import { renewDataSource, retryInEngine } from "./renewal.ts";
import { restorePreferences } from "./restore_preferences.ts";
import { ControllerState, type TarvixEventListener } from "./state/controller_state.ts";
import {
  finishSubtitleStyle,
  keepSyncPoint,
  setSubtitleDelay,
  setSubtitleFontColor,
  setSubtitleFontSize,
  setSubtitleSync,
  upsertSubtitleSource,
} from "./subtitle_settings.ts";
import { listAudioTracks, selectAudioTrack } from "./tracks/audio_tracks.ts";
import { setVideoTrack } from "./tracks/quality.ts";
import { addSubtitleSource } from "./tracks/subtitle_choice.ts";
import { chooseSubtitle, listSubtitles } from "./tracks/subtitle_menu.ts";

/** The signals of a state, for reading. */
type Observed<T> = {
  /**
   * A key whose field is not a signal becomes `never` and so drops out of the type; the others can
   * no longer be assigned through it. `hasPlayed`, for example, is left as a `ReadonlySignal`,
   * while the methods of the state are out of reach. The types alone hold this up: at run time
   * views get the very same object.
   */
  readonly [K in keyof T as T[K] extends Signal ? K : never]: T[K] extends Signal<infer V> ? ReadonlySignal<V> : never;
};

/**
 * Plays one source after another. Every screen with a player holds one; it begins with the source that it is made with,
 * and lives until `dispose`. Times in milliseconds.
 */
export class TarvixController {
  readonly #state: ControllerState;
  /**
   * Ends what `followTorrentSession` began in the constructor.
   */
  readonly #stopTorrents: () => void;

  /**
   * The arrow fields below are set before this body runs, so `this.setupDataSource` can be called
   * here already. `preferencesLoaded` is assigned first, so that the opening finds the promise in
   * place.
   */
  constructor(configuration: TarvixConfiguration, source: TarvixDataSource) {
    const state = new ControllerState(configuration, resolveEngine());
    this.#state = state;
    this.#stopTorrents = followTorrentSession(state);
    state.preferencesLoaded = restorePreferences(state);
    // Nobody waits for this promise, so its failure has to be caught here, or it would surface as
    // an unhandled rejection. A failure after `dispose` goes without a log line, as the film is no
    // longer wanted.
    this.setupDataSource(source, { startPosition: configuration.startAt }).catch((error) => {
      if (!state.isDisposed) log(`Initial data source setup failed: ${errorText(error)}`);
    });
  }

  /** What views observe. */
  get state(): Observed<ControllerState> {
    return this.#state;
  }

  /** What controls show as the state of the film. */
  get displayValue(): ReadonlySignal<VideoValue> {
    // A signal inside a signal: `.value` here takes the inner one out. An effect that calls this
    // getter therefore depends on the outer signal too and runs again when another inner signal
    // takes its place. The caller still has to read `.value` of the answer.
    return this.#state.displayValue.value;
  }

  get configuration(): TarvixConfiguration {
    return this.#state.configuration;
  }

  /** May be replaced before a source is opened. */
  get controlsConfiguration(): TarvixControlsConfiguration {
    return this.#state.controlsConfiguration.value;
  }

  /**
   * Replace the object as a whole; a change to a field inside it would notify no one.
   */
  set controlsConfiguration(next: TarvixControlsConfiguration) {
    this.#state.controlsConfiguration.value = next;
  }

  /** For something else than the controls were made for. */
  showTitle(title: string): void {
    // A copy with two fields changed, because the signal notifies when it gets another object.
    // `optionTitle` is cleared along with it, so nothing of the former title stays beside the new
    // one.
    this.controlsConfiguration = { ...this.controlsConfiguration, title, optionTitle: null };
  }

  /** Gives other torrents its options. */
  get templateSource(): TarvixDataSource | null {
    return this.#state.templateSource;
  }

  get isDisposed(): boolean {
    return this.#state.isDisposed;
  }

  get isPlaying(): boolean {
    // Passes through the signal of the engine's player, so an effect that reads this runs again
    // when that value changes.
    return this.#state.requireVideoController().value.value.isPlaying;
  }

  /**
   * Throws until a source has been set, so ask only when a film is being opened or is open.
   */
  get isLiveStream(): boolean {
    const source = this.#state.dataSource.value;
    if (!source) throw new Error("The data source has not been initialized");
    return source.liveStream;
  }

  /**
   * From here on the members are arrow functions in fields: each keeps its `this` and can be
   * handed to a view as a callback. The name inside the body is the imported function and not the
   * field, so nothing calls itself.
   */
  readonly setupDataSource = (source: TarvixDataSource, options?: SetupOptions) =>
    setupDataSource(this.#state, source, options);
  readonly retryCurrentSource = () => retryCurrentSource(this.#state);
  readonly renewDataSource = (url: string, headers: ReadonlyMap<string, string>) =>
    renewDataSource(this.#state, url, headers);
  readonly retryInEngine = () => retryInEngine(this.#state);
  readonly switchEngine = (engine: TarvixEngine, isForced?: boolean) => switchEngine(this.#state, engine, isForced);

  readonly play = () => play(this.#state);
  readonly pause = () => pause(this.#state);
  readonly seekTo = (position: number, resume?: boolean) => seekTo(this.#state, position, resume);
  readonly setVolume = (volume: number) => setVolume(this.#state, volume);
  readonly setSpeed = (speed: number) => setSpeed(this.#state, speed);
  readonly playNextVideo = () => playNextVideo(this.#state);
  readonly cancelNextVideoCountdown = () => cancelNextVideoCountdown(this.#state);

  readonly setVideoTrack = (track: ManifestVideoTrack) => setVideoTrack(this.#state, track);
  readonly listAudioTracks = () => listAudioTracks(this.#state);
  readonly selectAudioTrack = (track: ManifestAudioTrack) => selectAudioTrack(this.#state, track);
  readonly listSubtitles = () => listSubtitles(this.#state);
  readonly chooseSubtitle = (source: TarvixSubtitlesSource) => chooseSubtitle(this.#state, source);
  readonly addSubtitleSource = (source: TarvixSubtitlesSource) => addSubtitleSource(this.#state, source);
  readonly upsertSubtitleSource = (source: TarvixSubtitlesSource) => upsertSubtitleSource(this.#state, source);
  readonly setSubtitleFontColor = (color: number) => setSubtitleFontColor(this.#state, color);
  readonly setSubtitleFontSize = (size: number) => setSubtitleFontSize(this.#state, size);
  readonly setSubtitleSync = (offset: number, speedFactor: number) => setSubtitleSync(this.#state, offset, speedFactor);
  readonly keepSyncPoint = (point: SyncPoint) => keepSyncPoint(this.#state, point);
  readonly setSubtitleDelay = (delay: number) => setSubtitleDelay(this.#state, delay);

  readonly enterFullScreen = () => setFullScreen(this.#state, true);
  readonly exitFullScreen = () => setFullScreen(this.#state, false);
  /**
   * `peek` reads without subscribing, so an effect that toggles does not run again because of its
   * own change.
   */
  readonly toggleFullScreen = () => setFullScreen(this.#state, !this.#state.isFullScreen.peek());
  readonly canEnterPictureInPicture = () => canEnterPictureInPicture(this.#state);
  readonly enablePictureInPicture = () => enablePictureInPicture(this.#state);
  /** An open panel keeps the controls in view. */
  get areControlsHeld(): boolean {
    // A count and not a flag, so that holds may overlap: at 2, one hold less leaves 1, and the
    // controls are still held.
    return this.#state.controlsHoldCount > 0;
  }

  readonly setControlsEnabled = (isEnabled: boolean) => setControlsEnabled(this.#state, isEnabled);
  readonly beginControlsHold = () => beginControlsHold(this.#state);
  readonly endControlsHold = () => endControlsHold(this.#state);
  readonly holdControlsDuring = <T>(action: () => Promise<T>) => holdControlsDuring(this.#state, action);
  /**
   * The action is passed as a function, so the settings open when `holdControlsDuring` calls it
   * and not before.
   */
  readonly showPlayerSettings = () => this.holdControlsDuring(() => showPlayerSettings({ isOverFilm: true }));

  readonly onAppLifecycleChanged = (next: LifecycleState) => onAppLifecycleChanged(this.#state, next);
  readonly onPlayerVisibilityChanged = (visibleFraction: number) =>
    onPlayerVisibilityChanged(this.#state, visibleFraction);

  /** Until the answered function is called. */
  readonly onControllerEvent = (listener: (event: TarvixControllerEvent) => void) =>
    this.#state.controllerEvents.listen(listener);
  readonly onControlsVisibility = (listener: (isVisible: boolean) => void) =>
    this.#state.controlsVisibility.listen(listener);
  readonly addEventsListener = (listener: TarvixEventListener) => this.#state.addEventsListener(listener);
  readonly removeEventsListener = (listener: TarvixEventListener) => this.#state.removeEventsListener(listener);
  /** Until the answered function is called. */
  readonly listenToEvents = (listener: TarvixEventListener) => {
    // The answered function remembers the listener, so a caller may pass one written in place and
    // need not keep it for the removal.
    this.addEventsListener(listener);
    return () => this.removeEventsListener(listener);
  };
  readonly postEvent = (type: TarvixEventType, parameters?: TarvixEvent["parameters"]) =>
    this.#state.postEvent(type, parameters);

  /** The texts of the controls. */
  setLocale(locale: string | null): void {
    this.#state.translations.value = translationsForLocale(locale);
  }

  /** Whether the controls show the title themselves; the first one that is offered is it. */
  usesPremiumControls(title: string): boolean {
    const isPremium = this.controlsConfiguration.controlsTheme === "premium";
    // `??=` writes only over null or undefined. If "A" is offered and then "B", the signal stays
    // at "A", and both callers get true.
    if (isPremium) this.#state.premiumControlsTitle.value ??= title;
    return isPremium;
  }

  /** The player is on the screen until the answered function is called. */
  showView(): () => void {
    // One flag for all views, and the last write wins. When one view follows another, the function
    // of the old one has to run before the new one calls `showView`, or the flag ends up false.
    this.#state.hasHostView = true;
    return () => {
      this.#state.hasHostView = false;
    };
  }

  changeOverriddenFit(fit: VideoFit): void {
    // Set before the event is posted, so that a listener who reads the signal finds the new fit.
    this.#state.overriddenFit.value = fit;
    this.#state.postControllerEvent("changeOverriddenFit");
  }

  /** That of the screen, 0 to 1, as the controls have set it. */
  noteBrightness(brightness: number): void {
    this.#state.brightness.value = brightness;
  }

  postControlsVisibility(isVisible: boolean): void {
    this.postEvent(isVisible ? "controlsVisible" : "controlsHiddenEnd");
  }

  /** Drops the engine's player; the next source gets a new one. */
  async detachVideoController(): Promise<void> {
    // Does nothing after `dispose` or when there is no engine player, so it can be called twice.
    // The controller itself lives on, and its listeners stay.
    const state = this.#state;
    if (state.isDisposed || !state.videoController.peek()) return;
    // Comes first, so that an opening that is still under way counts as outdated before its player
    // is taken from it.
    state.beginGeneration();
    state.hasPlayed.value = false;
    state.initializedPosted.value = false;
    state.isPreparing.value = false;
    // The promise is kept and awaited last: listeners hear of the change at once, while the caller
    // learns when the player is really gone. A failure reaches the caller, unlike in `dispose`.
    const isGone = dropEnginePlayer(state);
    state.postControllerEvent("playbackControllerChanged");
    state.postControllerEvent("preparationChanged");
    await isGone;
  }

  /** The film's place and the viewer's choices are kept. */
  dispose(): void {
    // Runs through without waiting: saving, dropping the player and removing files are started
    // here and end later. Once the state is disposed, another call returns at once.
    const state = this.#state;
    if (state.isDisposed) return;
    state.beginGeneration();
    // A repeating timer would otherwise go on calling into a closed state.
    clearInterval(state.autoplayRetryTimer);
    finishSubtitleStyle(state);
    // Started while the engine's player is still there, so it has to stay above the drop.
    void persistPlaybackProgress(state, true);
    // Taken before the drop, so that the torrent session below is given the place that the film
    // had until then.
    const { place } = state;
    // With no caller to tell, a failure is logged.
    dropEnginePlayer(state).catch((error) => log(`The engine's player did not end: ${errorText(error)}`));
    const source = state.dataSource.peek();
    if (source && isTorrent(source)) void releaseTorrentSession(source.url, place);
    this.#stopTorrents();
    // Comes after the steps that still work with the state. `onDispose` follows it and so finds
    // the controller closed.
    state.close();
    state.configuration.onDispose?.();
    // Each removal has its own `catch`, so a file that cannot be removed neither stops the others
    // nor raises an unhandled rejection.
    for (const path of state.temporaryFiles)
      platform()
        .files.remove(path)
        .catch(() => {});
  }
}
