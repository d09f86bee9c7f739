/*
 * Plays a title in the native player and keeps going through its sources and neighbouring episodes
 * until the player closes. tryFrom hands the shared options controller a callback, the controller
 * calls it with an option, and #play turns that option into a request for the player. Events come
 * back through #hear, which records positions, obeys buttons or moves on to another source after
 * an error. Since nearly every step waits, #attempt, #item and #hasEnded are compared again after
 * a wait so that late answers are dropped. start must run before events are heard, and #end is the
 * one place where everything is let go.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import type { InfoMedia } from "../content_engine/options/info_media.ts";
import { sourceDisplayLabel } from "../content_engine/options/option_facts.ts";
import { saveSubtitleStyle } from "../player/memory/subtitle_style.ts";
import { find } from "../services/registry.ts";
import { episodeShortLabel, progressItemId, resumePositionOf } from "../shared/items/index.ts";
import { errorText, log } from "../shared/log.ts";
import type { ItemBox } from "../shared/messages/index.ts";
import { pick } from "../ui_kit/index.ts";
import { type EpisodeSteps, NeighbourEpisodes } from "./episodes/neighbour_episodes.ts";
import { launchOfOption, UnplayableOption, unplayableText } from "./launch_of_option.ts";
import { AppInFront } from "./native/app_in_front.ts";
import {
  closeNativePlayer,
  expandNativePlayer,
  listenToNativePlayer,
  loadNativePlayer,
  minimizeNativePlayer,
  openNativePlayer,
  renewNativeSource,
  resumeNativePlayer,
  sendEpisodeSteps,
  sendNativeStatus,
  showNativeMessage,
} from "./native/native_player_client.ts";
import type { NativePlayerEvent } from "./native/native_player_event.ts";
import { keptTranslations, translateForNativePlayer } from "./native/translate_subtitles.ts";
import { showOptionOnItsPage } from "./option_on_its_page.tsx";
import { WatchedMedium } from "./watched_medium.ts";

/**
 * How long close waits for the player to report that it has closed before ending without that
 * report.
 */
const closeLimitMs = 1500;
const noSteps: EpisodeSteps = { hasPrevious: false, hasNext: false };

/**
 * The playback that holds the player, kept outside the class so that a new one can close the one
 * before it, even if that one's page is gone.
 */
let current: TitlePlayback | null = null;

/** A title in the native player, with the episodes after it, until the player is closed; its page may be gone before. */
export class TitlePlayback {
  /**
   * Shared with whatever else shows options, so #hasOptions is asked before it is driven from
   * here.
   */
  readonly #options = find("mediaOptionsController");
  readonly #episodes = new NeighbourEpisodes();
  readonly #appInFront: AppInFront;
  readonly #isOver = signal(false);
  readonly #failure = signal<string | null>(null);
  readonly #stops: (() => void)[] = [];
  readonly #closed = Promise.withResolvers<void>();
  /**
   * The title that is wanted. While an episode step is under way it is already the new episode,
   * whereas #watched still holds the old one; #isChanging and #hear rely on that difference.
   */
  #item: ItemBox | null = this.#options.item;
  /** What the player has; null until it is open. */
  #watched: WatchedMedium | null = null;
  #startMs = 0;
  #steps = noSteps;
  #isStepping = false;
  #hasEnded = false;
  /**
   * Whether a failure may lead on to the next option, as the options controller said with the
   * latest one.
   */
  #mayGoOn = true;
  /**
   * Raised by each #play, episode step and end. Whoever waited compares the number it took before
   * with this one and gives up if they differ.
   */
  #attempt = 0;
  /** Why the last option was passed over. */
  #reason: string | null = null;
  #renewal: AbortController | null = null;
  /**
   * One function for the life of the object, because #hasOptions recognises its own callback by
   * identity.
   */
  readonly #onPlayOption = (option: InfoMedia, mayGoOn: boolean) => void this.#play(option, mayGoOn);

  /** The page has nothing more to do. */
  readonly isOver: ReadonlySignal<boolean> = this.#isOver;
  /** Why no option could be played, where there is no player that says so. */
  readonly failure: ReadonlySignal<string | null> = this.#failure;

  /** `pageKey`: of the page that the player covers. */
  constructor(pageKey: string) {
    this.#appInFront = new AppInFront(pageKey, () => this.#isChanging);
  }

  /** Ends what played before. */
  async start(index: number): Promise<void> {
    // This one becomes current before the earlier one is closed, so the #end of the earlier one
    // finds that current is no longer itself and leaves it alone.
    const before = current;
    current = this;
    await before?.close();
    await this.#prepare(this.#item);
    // close may have been called during the waits; listeners added now would never be stopped,
    // since #end has already run.
    if (this.#hasEnded) return;
    this.#stops.push(
      listenToNativePlayer((event) => this.#hear(event)),
      this.#appInFront.follow(),
      find("persistentBox").beforeFlush(() => this.#watched?.save()),
    );
    // It gets a function and not the medium, so it finds the present one after a change of source
    // or episode.
    this.#stops.push(translateForNativePlayer(() => this.#watched));
    this.tryFrom(index);
  }

  /**
   * Starts the search at the option with this index, with the failures of an earlier round
   * forgotten. Setting onPlayOption is also what makes #hasOptions true.
   */
  tryFrom(index: number): void {
    this.#failure.value = null;
    this.#reason = null;
    this.#options.resetPlaybackState();
    this.#options.onPlayOption = this.#onPlayOption;
    this.#options.onNoMoreOptions = () => this.#giveUp();
    this.#options.selectedIndex = index;
    void this.#options.playSelectedOption();
  }

  /** Whatever the player does, it ends; its last position is stored. */
  async close(): Promise<void> {
    if (this.#hasEnded) return;
    if (this.#watched) {
      // The answer comes as a "closed" event, whose position #hear records before #end resolves
      // #closed. If it doesn't come within 1500 ms, the last known position has to do.
      void closeNativePlayer().catch(() => {});
      await Promise.race([this.#closed.promise, new Promise((resolve) => setTimeout(resolve, closeLimitMs))]);
    }
    this.#end();
  }

  /** In the mini window the player outlives its page, and the viewer may have gone on to another title's options. */
  get #hasOptions(): boolean {
    return this.#options.onPlayOption === this.#onPlayOption;
  }

  /** Another source or episode is being looked for. */
  get #isChanging(): boolean {
    const isOtherItem = this.#watched !== null && this.#watched.item !== this.#item;
    return isOtherItem || (this.#hasOptions && this.#options.resolving.peek());
  }

  /** Finds where the title goes on, and later what lies around it. */
  async #prepare(item: ItemBox | null): Promise<void> {
    this.#item = item;
    this.#startMs = 0;
    this.#steps = noSteps;
    if (!item) return;
    // Not awaited, so playback doesn't wait for the neighbours. If they are known late, #findSteps
    // sends them to the open player.
    if (item.type === "episode") void this.#findSteps(item);
    if (!find("appStateController").seekOpt.value) return;
    const progress = await find("persistentBox").readProgress(progressItemId(item));
    // Another episode may have been chosen while the progress was read. The stored place is in
    // seconds: 90 becomes 90000 ms.
    if (this.#item === item) this.#startMs = (resumePositionOf(progress) ?? 0) * 1000;
  }

  /**
   * Opens or reloads the player with an option. Two waits lie before the player is touched, so a
   * newer attempt or the end of the playback makes this one stop without a trace.
   */
  async #play(option: InfoMedia, mayGoOn: boolean): Promise<void> {
    const attempt = ++this.#attempt;
    const item = this.#item;
    this.#mayGoOn = mayGoOn;
    if (option.webViewModelArgs) return this.#showPageOf(option);
    // Another source of the same title goes on where the last one stood, say at 600000 ms, and not
    // at the stored place. With a new episode the items differ, so the place found by #prepare
    // counts.
    const startMs = this.#watched?.item === item ? (this.#watched?.positionMs ?? 0) : this.#startMs;
    try {
      const request = await launchOfOption(option, {
        title: item?.title || option.title,
        subtitle: episodeShortLabel(item),
        startPositionMs: startMs,
        sources: this.#options.options.value.map(sourceDisplayLabel),
        currentSource: this.#options.selectedIndex,
        hasEpisodes: item?.type === "episode",
        hasPreviousEpisode: this.#steps.hasPrevious,
        hasNextEpisode: this.#steps.hasNext,
        extraSubtitles: await keptTranslations(item),
      });
      if (attempt !== this.#attempt || this.#hasEnded) return;
      // Must be read before the next line sets #watched, or the player would seem open the first
      // time too.
      const isOpen = this.#watched !== null;
      this.#watched = new WatchedMedium(option, item, startMs);
      // A player that can't take the new request is opened afresh with the same one.
      if (isOpen) await loadNativePlayer(request).catch(() => openNativePlayer(request));
      else await openNativePlayer(request);
      this.#appInFront.playerCame();
      // A reason left here means that an earlier option failed on the way to this one, which the
      // viewer is told once.
      if (this.#reason) {
        void showNativeMessage(pick("Se reproduce desde otra fuente", "Playing from another source")).catch(() => {});
      }
      this.#reason = null;
    } catch (error) {
      log(`The option can't be played: ${errorText(error)}`);
      if (attempt !== this.#attempt) return;
      const reason = error instanceof UnplayableOption ? error.message : unplayableText();
      // A source picked by hand while something has started must not end it, so the film stays. In
      // the other cases the failure leads to the next option or is shown.
      if (mayGoOn || !this.#options.started) this.#fail(reason);
      else this.#stay(reason);
    }
  }

  /** The player waits behind the page; without one the playback is over with it. */
  async #showPageOf(option: InfoMedia): Promise<void> {
    await showOptionOnItsPage(option);
    if (this.#hasEnded) return;
    if (!this.#watched) return this.#end();
    sendNativeStatus("none");
    this.#appInFront.showPlayer();
  }

  /**
   * The order of the branches matters. Progress, commands and closing count at any time, but below
   * the comparison of items stand the events that would be taken for the wanted title, such as an
   * error of the old episode skipping a source of the new one.
   */
  #hear(event: NativePlayerEvent): void {
    const watched = this.#watched;
    if (event.type === "progress") watched?.moveTo(event.position, event.duration);
    else if (event.type === "command") this.#obey(event.name, event.index);
    else if (event.type === "subtitleStyle") void saveSubtitleStyle(event.color, event.size);
    else if (event.type === "ended") watched?.save();
    else if (event.type === "mini") this.#appInFront.setMini(event.showing);
    else if (event.type === "closed") {
      watched?.moveTo(event.position, event.duration);
      this.#end();
    } else if (watched?.item !== this.#item) {
      // The episode before has nothing to say about the one that is being looked for
    } else if (event.type === "initialized") this.#started();
    else if (event.type === "error") this.#fail(event.message);
    else if (event.type === "authFailure") void this.#renew();
  }

  #started(): void {
    this.#options.started = true;
    this.#options.loading.value = false;
    if (!this.#item || !this.#options.recordHistory) return;
    // Cleared first, so a further "initialized" event, as after a change of source, doesn't enter
    // the title again.
    this.#options.recordHistory = false;
    const box = find("persistentBox");
    void box.addHistory({ ...this.#item, id: progressItemId(this.#item) });
    const { seriesItem } = this.#options;
    if (this.#item.type === "episode" && seriesItem) void box.addHistory(seriesItem);
  }

  #fail(reason: string): void {
    // A new address for a medium that has failed is of no more use.
    this.#renewal?.abort();
    this.#reason = reason;
    // With options A and B, a failure of A stores its reason and advances; if B opens, #play
    // mentions the change, and if nothing is left, #giveUp shows the reason. Without the options
    // there is nothing to advance in, so the failure is shown at once.
    if (this.#mayGoOn && this.#hasOptions) {
      if (this.#watched) sendNativeStatus("switching", pick("Probando otra fuente…", "Trying another source…"), reason);
      void this.#options.advanceOption();
    } else this.#showFailure(null, reason);
  }

  #giveUp(): void {
    this.#showFailure(pick("Ninguna fuente se pudo reproducir", "No source could be played"), this.#reason);
  }

  /**
   * An open player shows both texts itself and is brought forward. Without one the page has room
   * for a single text, and the reason goes before the general one.
   */
  #showFailure(text: string | null, reason: string | null): void {
    if (this.#watched) {
      sendNativeStatus("failed", text, reason);
      this.#appInFront.showPlayer();
    } else this.#failure.value = reason ?? text;
  }

  /** The address has expired; the film goes on with a new one. */
  async #renew(): Promise<void> {
    const watched = this.#watched;
    // One renewal at a time: further authFailure events during the wait are ignored.
    if (this.#renewal || !watched || !this.#options.started) return;
    const renewal = new AbortController();
    this.#renewal = renewal;
    const renewed = await this.#options.reresolveOption(watched.option, watched.item, renewal.signal).catch(() => null);
    // The medium may have been replaced meanwhile, and an address for the old one must not reach
    // the new one.
    if (renewed?.url && !renewal.signal.aborted && this.#watched === watched) {
      await renewNativeSource(renewed.url, renewed.headers ?? new Map()).catch(() => "failed");
    }
    this.#renewal = null;
  }

  #obey(command: string, index: number | null): void {
    // The first three commands concern the player itself and work even when the options belong to
    // another title; those after the #hasOptions check need them.
    const { options, selectedIndex } = this.#options;
    if (command === "back") void this.close();
    else if (command === "minimize") void this.#minimize();
    else if (command === "expand") void expandNativePlayer();
    else if (!this.#hasOptions) {
      void showNativeMessage(pick("Abre el título de nuevo para elegir", "Open the title again to choose"));
    } else if (command === "retry") this.tryFrom(Math.min(selectedIndex, Math.max(0, options.value.length - 1)));
    else if (command === "pickSource") {
      // No index becomes -1, which finds no option, so nothing happens.
      const option = options.value[index ?? -1];
      if (option) void this.#choose(option);
    } else if (command === "previousEpisode") void this.#stepEpisode(-1);
    else if (command === "nextEpisode") void this.#stepEpisode(1);
    else if (command === "episodes") {
      // They stand on the title's page
      if (find("appStateController").isTv) void this.close();
      else void this.#minimize();
    }
  }

  async #choose(option: InfoMedia): Promise<void> {
    const attempt = this.#attempt;
    sendNativeStatus("switching", pick("Cambiando de fuente…", "Changing the source…"), option.label);
    await this.#options.loadPlayOption(option, false);
    // If the option had reached #play, the attempt would have risen. The same number with nothing
    // being resolved means that the choice came to nothing, and the "switching" status must be
    // taken away.
    const ledNowhere = attempt === this.#attempt && !this.#options.resolving.value;
    if (ledNowhere && this.#watched && this.#hasOptions) this.#stay(unplayableText());
  }

  /** What was chosen can't be played; what plays goes on. */
  #stay(reason: string): void {
    sendNativeStatus("none");
    this.#appInFront.showPlayer();
    void showNativeMessage(reason).catch(() => {});
  }

  async #findSteps(item: ItemBox): Promise<void> {
    const steps = await this.#episodes.stepsFrom(item).catch((error) => {
      log(`Could not tell the neighbouring episodes: ${errorText(error)}`);
      return noSteps;
    });
    // The viewer may have stepped on while the neighbours were looked up; these would belong to
    // the wrong episode.
    if (this.#item !== item || this.#hasEnded) return;
    this.#steps = steps;
    if (this.#watched?.item === item) sendEpisodeSteps(steps.hasPrevious, steps.hasNext);
  }

  async #stepEpisode(step: -1 | 1): Promise<void> {
    const item = this.#item;
    // A second press during the search is dropped, or two quick ones would both start from the
    // same episode.
    if (!item || this.#isStepping) return;
    this.#isStepping = true;
    const episode = await this.#episodes.find(item, step).catch((error) => {
      log(`Could not find the episode ${step === 1 ? "after" : "before"}: ${errorText(error)}`);
      return null;
    });
    this.#isStepping = false;
    if (this.#hasEnded || !this.#hasOptions) return;
    // A failed search ends here as well, since it gives null like a missing neighbour.
    if (!episode) {
      const [spanish, english] = step === 1 ? ["siguiente", "next"] : ["anterior", "previous"];
      void showNativeMessage(pick(`No hay un episodio ${spanish}`, `There is no ${english} episode`));
      await resumeNativePlayer();
      return;
    }
    // Saved while #watched is still the old episode, and before the attempt rises so that a launch
    // under way can't replace it.
    this.#watched?.save();
    this.#renewal?.abort();
    this.#attempt++;
    sendNativeStatus("switching", episodeShortLabel(episode), episode.title);
    // Read before setNowPlaying and put back after it, because #started needs the series for the
    // history.
    const { seriesItem } = this.#options;
    this.#options.setNowPlaying(episode, { onPlayOption: this.#onPlayOption });
    this.#options.seriesItem = seriesItem;
    this.#options.requestPlayOptions();
    // Awaited so that #startMs is that of the new episode when tryFrom leads to #play.
    await this.#prepare(episode);
    if (!this.#hasEnded && this.#hasOptions) this.tryFrom(0);
  }

  async #minimize(): Promise<void> {
    // If the player didn't shrink, the page stays. Otherwise the page is over, but the playback is
    // not: its listeners remain and it is still current.
    if (!(await minimizeNativePlayer())) return;
    this.#isOver.value = true;
  }

  /**
   * Reached from close, from the "closed" event and from #showPageOf, so a second call does
   * nothing. The place is saved before #watched is dropped, and the options are cancelled only if
   * they are still its own, as another title may be using them. Resolving #closed releases a close
   * that waits.
   */
  #end(): void {
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    if (current === this) current = null;
    this.#watched?.save();
    this.#attempt++;
    this.#renewal?.abort();
    for (const stop of this.#stops.splice(0)) stop();
    if (this.#hasOptions) this.#options.cancelPlayOptions();
    this.#watched = null;
    this.#isOver.value = true;
    this.#closed.resolve();
  }
}
