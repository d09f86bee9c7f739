/*
 * Plays the title in a player on the page, through a controller that is made with the first source
 * and used again for later ones. `play` notes what it gives the controller; the event
 * "setupDataSource" then says what was really taken, and from there on the reports move that
 * medium's place. The other events are passed to the host as starts, waits and failures. The place
 * is saved on a flush, on `hold`, on a change of source and on `close`.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { type RenewApply, renewApplyOf } from "../../content_engine/sources/source_renewal.ts";
import type { TarvixEvent } from "../../page_player/configuration/player_configuration.ts";
import type { TarvixController } from "../../page_player/controller/tarvix_controller.ts";
import type { TarvixEngine } from "../../player_kit/settings/engine_preference.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { requestPlaybackNotificationPermission } from "../native/notification_permission.ts";
import type { PlayerPageViews } from "../page_views.ts";
import type { TorrentFileSwitcher } from "../title/torrent_file_switcher.ts";
import { type WatchedMedium, watchedSource } from "../title/watched_medium.ts";
import { playerPageConfiguration } from "./page_player_configuration.ts";
import type { PlayerListener, PlayRequest, TitlePlayer } from "./title_player.ts";

/**
 * So long `release` waits for the controller to let go of the video before it fails.
 */
const releaseLimitMs = 5000;

export interface PagePlayerHost extends PlayerListener {
  readonly files: TorrentFileSwitcher;
  readonly views: PlayerPageViews;
  /** The viewer opens something else in the player; the title's place is still that of `medium`. */
  leavesTitle(): void;
  sourceFor(request: PlayRequest): Promise<TarvixDataSource>;
}

/** The player on the page itself. Its controller is made with the first source, and takes all later ones. */
export class PagePlayer implements TitlePlayer {
  readonly #host: PagePlayerHost;
  readonly #controller = signal<TarvixController | null>(null);
  readonly #stopSaving = find("persistentBox").beforeFlush(() => this.#savePlace());
  #medium: WatchedMedium | null = null;
  /** What the controller was given last; it may still speak of the one before. */
  #given: { readonly url: string; readonly medium: WatchedMedium } | null = null;
  /** The viewer's choice, which holds for the title's other sources too. */
  #speed = 1;

  readonly controller: ReadonlySignal<TarvixController | null> = this.#controller;

  constructor(host: PagePlayerHost) {
    this.#host = host;
  }

  get engine(): TarvixEngine {
    // Before the first source there is no controller to ask, so the platform's player is assumed.
    return this.#controller.peek()?.state.activeEngine.peek() ?? "media3";
  }

  get medium(): WatchedMedium | null {
    return this.#medium;
  }

  get address(): string {
    return this.#source?.url ?? "";
  }

  get isProtected(): boolean {
    return this.#source?.drmConfiguration != null;
  }

  async play(request: PlayRequest): Promise<void> {
    const { option, medium, signal } = request;
    const { views } = this.#host;
    requestPlaybackNotificationPermission();
    // The controller's code is loaded only when something is to play, and side by side with the
    // source, so that neither waits for the other.
    const [source, { TarvixController }] = await Promise.all([
      this.#host.sourceFor(request),
      import("../../page_player/controller/tarvix_controller.ts"),
    ]);
    if (signal.aborted) return;
    // Must be set before the controller gets the source, because its "setupDataSource" event is
    // matched against this to find the medium.
    this.#given = { url: source.url, medium };
    const controller = this.#controller.peek();
    // A later source gets its place and the chosen speed along with it. The first one gets its
    // place through the configuration, and no speed has been chosen yet.
    if (controller) {
      controller.controlsConfiguration = views.controlsFor(option.title);
      await controller.setupDataSource(source, { startPosition: medium.positionMs, speed: this.#speed });
      return;
    }
    const listener = (event: TarvixEvent) => this.#hear(event);
    const configuration = playerPageConfiguration(views, option.title, medium.positionMs, listener);
    this.#controller.value = new TarvixController(configuration, source);
  }

  async pause(): Promise<void> {
    const controller = this.#controller.peek();
    // A controller without a video controller has nothing to pause yet.
    if (controller?.state.videoController.peek()) await controller.pause();
  }

  async hold(): Promise<void> {
    await this.pause();
    this.#savePlace();
  }

  async playFrom(positionMs: number): Promise<void> {
    await this.#controller.peek()?.seekTo(positionMs, true);
  }

  async release(): Promise<void> {
    // The place is read while the video controller is still there; once it is detached there is
    // none to ask.
    this.#notePlace();
    const late = new Promise<never>((_, reject) => {
      setTimeout(() => reject(new Error("The player keeps its video resources")), releaseLimitMs);
    });
    // When detaching takes more than 5 s, `release` throws instead of hanging. If detaching wins,
    // the late rejection does no harm, as the race has already taken charge of it.
    await Promise.race([this.#controller.peek()?.detachVideoController(), late]);
  }

  async renew(url: string, headers: ReadonlyMap<string, string>): Promise<RenewApply> {
    const answer = await this.#controller.peek()?.renewDataSource(url, headers);
    return renewApplyOf(answer ?? "unsupported");
  }

  async retry(): Promise<boolean> {
    // Without a controller nothing can be retried, and false has the caller look for another way.
    return (await this.#controller.peek()?.retryInEngine()) ?? false;
  }

  async close(): Promise<void> {
    this.#stopSaving();
    // Saved while the controller can still be asked for the exact place. The signal is then
    // emptied before `dispose`, so that no one who reads it gets a controller that is disposed of.
    this.#savePlace();
    const controller = this.#controller.peek();
    this.#controller.value = null;
    controller?.dispose();
  }

  get #source(): TarvixDataSource | null {
    return this.#controller.peek()?.state.dataSource.peek() ?? null;
  }

  /** Its reports come only now and then. */
  #notePlace(): void {
    const value = this.#controller.peek()?.state.videoController.peek()?.value.peek();
    // As long as the duration isn't known the place is left alone; otherwise a video that hasn't
    // loaded could overwrite a good place with 0.
    if (value?.duration) this.#medium?.moveTo(value.position, value.duration);
  }

  #savePlace(): void {
    this.#notePlace();
    this.#medium?.save();
  }

  #hear({ type, parameters }: TarvixEvent): void {
    const host = this.#host;
    switch (type) {
      case "setupDataSource":
        // The event marks the change from one source to the next: what was reached in the old
        // medium is saved before the new one takes its reports.
        this.#medium?.save();
        this.#medium = this.#mediumOf(parameters!.dataSource as TarvixDataSource);
        break;
      case "setSpeed":
        this.#speed = parameters!.speed as number;
        break;
      case "initialized":
        this.#noteStart();
        break;
      case "progress": {
        const { progress, duration } = parameters as { progress: number; duration: number | null };
        this.#medium?.moveTo(progress, duration ?? 0);
        // Progress at 0 doesn't prove that the video moves, so it isn't reported as playing.
        if (progress > 0) host.playing();
        break;
      }
      case "play":
      case "bufferingEnd":
        host.playing();
        break;
      case "bufferingStart":
        host.waiting();
        break;
      case "finished":
        this.#medium?.end();
        break;
      case "exception":
        host.failed({
          message: String(parameters?.exception ?? "Unknown playback error"),
          code: null,
          httpStatus: null,
        });
        break;
      case "sourceAuthFailure":
        // The event's own parameters aren't read here; 403 stands for a refusal of any kind, and
        // the renewal only logs the number.
        host.refused(403);
        break;
      case "torrentProgress": {
        const metadata = this.#controller.peek()?.state.torrentMetadata.peek();
        if (metadata) host.files.setTorrentMetadata(metadata);
        break;
      }
    }
  }

  /** The viewer can open something that the title has nothing to do with. */
  #mediumOf(source: TarvixDataSource): WatchedMedium {
    // The same address as given last means the title's own source, with its medium. Anything else
    // was opened by the viewer: the speed goes back to 1, the host leaves the title, and a new
    // medium starts at 0.
    if (source.url === this.#given?.url) return this.#given.medium;
    this.#speed = 1;
    this.#host.leavesTitle();
    return watchedSource(source, 0);
  }

  /** Only the platform's own player can play what is protected. */
  #noteStart(): void {
    const { engine } = this;
    // Unprotected sources count as started on every engine. A protected one on another engine is
    // paused and reported as failed, so that the host never hears of a start.
    if (!this.isProtected || engine === "media3" || engine === "auto") {
      this.#host.started();
      return;
    }
    void this.#controller.peek()?.pause();
    this.#host.failed({
      message: "Protected stream on an engine without Widevine",
      code: "ERROR_CODE_DRM_UNSUPPORTED_ENGINE",
      httpStatus: null,
    });
  }
}
