/*
 * Joins the player page to the full-screen player that covers it. Commands and events of the
 * player come in through a listener and are led to playback, episodes, torrent files or the
 * translation; status, progress and episode steps go out through effects that run until the link
 * is disposed of. The link also hands a running player to the mini window and takes one back from
 * it. The current player is read from the page's players at each use, since it can change while
 * the page is open.
 */
import { computed, type ReadonlySignal } from "@preact/signals";
import { find } from "../../services/registry.ts";
import { pick } from "../../ui_kit/index.ts";
import type { PlayerSession } from "../mini/mini_player_session.ts";
import { showNativeMessage } from "../native/native_player_client.ts";
import { NativeSubtitleTranslation } from "../native/translate_for_native.ts";
import type { PlayerPageViews } from "../page_views.ts";
import { playbackTexts } from "../playback/failure_texts.ts";
import type { TitlePlayback } from "../playback/title_playback.ts";
import { FullScreenPlayer, type NativeCommand } from "../players/full_screen_player.ts";
import type { PagePlayers } from "../players/page_players.ts";
import { sourceForPlayer } from "../players/source_for_player.ts";
import type { TorrentFileSwitcher } from "../title/torrent_file_switcher.ts";
import { AppInFront } from "./app_in_front.ts";
import { tellNativePlayer } from "./native_status.ts";
import { miniPlayerSession } from "./open_player_page.ts";
import type { PlayerEpisodes } from "./player_episodes.ts";

/**
 * What the page lends to the link. Disposing of the link ends only its own effects and leaves
 * these parts alone.
 */
export interface FullScreenLinkParts {
  readonly pageKey: string;
  readonly views: PlayerPageViews;
  readonly players: PagePlayers;
  readonly playback: TitlePlayback;
  readonly episodes: PlayerEpisodes;
  readonly torrentFiles: TorrentFileSwitcher;
  readonly statusProgressText: ReadonlySignal<string>;
  /** Aborted when the page is closed. */
  readonly signal: AbortSignal;
  requestClose(): void;
  /** The page goes, the player stays. */
  leaveToMiniPlayer(): void;
}

/** What passes between the page and the full-screen player, which covers it. */
export class FullScreenLink {
  readonly #parts: FullScreenLinkParts;
  readonly #options = find("mediaOptionsController");
  /**
   * One for the whole page, so its limit of one translation at a time holds across launches as
   * well.
   */
  readonly #translation = new NativeSubtitleTranslation();
  readonly #stopTelling: () => void;
  readonly appInFront: AppInFront;

  constructor(parts: FullScreenLinkParts) {
    this.#parts = parts;
    const { pageKey, players, playback, episodes, statusProgressText } = parts;
    const { phase } = playback.status;
    // While one of these holds, a new launch may be on its way, so `AppInFront` doesn't bring the
    // player back itself. With all three false, it does so as soon as nothing needs the
    // application.
    const isPending = computed(
      () => phase.value === "loading" || phase.value === "switching" || this.#options.resolving.value,
    );
    this.appInFront = new AppInFront(pageKey, players.fullScreen, isPending);
    this.#stopTelling = tellNativePlayer(players.fullScreen, {
      status: playback.status,
      progressText: statusProgressText,
      episodeSteps: episodes.steps,
    });
  }

  createPlayer(): FullScreenPlayer {
    return new FullScreenPlayer(this.#page, this.#listener);
  }

  /** What played in the mini window goes on, if it still can. */
  takeBack({ player, torrentFiles, watchedMs, sourceFailed }: PlayerSession): void {
    const { players, playback } = this.#parts;
    // The files come first, because the page object given to the player below refers to this same
    // switcher.
    this.#parts.torrentFiles.takeOver(torrentFiles);
    player.handTo(this.#page, this.#listener);
    players.adopt(player);
    // This path ends without `adoptNext`, as no load is expected that the running player could be
    // adopted by.
    if (sourceFailed) {
      // There may be nothing to load that would bring it in front
      void player.comeBack();
      return;
    }
    // The player and the attempts are both prepared: the next attempt takes over what already
    // runs, and the time watched in the mini window goes along.
    player.adoptsNext = true;
    playback.attempts.adoptNext(watchedMs);
  }

  /** Something short, where the viewer looks. False when that isn't the player. */
  tell(text: string): boolean {
    // Peeking keeps an effect that calls this from depending on the player's signals.
    const player = this.#parts.players.fullScreen.peek();
    if (!player?.isOpen.peek()) return false;
    void showNativeMessage(text).catch(() => {});
    return true;
  }

  dispose(): void {
    this.#stopTelling();
    this.appInFront.dispose();
  }

  /**
   * Built anew at each read, for a player that is created here and for one that comes back from
   * the mini window, so both get the same kind of access.
   */
  get #page() {
    const { episodes, playback, torrentFiles } = this.#parts;
    return {
      files: torrentFiles,
      episodeSteps: episodes.steps,
      tell: (line: string) => playback.status.tell(line),
      sourceFor: (request: Parameters<typeof sourceForPlayer>[0]) => sourceForPlayer(request, torrentFiles, false),
    };
  }

  /**
   * The two entries below come after the spread, so they win over entries of the same name in the
   * playback's listener.
   */
  get #listener() {
    return {
      ...this.#parts.playback.listener,
      command: (command: NativeCommand) => this.#obey(command),
      closed: () => this.#parts.requestClose(),
    };
  }

  /**
   * Asynchronous work is started and not awaited, so one command doesn't hold up the next. Names
   * without a case are passed over.
   */
  #obey(command: NativeCommand): void {
    const { playback, episodes, torrentFiles, views, requestClose } = this.#parts;
    switch (command.name) {
      case "back":
        requestClose();
        break;
      case "retry":
        void playback.failover.retryAllSources();
        break;
      case "pickSource":
        // A command without an index becomes -1, where the options have no entry, so nothing is
        // changed.
        void this.#pickSource(command.index ?? -1);
        break;
      case "minimize":
        void this.#minimize();
        break;
      case "episodes":
        void this.appInFront.during(() => views.showEpisodes());
        break;
      case "previousEpisode":
        void episodes.stepEpisode(-1);
        break;
      case "nextEpisode":
        void episodes.stepEpisode(1);
        break;
      case "torrentFiles":
        void torrentFiles.switchToFile();
        break;
      case "translate":
        this.#translate(command);
        break;
    }
  }

  /** What plays goes on until the chosen source is there. */
  async #pickSource(index: number): Promise<void> {
    const { playback } = this.#parts;
    const option = this.#options.options.peek()[index];
    if (!option) return;
    // Remembered to tell afterwards whether the choice led to a new attempt. The comparison is by
    // identity.
    const before = playback.attempts.current.peek();
    this.tell(pick("Cambiando de fuente…", "Changing the source…"));
    await this.#options.loadPlayOption(option, false);
    // Still the same attempt and nothing being resolved means that the choice started nothing.
    // Unless the option has `webViewModelArgs`, the old playback is asked to go on, and the viewer
    // is told only if it does.
    const ledNowhere = playback.attempts.current.peek() === before && !this.#options.resolving.peek();
    if (ledNowhere && !option.webViewModelArgs && playback.keepPlaying()) this.tell(playbackTexts.unplayable());
  }

  #translate(command: NativeCommand): void {
    const { players, signal } = this.#parts;
    // The launch stands for the medium that the subtitle belongs to. Another launch, or a player
    // that is gone, makes the result stale even though the page is still open.
    const launch = players.fullScreen.peek()?.launch.peek();
    const isStale = () => players.fullScreen.peek()?.launch.peek() !== launch;
    void this.#translation.translateFromNative(command, isStale, signal);
  }

  async #minimize(): Promise<void> {
    const { players, playback, episodes, torrentFiles, leaveToMiniPlayer } = this.#parts;
    const { item, seriesItem, options, selectedIndex, currentOption, resolving } = this.#options;
    const player = players.fullScreen.peek();
    const attempt = playback.attempts.current.peek();
    if (!player || find("appStateController").isTv) return;
    // The mini window takes over only settled playback. An attempt that still loads, a source
    // being resolved or a change of episode would leave it with values that are about to change.
    if (attempt?.state !== "playing" || resolving.peek() || episodes.isChanging) {
      this.tell(pick("Disponible cuando el video esté reproduciéndose", "Available while the video is playing"));
      return;
    }
    // The player may decline, and the page may be closed during the wait; in both cases nothing is
    // handed over.
    if (!(await player.minimize()) || this.#parts.signal.aborted) return;
    // The order matters: the page's players let go, the session receives the player, and only then
    // does the page leave, so that the player has a new holder by that time.
    players.handOver();
    miniPlayerSession().attachSession({
      ...{ player, item, seriesItem, selectedIndex, torrentFiles },
      options: options.peek(),
      option: currentOption.peek() ?? attempt.option,
      watchedMs: playback.attempts.watchedMs,
      sourceFailed: false,
    });
    leaveToMiniPlayer();
  }
}
