/*
 * Runs one visit to the player page, from the title it opens with to the stored place it leaves
 * behind. Options come from `mediaOptionsController` through `#onPlayOption` and go on to
 * `TitlePlayback`, which plays them in the players of `PagePlayers` and reports a start to
 * `#noteStart`. That in turn writes the page's arguments, from which a reload restores title and
 * source. The parts are joined in the constructor, share one set of players, and are shut down
 * once in `#end`, whose abort signal stops work that is still waiting.
 */
import { computed, type ReadonlySignal, signal } from "@preact/signals";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { backPriority } from "../../navigation/navigator.ts";
import type { CurrentPage } from "../../navigation/page_stack.tsx";
import type { TarvixController } from "../../page_player/controller/tarvix_controller.ts";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { RememberedSource } from "../../shared/native_player.ts";
import { pick, showToast } from "../../ui_kit/index.ts";
import { memoryOfOption } from "../native/data_source_for_option.ts";
import { sendNativeStatus } from "../native/native_player_client.ts";
import type { PlayerPageViews } from "../page_views.ts";
import type { Attempt } from "../playback/attempt.ts";
import type { PlaybackPhase } from "../playback/playback_status.ts";
import { resumePlaceIn, resumePlaceOf } from "../playback/resume_place.ts";
import { TitlePlayback } from "../playback/title_playback.ts";
import { PagePlayer } from "../players/page_player.ts";
import { PagePlayers } from "../players/page_players.ts";
import { sourceForPlayer } from "../players/source_for_player.ts";
import { giveScreenBack, takeWholeScreen } from "../players/whole_screen.ts";
import { keepTranslationsOf } from "../title/kept_translations.ts";
import type { EpisodeSteps } from "../title/neighbour_episodes.ts";
import { SeriesEpisodes } from "../title/series_episodes.ts";
import { TorrentFileSwitcher } from "../title/torrent_file_switcher.ts";
import { WatchedMedium, watchedSource } from "../title/watched_medium.ts";
import { FullScreenLink } from "./full_screen_link.ts";
import { offerToCast } from "./local_playback.ts";
import { miniPlayerSession, type PlayerPageArguments } from "./open_player_page.ts";
import { showOptionOnItsPage } from "./option_on_its_page.tsx";
import { PlayerEpisodes } from "./player_episodes.ts";

/**
 * Plays a title: one way after the other until one plays, in the full-screen player or in the player on the page. The
 * title's options and which of them is chosen are those of `mediaOptionsController`.
 */
export class PlayerPageController {
  readonly #page: CurrentPage;
  readonly #options = find("mediaOptionsController");
  readonly #closed = new AbortController();
  readonly #isClosing = signal(false);
  readonly #views: PlayerPageViews;
  readonly #players: PagePlayers;
  readonly #playback: TitlePlayback;
  readonly #episodes: PlayerEpisodes;
  readonly #torrentFiles: TorrentFileSwitcher;
  readonly #fullScreen: FullScreenLink;
  /**
   * Called only in `dispose`, while `#end` stops the other two. Back is thus still caught while
   * the page is closing, and `#leave` then returns at once.
   */
  readonly #stopBack: () => void;
  readonly #stopOffering: () => void;
  readonly #stopKeeping: () => void;
  /** With which a reload opens the page. */
  #kept: PlayerPageArguments | null;

  /** For the sheet of episodes, which shares what is loaded with the steps. */
  readonly series = new SeriesEpisodes();
  /** The next source follows by itself when this one fails. */
  readonly autoAdvance = computed(() => this.#playback.attempts.current.value?.autoAdvance ?? true);
  /** The player on the page; null while there is none, as with the full-screen player. */
  readonly controller = computed<TarvixController | null>(() => this.#players.onPage.value?.controller.value ?? null);
  /** The full-screen player covers the page. */
  readonly isCovered = computed(() => {
    const player = this.#players.fullScreen.value;
    return player?.isOpen.value === true && !player.isBehind.value;
  });
  /** Nothing is to be seen any more. */
  readonly isClosing: ReadonlySignal<boolean> = this.#isClosing;
  /** Such as "Opción 2 de 3 · se cambiará automáticamente si falla". */
  readonly statusProgressText = computed(() => {
    const count = this.#options.options.value.length;
    if (count < 2) {
      return pick("Comprobando conexión y contenido multimedia...", "Checking connection and media content...");
    }
    // `index` counts from zero, so index 1 among three options reads "Option 2 of 3". Before the
    // first attempt it counts as 0, and the cap keeps the number from passing the count should the
    // list have become shorter.
    const number = Math.min(count, (this.#playback.attempts.current.value?.index ?? 0) + 1);
    const text = pick(`Opción ${number} de ${count}`, `Option ${number} of ${count}`);
    if (!this.autoAdvance.value) return text;
    return `${text} · ${pick("se cambiará automáticamente si falla", "it will switch automatically if it fails")}`;
  });

  constructor(page: CurrentPage, createViews: (controller: PlayerPageController) => PlayerPageViews) {
    this.#page = page;
    this.#kept = page.arguments as PlayerPageArguments | null;
    restoreTitle(this.#options, this.#kept);
    const [options, closed] = [this.#options, this.#closed.signal];
    // The callbacks given to the parts read fields that are assigned further down, such as
    // `#fullScreen` and `#views`. They must not run before the constructor has set those, which is
    // why `#start` comes last.
    this.#players = new PagePlayers({
      fullScreen: () => this.#fullScreen.createPlayer(),
      onPage: () => this.#createPagePlayer(),
    });
    const players = this.#players;
    this.#playback = new TitlePlayback({
      ...{ options, players },
      // With a title the place is remembered for the title, whichever source plays; without one it
      // is remembered for the source itself.
      watch: (option, startMs) =>
        options.item ? new WatchedMedium(options.item, startMs) : watchedSource(this.#memoryOf(option), startMs),
      onStarted: (attempt) => this.#noteStart(attempt),
    });
    const { status, attempts, failover } = this.#playback;
    this.#torrentFiles = new TorrentFileSwitcher({
      inFront: (action) => this.#fullScreen.appInFront.during(action),
      choose: (question) => this.#views.chooseTorrentFile(question),
      replay: (option) => void this.#playTorrentFile(option),
    });
    this.#episodes = new PlayerEpisodes({
      ...{ options, players, attempts, status, signal: closed, series: this.series },
      onPlayOption: this.#onPlayOption,
      markSourcesExhausted: (message) => failover.markSourcesExhausted(message),
      refuse: (text) => this.#refuse(text),
      showAd: () => this.#showAd(),
    });
    // `#fullScreen` doesn't exist yet, so `createViews` may keep the controller and read its
    // signals but must not set off playback.
    this.#views = createViews(this);
    this.#fullScreen = new FullScreenLink({
      ...{ players, playback: this.#playback, episodes: this.#episodes, torrentFiles: this.#torrentFiles },
      signal: closed,
      pageKey: page.key,
      views: this.#views,
      statusProgressText: this.statusProgressText,
      requestClose: () => void this.requestClose(),
      leaveToMiniPlayer: () => page.close(),
    });
    this.#stopOffering = offerToCast(this.#players);
    this.#stopBack = find("navigator").onBack({
      name: "player",
      priority: backPriority.player,
      handle: () => {
        const isAsked = page.isFront.peek();
        if (isAsked) void this.requestClose();
        return isAsked;
      },
    });
    // The host is going away and may not get to store this place, so it is written into the page's
    // arguments at once. A medium that has ended has no place to go back to.
    this.#stopKeeping = platform().lifecycle.onChange((state) => {
      const medium = this.#players.current?.medium;
      if (state !== "detached" || !this.#kept || !medium || medium.hasEnded) return;
      this.#keep({ ...this.#kept, lostPlaceMs: medium.positionMs });
    });
    void this.#start(this.#kept);
  }

  get status(): ReadonlySignal<PlaybackPhase> {
    return this.#playback.status.phase;
  }

  /** What is being done, in the viewer's language; never empty. */
  get statusLine(): ReadonlySignal<string> {
    return this.#playback.status.line;
  }

  /** Why it failed; null when there is no reason to tell. */
  get errorDetail(): ReadonlySignal<string | null> {
    return this.#playback.status.errorDetail;
  }

  /** Of the title that plays; null for something without one. */
  get item(): ReadonlySignal<ItemBox | null> {
    return this.#episodes.item;
  }

  /** Both false for a film. */
  get episodeSteps(): ReadonlySignal<EpisodeSteps> {
    return this.#episodes.steps;
  }

  /** The torrent that plays holds more than one video. */
  get hasTorrentFiles(): ReadonlySignal<boolean> {
    return this.#torrentFiles.hasMultipleFiles;
  }

  /** One step back: out of a sheet, the page's controls, full screen; then the page closes, with the place kept. */
  async requestClose(): Promise<void> {
    if (this.#views.closeTopmost()) return;
    const controller = this.controller.peek();
    if (controller?.state.isFullScreen.peek()) controller.exitFullScreen();
    else await this.#leave();
  }

  retryAllSources(): Promise<void> {
    return this.#playback.failover.retryAllSources();
  }

  stepEpisode(direction: -1 | 1): Promise<void> {
    return this.#episodes.stepEpisode(direction);
  }

  /** From the sheet, which the caller has closed. */
  pickEpisode(episode: ItemBox): Promise<void> {
    return this.#episodes.changeEpisode(episode);
  }

  /** Has the viewer choose among the videos of the torrent. */
  openTorrentFiles(): Promise<void> {
    return this.#torrentFiles.switchToFile();
  }

  /** The page is gone, whatever took it away. */
  dispose(): void {
    this.#stopBack();
    // Returns at once when `#leave` has already ended the page; when something else took the page
    // away, this is the call that closes the players.
    void this.#end();
  }

  /**
   * Prepares the controller, settles the starting place, then plays. The place has to be known
   * before the first option is played, because `#playOption` passes none along.
   */
  async #start(args: PlayerPageArguments | null): Promise<void> {
    const options = this.#options;
    const session = miniPlayerSession().takePendingExpand();
    // The player is fetched when it is first told something; that needn't wait for a source
    sendNativeStatus("none");
    const { item } = options;
    // Comes before the index and the callbacks are set, so the reset can't undo them.
    options.resetPlaybackState();
    options.selectedIndex = args?.indexSelectedPlayOpt ?? 0;
    options.onPlayOption = this.#onPlayOption;
    options.onNoMoreOptions = () => this.#playback.failover.markSourcesExhausted();
    // Whoever opened the page may have asked already, so a request is made here only when the list
    // is empty and none is running.
    if (options.options.peek().length === 0 && !options.isRequestRunning) options.requestPlayOptions();
    // `??` lets a lost place of 0 count as a place; only null goes on to what is stored.
    if (session) this.#fullScreen.takeBack(session);
    else this.#playback.attempts.startAt(item, this.#takeLostPlace() ?? (await this.#findStart()));
    // The page may have closed while the place was being read; going on would start a film on a
    // page that is gone.
    if (this.#closed.signal.aborted) return;
    // After a reload the site may list its options in another order, so the source is looked for
    // by `played`. If it was index 0 and is now 1, `#kept` takes over 1, and `#noteStart` doesn't
    // mistake the same source for a change.
    if (args?.played) {
      if (!(await options.selectAgain(args.played))) return;
      this.#kept = { ...this.#kept, indexSelectedPlayOpt: options.selectedIndex };
    }
    // A mini window whose source failed goes the ordinary way, which asks for an address again;
    // one that still plays keeps its option.
    if (!session || session.sourceFailed) return options.playSelectedOption();
    // It plays, whatever the site would answer now
    options.setSelectedOption(session.option);
    this.#onPlayOption(session.option, true);
  }

  /** What the host never got. If it has served others since, they may have gone on with the film. */
  #takeLostPlace(): number | null {
    // The lost place is taken out of the kept arguments before it is used, so a later reload
    // doesn't jump back to it.
    const { lostPlaceMs, ...kept } = this.#kept ?? { indexSelectedPlayOpt: 0 };
    if (lostPlaceMs === undefined) return null;
    this.#keep(kept);
    return platform().isFirstPage ? lostPlaceMs : null;
  }

  async #findStart(): Promise<number> {
    const { item, options, selectedIndex } = this.#options;
    if (item) return resumePlaceOf(item);
    const option = options.peek()[selectedIndex];
    return option ? resumePlaceIn(this.#memoryOf(option)) : 0;
  }

  #memoryOf(option: InfoMedia): RememberedSource {
    return memoryOfOption(option, this.#torrentFiles.fileIndexByUrl);
  }

  /** The title's place is that of the video before. */
  async #playTorrentFile(option: InfoMedia): Promise<void> {
    const startMs = this.#options.item ? 0 : await resumePlaceIn(this.#memoryOf(option));
    // The false is for `autoAdvance`: when a file the viewer picked fails, no other source follows
    // by itself.
    if (!this.#closed.signal.aborted) await this.#playback.attempts.startPlaybackAttempt(option, false, startMs);
  }

  /**
   * One fixed function per page, so `#end` can tell by identity whether the controller still calls
   * this page.
   */
  readonly #onPlayOption = (option: InfoMedia, autoAdvance: boolean) => void this.#playOption(option, autoAdvance);

  /**
   * An option with `webViewModelArgs` isn't played here but shown on a page of its own. When that
   * is over, this page goes too, unless `keepPlaying()` returns true.
   */
  async #playOption(option: InfoMedia, autoAdvance: boolean): Promise<void> {
    if (!option.webViewModelArgs) {
      keepTranslationsOf(this.#options.item);
      this.#torrentFiles.setOption(option);
      return this.#playback.attempts.startPlaybackAttempt(option, autoAdvance);
    }
    await showOptionOnItsPage(option);
    if (!this.#closed.signal.aborted && !this.#playback.keepPlaying()) await this.#leave();
  }

  #noteStart(attempt: Attempt): void {
    const { provId, urlOpt, label } = attempt.option;
    const itemBox = this.item.peek() ?? undefined;
    // Without a title, the option itself is kept
    const played = itemBox && { provId, urlOpt, label };
    const args: PlayerPageArguments = { indexSelectedPlayOpt: attempt.index, played, itemBox };
    const isSameTitle = args.itemBox === this.#kept?.itemBox;
    // Has to come before `#keepForReload`, which overwrites the index compared here. Going by
    // itself from index 0 to index 1 of the same title tells the viewer; an attempt without
    // `autoAdvance`, or another title, doesn't.
    if (attempt.autoAdvance && isSameTitle && attempt.index !== this.#kept?.indexSelectedPlayOpt) {
      this.#fullScreen.tell(pick("Se reproduce desde otra fuente", "Playing from another source"));
    }
    this.#keepForReload(args);
    void this.#episodes.refreshEpisodeSteps();
    const controller = this.controller.peek();
    const isWanted = () => this.#playback.attempts.current.peek() === attempt;
    if (controller && attempt.isAutomatic) takeWholeScreen(controller, isWanted);
  }

  /**
   * Writes only when source or title has changed. `args` names `played` and `itemBox` even when
   * they are undefined, so they replace those of the title before, while a kept `option` survives
   * the merge.
   */
  #keepForReload(args: PlayerPageArguments): void {
    const { indexSelectedPlayOpt, itemBox, played } = this.#kept ?? {};
    const isSameSource = args.indexSelectedPlayOpt === indexSelectedPlayOpt && args.played?.urlOpt === played?.urlOpt;
    if (isSameSource && args.itemBox === itemBox) return;
    this.#keep({ ...this.#kept, ...args });
  }

  #keep(args: PlayerPageArguments): void {
    this.#kept = args;
    find("navigator").keepArguments(this.#page.key, args);
  }

  #createPagePlayer(): PagePlayer {
    const files = this.#torrentFiles;
    return new PagePlayer({
      ...this.#playback.listener,
      files,
      views: this.#views,
      leavesTitle: () => {
        this.#playback.setAside();
        keepTranslationsOf(null);
      },
      sourceFor: (request) => sourceForPlayer(request, files, true),
    });
  }

  /**
   * When the full-screen player has taken the text, it is also brought back to the front;
   * otherwise the page shows a toast.
   */
  #refuse(text: string): void {
    if (this.#fullScreen.tell(text)) void this.#players.fullScreen.peek()?.comeBack();
    else showToast(text);
  }

  /**
   * The promise given to `during` stays open until the ad is over, which keeps the app in front of
   * the player; `leaveFront` settles it. If the ad's callback never runs, `leaveFront` is still
   * the empty function and there is nothing to undo.
   */
  async #showAd(): Promise<void> {
    let leaveFront = () => {};
    await find("adsManager").showPlacementAndWait("betweenEpisodes", async () => {
      void this.#fullScreen.appInFront.during(() => new Promise<void>((left) => (leaveFront = left)));
    });
    leaveFront();
  }

  /**
   * The players are closed and the place is stored before any ad is shown. With
   * `backAdMinWatchSeconds` at 30, 29,999 ms watched closes the page directly and 30,000 ms goes
   * by way of the ad.
   */
  async #leave(): Promise<void> {
    if (this.#closed.signal.aborted) return;
    await this.#end();
    const ads = find("adsManager");
    if (this.#playback.attempts.watchedMs < ads.backAdMinWatchSeconds * 1000) return this.#page.close();
    await ads.navigateWithInterstitial({ route: "/back", screen: "backPlayervideo", arguments: null, kind: "toNamed" });
  }

  /** Ends with nothing playing, and the place stored. */
  async #end(): Promise<void> {
    if (this.#closed.signal.aborted) return;
    this.#closed.abort();
    this.#stopOffering();
    this.#stopKeeping();
    this.#isClosing.value = true;
    const options = this.#options;
    this.#playback.attempts.drop();
    this.#fullScreen.dispose();
    // Another player page may have put its own callbacks there by now; its requests must not be
    // cancelled by this one.
    if (options.onPlayOption === this.#onPlayOption) {
      options.cancelPlayOptions();
      options.cancelAllExtractors();
      options.onPlayOption = null;
      options.onNoMoreOptions = null;
    }
    keepTranslationsOf(null);
    await this.#players.close();
    giveScreenBack();
  }
}

/** After a reload the page's arguments are all that is left. */
function restoreTitle(options: MediaOptionsController, kept: PlayerPageArguments | null): void {
  // A list that is already filled wins over the arguments, as when the caller set the options
  // before opening the page.
  if (!kept || options.options.peek().length > 0) return;
  // A title brings no options with it, so `#start` asks the site for them; a kept option fills the
  // list and spares that request.
  if (kept.itemBox) options.setNowPlaying(kept.itemBox);
  else if (kept.option) options.setOptions([kept.option]);
}
