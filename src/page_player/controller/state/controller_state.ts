import { type Signal, signal } from "@preact/signals";
import type { LifecycleState } from "../../../platform/lifecycle.ts";
import type { TarvixEngine } from "../../../player_kit/settings/engine_preference.ts";
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import type { ManifestAudioTrack, ManifestVideoTrack } from "../../../player_kit/sources/film_tracks.ts";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import type { PlaybackPlace } from "../../../player_kit/torrents/torrent_streams.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { TarvixSubtitle } from "../../../shared/subtitles/parse_subtitles.ts";
import type { SyncPoint } from "../../../shared/subtitles/subtitle_sync.ts";
import type {
  TarvixTorrentDownloadStatus,
  TarvixTorrentMetadata,
  TarvixTorrentPeerStats,
  TarvixTorrentProgress,
} from "../../../shared/torrent_status.ts";
import type { TarvixControlsConfiguration } from "../../configuration/controls_configuration.ts";
import type { TarvixConfiguration, TarvixEvent, VideoFit } from "../../configuration/player_configuration.ts";
import type { TarvixControllerEvent, TarvixEventType } from "../../configuration/player_enums.ts";
import { type TarvixTranslations, translationsForLocale } from "../../configuration/translations.ts";
import type { VideoController } from "../../engines/video_controller.ts";
import type { VideoValue } from "../../engines/video_value.ts";
import { Broadcast } from "./broadcast.ts";
import { DisplayValue } from "./display_value.ts";

export type TarvixEventListener = (event: TarvixEvent) => unknown;

/** How a source begins. */
export interface PlaybackStart {
  readonly position: number | null;
  /** As far as it is known before the source is open. */
  readonly duration: number | null;
  readonly plays: boolean;
  readonly speed: number;
}

/**
 * What the operations of one player share. Only they write it; views observe the signals. Times in milliseconds.
 */
export class ControllerState {
  readonly configuration: TarvixConfiguration;
  /** May be replaced before a source is opened. */
  readonly controlsConfiguration: Signal<TarvixControlsConfiguration>;
  readonly translations = signal<TarvixTranslations>(translationsForLocale("en"));
  /** Ends when the viewer's stored choices have been read. */
  preferencesLoaded: Promise<void> = Promise.resolve();
  isDisposed = false;

  /** What plays, or is being opened. */
  readonly dataSource = signal<TarvixDataSource | null>(null);
  /** Gives other torrents its options. */
  templateSource: TarvixDataSource | null = null;
  /** The engine's player, whose value belongs to `dataSource`; null until the first source is opened. */
  readonly videoController = signal<VideoController | null>(null);
  stopEngineEvents = () => {};
  stopValueListener = () => {};
  /** What controls show: the value of the engine's player, bridged while the engine changes. */
  readonly displayValue = new DisplayValue();
  readonly isPreparing = signal(false);
  /** How `dataSource` is to begin; null once it is open. */
  start: PlaybackStart | null = null;
  /** Files that were written for sources in memory. */
  readonly temporaryFiles: string[] = [];

  readonly requestedEngine: Signal<TarvixEngine>;
  readonly activeEngine: Signal<TarvixEngine>;
  readonly isSwitchingEngine = signal(false);

  /** Playback was asked for, whether or not it is possible now. */
  playbackWanted = false;
  /** Plays again once the application is in front and the player in sight; null: nothing was decided. */
  resumeWhenPossible: boolean | null = null;
  lifecycleState: LifecycleState = "resumed";
  isPlayerVisible = true;
  autoplayRetryTimer: ReturnType<typeof setInterval> | undefined;
  seekGeneration = 0;
  seeksInFlight = 0;

  /** Since the source was opened. */
  readonly hasPlayed = signal(false);
  /** The event `initialized` was posted for this source. */
  readonly initializedPosted = signal(false);
  /** The last one above 0 without an error. */
  lastPosition: number | null = null;
  /** Of the last failure that was told; null after playback went on. */
  lastErrorKey: string | null = null;
  lastProgressEventMs = 0;
  readonly lastErrorValue = signal<VideoValue | null>(null);
  isRetrying = false;
  lastProgressSaveMs = 0;

  readonly videoTracks = signal<readonly ManifestVideoTrack[]>([]);
  /** Those of the quality menu. */
  readonly qualityTracks = signal<readonly ManifestVideoTrack[]>([]);
  readonly selectedVideoTrack = signal<ManifestVideoTrack | null>(null);
  /** Null until the tracks of the source are known. */
  readonly manifestAudioTracks = signal<readonly ManifestAudioTrack[] | null>(null);
  readonly selectedAudioTrack = signal<ManifestAudioTrack | null>(null);
  /** A choice that waits for the tracks to be known. */
  pendingAudioSelection: Partial<ManifestAudioTrack> | null = null;

  /** The choices of the subtitle menu, "none" last. */
  readonly subtitleSources = signal<readonly TarvixSubtitlesSource[]>([]);
  readonly selectedSubtitleSource = signal<TarvixSubtitlesSource | null>(null);
  /** By the viewer, for this source. */
  isSubtitleChosen = false;
  readonly subtitleCues = signal<readonly TarvixSubtitle[]>([]);
  segmentLoadRunning = false;
  loadedSegmentAddresses: readonly string[] = [];
  readonly subtitleFontSize: Signal<number>;
  /** An ARGB number. */
  readonly subtitleFontColor: Signal<number>;
  /** Set while a changed look waits to be stored. */
  subtitleStyleSaveTimer: ReturnType<typeof setTimeout> | undefined;
  engineStyleTimer: ReturnType<typeof setTimeout> | undefined;
  readonly subtitleOffset = signal(0);
  /** Other than 1 after the subtitles were fitted to the sound at two points. */
  readonly subtitleSpeedFactor = signal(1);
  /** The first of the two points; null: none was given yet. */
  readonly pendingSyncPoint = signal<SyncPoint | null>(null);

  readonly torrentMetadata = signal<TarvixTorrentMetadata | null>(null);
  readonly torrentProgress = signal<TarvixTorrentProgress | null>(null);
  readonly torrentDownloadStatus = signal<TarvixTorrentDownloadStatus | null>(null);
  readonly torrentPeerStats = signal<TarvixTorrentPeerStats | null>(null);
  /** A finished file plays in place of the torrent. */
  playingCompletedLocalFile = false;
  lastStorageNotice: string | null = null;

  readonly isFullScreen = signal(false);
  /** Chosen by the viewer, over that of the configuration. */
  readonly overriddenFit = signal<VideoFit | null>(null);
  readonly controlsEnabled = signal(true);
  /** Of the screen, 0 to 1, as the controls have set it. */
  readonly brightness = signal(1);
  /** The panels that keep the controls in view. */
  controlsHoldCount = 0;
  /** True asks the controls to show, false to hide. */
  readonly controlsVisibility = new Broadcast<boolean>();
  readonly premiumControlsTitle = signal<string | null>(null);
  /** Seconds. */
  readonly nextVideoCountdown = signal<number | null>(null);
  inPictureInPicture = false;
  beforePictureInPicture = { isFullScreen: false, controlsEnabled: false };
  /** The engine was told that a receiver is there. */
  castModeEnabled = false;
  /** The player is on the screen. */
  hasHostView = false;

  readonly controllerEvents = new Broadcast<TarvixControllerEvent>();
  #sourceGeneration = 0;
  #eventListeners: readonly TarvixEventListener[];

  constructor(configuration: TarvixConfiguration, engine: TarvixEngine) {
    this.configuration = configuration;
    this.controlsConfiguration = signal(configuration.controlsConfiguration);
    this.#eventListeners = configuration.eventListener ? [configuration.eventListener] : [];
    this.requestedEngine = signal(engine);
    this.activeEngine = signal(engine);
    this.subtitleFontSize = signal(configuration.subtitlesConfiguration.fontSize);
    this.subtitleFontColor = signal(configuration.subtitlesConfiguration.fontColor);
  }

  /** Goes up with every source that is opened; work for an earlier one is over. */
  get sourceGeneration(): number {
    return this.#sourceGeneration;
  }

  beginGeneration(): number {
    return ++this.#sourceGeneration;
  }

  isCurrent(generation: number): boolean {
    return !this.isDisposed && generation === this.#sourceGeneration;
  }

  /** Where the film is, or was when it broke off. */
  get place(): PlaybackPlace {
    const value = this.videoController.peek()?.value.peek();
    return { position: value?.position || this.lastPosition, duration: value?.duration ?? null };
  }

  /** For what can't be done without an engine's player. */
  requireVideoController(): VideoController {
    const videoController = this.videoController.peek();
    if (!videoController) throw new Error("The data source has not been initialized");
    return videoController;
  }

  addEventsListener(listener: TarvixEventListener): void {
    this.#eventListeners = [...this.#eventListeners, listener];
  }

  removeEventsListener(listener: TarvixEventListener): void {
    const index = this.#eventListeners.indexOf(listener);
    if (index >= 0) this.#eventListeners = this.#eventListeners.toSpliced(index, 1);
  }

  /** A listener that fails disturbs neither the others nor the caller. */
  postEvent(type: TarvixEventType, parameters: TarvixEvent["parameters"] = null): void {
    const event = { type, parameters };
    for (const listener of this.#eventListeners) void tell(listener, event);
  }

  postControllerEvent(event: TarvixControllerEvent): void {
    this.controllerEvents.post(event);
  }

  /** Nobody hears anything from now on. */
  close(): void {
    this.isDisposed = true;
    this.#eventListeners = [];
    this.controllerEvents.close();
    this.controlsVisibility.close();
    this.displayValue.release();
  }
}

async function tell(listener: TarvixEventListener, event: TarvixEvent): Promise<void> {
  try {
    await listener(event);
  } catch (error) {
    log(`Tarvix event listener failed for TarvixEventType.${event.type}: ${errorText(error)}`);
  }
}
