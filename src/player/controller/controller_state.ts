import { type Signal, signal } from "@preact/signals";
import { errorText, log } from "../../shared/log.ts";
import type { TarvixSubtitle } from "../../shared/subtitles/parse_subtitles.ts";
import type { TarvixConfiguration, TarvixEvent, VideoFit } from "../configuration/player_configuration.ts";
import type { TarvixControllerEvent, TarvixEventType } from "../configuration/player_enums.ts";
import type { ManifestAudioTrack, ManifestVideoTrack } from "../manifest/tracks.ts";
import type { TarvixEngine } from "../settings/engine_preference.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import type { TarvixSubtitlesSource } from "../subtitles/subtitle_source.ts";
import type {
  TarvixTorrentDownloadStatus,
  TarvixTorrentMetadata,
  TarvixTorrentPeerStats,
  TarvixTorrentProgress,
} from "../torrent/torrent_status.ts";
import type { VideoController } from "../video/video_controller.ts";
import type { VideoValue } from "../video/video_value.ts";

export type TarvixEventListener = (event: TarvixEvent) => unknown;
export type TarvixControllerEventListener = (event: TarvixControllerEvent) => void;

/**
 * What the operations of one player share. Signals are what views observe; only the operations write them. Times in
 * milliseconds.
 */
export class ControllerState {
  readonly configuration: TarvixConfiguration;
  isDisposed = false;

  /** What plays, or is being opened. */
  readonly dataSource = signal<TarvixDataSource | null>(null);
  /** The engine's player; null until the first source is opened. */
  readonly videoController = signal<VideoController | null>(null);
  /** False while the engine still has the source before `dataSource`. */
  isSourceInEngine = false;
  readonly isPreparing = signal(false);
  readonly requestedEngine: Signal<TarvixEngine>;
  readonly activeEngine: Signal<TarvixEngine>;
  readonly isSwitchingEngine = signal(false);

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
  readonly subtitleCues = signal<readonly TarvixSubtitle[]>([]);
  segmentLoadRunning = false;
  loadedSegmentAddresses: readonly string[] = [];
  readonly subtitleFontSize: Signal<number>;
  /** An ARGB number. */
  readonly subtitleFontColor: Signal<number>;
  readonly subtitleOffset = signal(0);
  readonly subtitleSpeedFactor = signal(1);

  readonly torrentMetadata = signal<TarvixTorrentMetadata | null>(null);
  readonly torrentProgress = signal<TarvixTorrentProgress | null>(null);
  readonly torrentDownloadStatus = signal<TarvixTorrentDownloadStatus | null>(null);
  readonly torrentPeerStats = signal<TarvixTorrentPeerStats | null>(null);

  readonly isFullScreen = signal(false);
  /** Chosen by the viewer, over that of the configuration. */
  readonly overriddenFit = signal<VideoFit | null>(null);

  #sourceGeneration = 0;
  #eventListeners: readonly TarvixEventListener[];
  readonly #controllerEventListeners = new Set<TarvixControllerEventListener>();

  constructor(configuration: TarvixConfiguration, engine: TarvixEngine) {
    this.configuration = configuration;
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

  /** What the engine reports of `dataSource`; null without an engine's player, and while it has another source. */
  get sourceValue(): VideoValue | null {
    return this.isSourceInEngine ? (this.videoController.value?.value.value ?? null) : null;
  }

  /** For what can't be done without an engine's player. */
  requireVideoController(): VideoController {
    const videoController = this.videoController.value;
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
    for (const listener of this.#eventListeners) void this.#tell(listener, event);
  }

  async #tell(listener: TarvixEventListener, event: TarvixEvent): Promise<void> {
    try {
      await listener(event);
    } catch (error) {
      log(`Tarvix event listener failed for TarvixEventType.${event.type}: ${errorText(error)}`);
    }
  }

  onControllerEvent(listener: TarvixControllerEventListener): () => void {
    this.#controllerEventListeners.add(listener);
    return () => this.#controllerEventListeners.delete(listener);
  }

  postControllerEvent(event: TarvixControllerEvent): void {
    for (const listener of [...this.#controllerEventListeners]) listener(event);
  }

  /** Nobody hears anything from now on. */
  close(): void {
    this.isDisposed = true;
    this.#eventListeners = [];
    this.#controllerEventListeners.clear();
  }
}
