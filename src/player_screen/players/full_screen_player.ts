/*
 * Drives the device's own player through messages, and turns its events into calls on the
 * listener. `play` gets the source, starts a torrent if there is one, builds the launch and gives
 * it to `show`, which loads it into the open player or opens a new one. The events keep the
 * medium's place up to date, so that it can be saved before a change of medium, on a flush and on
 * closing. Page and listener can be exchanged by `handTo` while the player stays open.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { isTorrentSource } from "../../content_engine/options/option_facts.ts";
import type { RenewApply } from "../../content_engine/sources/source_renewal.ts";
import { PlatformError } from "../../platform/index.ts";
import { saveSubtitleStyle } from "../../player_kit/memory/subtitle_style.ts";
import type { TarvixDataSource } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import { launchOfOption } from "../native/launch_of_option.ts";
import type { NativePlayerLaunchRequest } from "../native/launch_request.ts";
import {
  closeNativePlayer,
  listenToNativePlayer,
  loadNativePlayer,
  minimizeNativePlayer,
  openNativePlayer,
  pauseNativePlayer,
  playNativeFrom,
  renewNativeSource,
  resumeNativePlayer,
  retryNativePlayer,
  showAppOverNativePlayer,
} from "../native/native_player_client.ts";
import type { NativePlayerEvent } from "../native/native_player_event.ts";
import { NativeTorrent, type NativeTorrentHost } from "../native/native_torrent.ts";
import type { EpisodeSteps } from "../title/neighbour_episodes.ts";
import type { WatchedMedium } from "../title/watched_medium.ts";
import type { PlayerListener, PlayRequest, TitlePlayer } from "./title_player.ts";

/**
 * So long `close` waits for the player to report that it has closed; then it goes on without the
 * report.
 */
const closeLimitMs = 1500;
const torrentRetryMs = 2000;
const mostTorrentRetries = 2;

export type NativeCommand = Extract<NativePlayerEvent, { type: "command" }>;
/**
 * The shape of the one event with this `type`, so that a handler gets its fields without checking
 * again.
 */
type Report<T extends NativePlayerEvent["type"]> = Extract<NativePlayerEvent, { type: T }>;

/** The page that gives the player something to play. */
export interface FullScreenPage extends NativeTorrentHost {
  readonly episodeSteps: ReadonlySignal<EpisodeSteps>;
  sourceFor(request: PlayRequest): Promise<TarvixDataSource>;
}

/** Whoever answers for the player: its page, or the mini window's session. */
export interface FullScreenListener extends PlayerListener {
  command(command: NativeCommand): void;
  /** The player was closed by itself. */
  closed(): void;
}

/** The device's own player. It lives beside the application, which reaches it only through messages. */
export class FullScreenPlayer implements TitlePlayer {
  /**
   * `startTimeoutFor` knows the full-screen player by this null: 12 s to start when there is a
   * fallback, 30 s when there is none, before what a seek adds.
   */
  readonly engine = null;
  readonly #isOpen = signal(false);
  readonly #isMini = signal(false);
  readonly #isBehind = signal(false);
  readonly #launch = signal<NativePlayerLaunchRequest | null>(null);
  readonly #stops: (() => void)[];
  #page: FullScreenPage | null;
  #listener: FullScreenListener;
  #medium: WatchedMedium | null = null;
  #torrent: NativeTorrent | null = null;
  /**
   * Holds for the medium shown last: `show` sets it back, and "initialized" sets it. Until then an
   * error may be put down to a torrent that isn't ready.
   */
  #hasStarted = false;
  #torrentRetries = 0;
  #bufferedMs = 0;
  /**
   * Set while `close` waits. It also tells `#noteClosed` that the closing was asked for and is no
   * news to the listener.
   */
  #closing: PromiseWithResolvers<void> | null = null;

  /** The next request is for what plays already. */
  adoptsNext = false;

  readonly isOpen: ReadonlySignal<boolean> = this.#isOpen;
  /** It shows as a small window over the application. */
  readonly isMini: ReadonlySignal<boolean> = this.#isMini;
  /** The application is in front of it, and it waits. */
  readonly isBehind: ReadonlySignal<boolean> = this.#isBehind;
  /** What it was opened or loaded with last. */
  readonly launch: ReadonlySignal<NativePlayerLaunchRequest | null> = this.#launch;

  /** `page`: null when only `show` is to be called. */
  constructor(page: FullScreenPage | null, listener: FullScreenListener) {
    this.#page = page;
    this.#listener = listener;
    this.#stops = [
      listenToNativePlayer((event) => this.#hear(event)),
      find("persistentBox").beforeFlush(() => this.#medium?.save()),
    ];
  }

  /** `page`: null as long as nothing else is going to play. */
  handTo(page: FullScreenPage | null, listener: FullScreenListener): void {
    // The old page stays when none is given, because `play` can't do without one.
    this.#page = page ?? this.#page;
    this.#listener = listener;
  }

  get medium(): WatchedMedium | null {
    return this.#medium;
  }

  get address(): string {
    // The launch is kept after closing, so it is the open state that decides whether there is an
    // address.
    return this.#isOpen.peek() ? (this.#launch.peek()?.uri ?? "") : "";
  }

  get isProtected(): boolean {
    return this.#launch.peek()?.drmLicenseUrl != null;
  }

  async play(request: PlayRequest): Promise<void> {
    const { option, medium, signal } = request;
    const page = this.#page!;
    const source = await page.sourceFor(request);
    // The torrent has to run before the launch is built, since its address and subtitles go into
    // it. For other sources this is null, and spreading null adds nothing.
    const torrent = await this.#startTorrent(page, source, request);
    const { hasPrevious, hasNext } = page.episodeSteps.peek();
    const launch = await launchOfOption(option, source, medium.item, {
      startPositionMs: medium.positionMs,
      hasPreviousEpisode: hasPrevious,
      hasNextEpisode: hasNext,
      hasTorrentFiles: torrent !== null && page.files.hasMultipleFiles.peek(),
      ...torrent,
    });
    // Checked before `adoptsNext` is used up, so that an aborted request leaves the flag to the
    // one that follows.
    if (signal.aborted) return;
    const adopt = this.adoptsNext;
    this.adoptsNext = false;
    await this.show({ ...launch, adopt }, medium);
    this.#torrent?.follow();
  }

  /** Plays what the launch says, in place of what plays. */
  async show(launch: NativePlayerLaunchRequest, medium: WatchedMedium): Promise<void> {
    // The place of the old medium must be saved before the field is overwritten, since later
    // reports go to the new one. The counters then begin anew for it.
    this.#medium?.save();
    this.#medium = medium;
    this.#hasStarted = false;
    this.#torrentRetries = 0;
    this.#bufferedMs = 0;
    await this.#send(launch);
    // Set only after the player has taken the launch. If sending throws, this still holds the
    // launch before.
    this.#launch.value = launch;
    this.#isBehind.value = false;
  }

  async showApp(): Promise<void> {
    this.#isBehind.value = true;
    await showAppOverNativePlayer().catch(() => {});
  }

  /** In front again, and playing on if it played. */
  async comeBack(): Promise<void> {
    this.#isBehind.value = false;
    await resumeNativePlayer().catch(() => {});
  }

  /** False when it can't. */
  async minimize(): Promise<boolean> {
    return minimizeNativePlayer();
  }

  /** It has paused by itself, for what it asked or behind the application. */
  async pause(): Promise<void> {}

  async hold(): Promise<void> {
    // With no player open there is nothing to pause, and the place isn't saved here either.
    if (!this.#isOpen.peek()) return;
    await pauseNativePlayer().catch(() => {});
    this.#medium?.save();
  }

  async playFrom(positionMs: number): Promise<void> {
    await playNativeFrom(positionMs);
  }

  /** It lets go of one medium when it gets the next. */
  async release(): Promise<void> {}

  renew(url: string, headers: ReadonlyMap<string, string>): Promise<RenewApply> {
    return renewNativeSource(url, headers);
  }

  /**
   * True means that the request went through, not that the video plays again. A failing message is
   * thrown to the caller.
   */
  async retry(): Promise<boolean> {
    await retryNativePlayer();
    return true;
  }

  async close(): Promise<void> {
    if (this.#isOpen.peek()) {
      // Made before the player is told to close, so that even a quick answer finds it and ends the
      // wait.
      this.#closing ??= Promise.withResolvers();
      void closeNativePlayer().catch(() => {});
      await Promise.race([this.#closing.promise, new Promise((resolve) => setTimeout(resolve, closeLimitMs))]);
      // Also covers a wait that ran out. A "closed" that comes later finds the player not open and
      // is ignored.
      this.#isOpen.value = false;
    }
    // Listening ends only now, because the wait above needs the "closed" event, which also brings
    // the last place. Emptying the list keeps a second `close` from stopping anything twice.
    for (const stop of this.#stops.splice(0)) stop();
    this.#medium?.save();
    await this.#endTorrent();
  }

  /**
   * Loads into the open player if it can. A `PlatformError` there is taken to mean that the player
   * has to be opened again; other errors go to the caller.
   */
  async #send(launch: NativePlayerLaunchRequest): Promise<void> {
    if (this.#isOpen.peek()) {
      try {
        return await loadNativePlayer(launch);
      } catch (error) {
        if (!(error instanceof PlatformError)) throw error;
      }
    }
    // Set before the opening is awaited, because `#noteClosed` drops what comes while the player
    // isn't open. A failed opening takes it back.
    this.#isOpen.value = true;
    try {
      await openNativePlayer(launch);
    } catch (error) {
      this.#isOpen.value = false;
      throw error;
    }
  }

  /** What the launch needs of a torrent; null for anything else. */
  async #startTorrent(page: FullScreenPage, source: TarvixDataSource, { option, medium, signal }: PlayRequest) {
    // A torrent that still runs is of no use to another kind of source, so it is ended before the
    // launch goes on.
    if (!isTorrentSource(option)) await this.#endTorrent();
    if (!isTorrentSource(option) || signal.aborted) return null;
    // One torrent after another: the old one is detached here, not ended as above.
    this.#torrent?.detach();
    const torrent = new NativeTorrent(page, source, medium);
    this.#torrent = torrent;
    const end = () => void torrent.end().catch(() => {});
    // An abort during the start ends the torrent at once, without waiting for `start` to come
    // back. Afterwards the handler is removed, so a later abort of the same signal doesn't end a
    // torrent that plays.
    signal.addEventListener("abort", end, { once: true });
    const uri = await torrent.start();
    signal.removeEventListener("abort", end);
    // Unless another torrent has taken its place
    if (signal.aborted && (this.#torrent === torrent || this.#torrent === null)) await torrent.end();
    return { uri, extraSubtitles: torrent.subtitles() };
  }

  async #endTorrent(): Promise<void> {
    const torrent = this.#torrent;
    // Cleared before the wait, so that a torrent begun in the meantime isn't wiped from the field.
    this.#torrent = null;
    await torrent?.end().catch(() => {});
  }

  #hear(event: NativePlayerEvent): void {
    const listener = this.#listener;
    switch (event.type) {
      case "initialized":
        this.#hasStarted = true;
        listener.started();
        break;
      case "buffering":
        if (event.on) listener.waiting();
        else listener.playing();
        break;
      case "progress":
        this.#noteProgress(event);
        break;
      case "error":
        this.#noteError(event);
        break;
      case "authFailure":
        listener.refused(event.code);
        break;
      case "ended":
        this.#medium?.end();
        break;
      case "subtitleStyle":
        void saveSubtitleStyle(event.color, event.size);
        break;
      case "mini":
        this.#isMini.value = event.showing;
        break;
      case "command":
        listener.command(event);
        break;
      case "closed":
        this.#noteClosed(event);
        break;
    }
  }

  #noteProgress({ position, duration, buffered }: Report<"progress">): void {
    this.#medium?.moveTo(position, duration);
    // Only growth counts as fetching. Buffered values of 4000, 6000 and 6000 give two calls. If a
    // seek drops the value to 1000, the next 3000 counts again, because the latest value is kept
    // and not the highest.
    if (buffered > this.#bufferedMs) this.#listener.fetching();
    this.#bufferedMs = buffered;
    // A place beyond the beginning shows that the video moves, even if no "buffering" event has
    // said that waiting is over.
    if (position > 0) this.#listener.playing();
  }

  #noteError({ code, name, message, httpStatus }: Report<"error">): void {
    log(`[NativePlayer] error ${name} (${code}) ${message}`);
    // While the torrent is being tried again the listener hears nothing, so the attempt isn't
    // failed yet.
    if (this.#retriesTorrent(name)) return;
    this.#listener.failed({
      message: message ? `${name}: ${message}` : name,
      code: name.startsWith("ERROR_CODE_") ? name : null,
      httpStatus,
    });
  }

  /** One that it still reports after a while has gone unheard. */
  #noteClosed({ position, duration }: Report<"closed">): void {
    if (!this.#isOpen.peek()) return;
    // The last place is taken over before anyone is told, so that whoever waits or listens saves
    // the right one.
    this.#medium?.moveTo(position, duration);
    this.#isOpen.value = false;
    if (this.#closing) this.#closing.resolve();
    else this.#listener.closed();
  }

  /** The beginning of a torrent may not be there yet. */
  #retriesTorrent(name: string): boolean {
    const launch = this.#launch.peek();
    // Once a medium has started, or both retries are spent, the error is passed on. For a torrent
    // that never starts, the first two errors each lead to a retry, and the third reaches the
    // listener.
    if (!launch?.torrent || this.#hasStarted || this.#torrentRetries >= mostTorrentRetries) return false;
    this.#torrentRetries++;
    const count = `${this.#torrentRetries}/${mostTorrentRetries}`;
    log(`[NativePlayer] the torrent stream did not start (${name}); trying again ${count} in 2 s`);
    setTimeout(() => {
      // Two seconds later the player may be closed, started or showing something else. Comparing
      // the launch object itself tells this, since `play` makes a new one for each request.
      const isWanted = this.#isOpen.peek() && !this.#hasStarted && this.#launch.peek() === launch;
      if (isWanted) void loadNativePlayer(launch).catch(() => {});
    }, torrentRetryMs);
    return true;
  }
}
