/*
 * Moves the player between the episodes of a series and publishes whether there is one before or
 * after the present one. A step looks up the neighbour and then changes to it; a direct choice
 * goes straight to the change. Both pass through one guard that allows a single change at a time
 * and turns errors into a message. The change stops the old playback, resets the options for the
 * new episode and starts the search for its sources. Since lookups and ads take time, the code
 * checks after waiting that the page is open or the item is still the same.
 */
import { type ReadonlySignal, type Signal, signal } from "@preact/signals";
import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { episodeShortLabel, sameItemOrEpisode } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { pick } from "../../ui_kit/index.ts";
import type { PlaybackAttempts } from "../playback/playback_attempts.ts";
import type { PlaybackStatus } from "../playback/playback_status.ts";
import { resumePlaceOf } from "../playback/resume_place.ts";
import type { TitlePlayer } from "../players/title_player.ts";
import { type EpisodeSteps, NeighbourEpisodeResolver } from "../title/neighbour_episodes.ts";
import type { SeriesEpisodes } from "../title/series_episodes.ts";

/**
 * Shared as the value for unknown neighbours and for a failed lookup.
 */
const noSteps: EpisodeSteps = { hasPrevious: false, hasNext: false };

export interface PlayerEpisodesParts {
  readonly options: MediaOptionsController;
  readonly series: SeriesEpisodes;
  readonly attempts: PlaybackAttempts;
  readonly status: PlaybackStatus;
  readonly players: { readonly current: TitlePlayer | null };
  /** The page is closed. */
  readonly signal: AbortSignal;
  /** Says something short where the viewer looks, and lets what paused for it play on. */
  refuse(text: string): void;
  /** Shows an ad when one is due. */
  showAd(): Promise<void>;
  /** Of the options: takes each that can be played. */
  readonly onPlayOption: MediaOptionsController["onPlayOption"] & {};
  /** Null: the reason that is known already. */
  markSourcesExhausted(message: string | null): void;
}

/** Leads from one episode to another without leaving the player. */
export class PlayerEpisodes {
  readonly #parts: PlayerEpisodesParts;
  readonly #neighbours: NeighbourEpisodeResolver;
  /**
   * Set as soon as a change begins, so it names the new episode before a source for it is found.
   */
  readonly #item: Signal<ItemBox | null>;
  readonly #steps = signal(noSteps);
  /** Whose neighbours are known, or being looked for. */
  #stepsOf: ItemBox | null = null;
  /**
   * True from the lookup of the neighbour to the end of the change, so steps asked for in quick
   * succession don't add up.
   */
  #isChanging = false;

  readonly steps: ReadonlySignal<EpisodeSteps> = this.#steps;

  constructor(parts: PlayerEpisodesParts) {
    this.#parts = parts;
    this.#item = signal(parts.options.item);
    this.#neighbours = new NeighbourEpisodeResolver(parts.series);
  }

  /** What plays, or is being looked for. */
  get item(): ReadonlySignal<ItemBox | null> {
    return this.#item;
  }

  get isChanging(): boolean {
    return this.#isChanging;
  }

  /** Finds out what lies around the present episode; again when there was nothing. */
  async refreshEpisodeSteps(): Promise<void> {
    const { item } = this.#parts.options;
    // The item is set as `#stepsOf` before the wait, so a second call for the same object doesn't
    // start another lookup.
    if (item?.type !== "episode" || item === this.#stepsOf) return;
    this.#stepsOf = item;
    const steps = await this.#neighbours.neighbourSteps(item).catch((error) => {
      log(`Could not tell the neighbouring episodes: ${errorText(error)}`);
      return noSteps;
    });
    // Another episode was begun or looked up meanwhile, so this answer belongs to the old one and
    // must not replace its steps.
    if (this.#stepsOf !== item) return;
    // With nothing found, the episode is forgotten again. The next call then repeats the lookup,
    // which also covers one that failed.
    if (!steps.hasPrevious && !steps.hasNext) this.#stepsOf = null;
    this.#steps.value = steps;
  }

  async stepEpisode(direction: -1 | 1): Promise<void> {
    const { options, refuse } = this.#parts;
    const { item } = options;
    if (item?.type !== "episode") return;
    // The lookup runs inside the guard too, so that a second press during the search is passed
    // over and doesn't search from the same episode again.
    await this.#alone(async () => {
      const target = await this.#neighbours.resolveNeighbour(item, direction).catch((error) => {
        log(`Could not find the episode ${direction === 1 ? "after" : "before"}: ${errorText(error)}`);
        return null;
      });
      // The neighbour was worked out from `item`. If the options have moved on to another one, the
      // step no longer fits and ends without a message.
      if (this.#isOver || options.item !== item) return;
      if (target) return this.#change(target);
      const [spanish, english] = direction === 1 ? ["siguiente", "next"] : ["anterior", "previous"];
      refuse(pick(`No hay un episodio ${spanish}`, `There is no ${english} episode`));
    });
  }

  async changeEpisode(episode: ItemBox): Promise<void> {
    const { item } = this.#parts.options;
    // Choosing the episode that is already set does nothing, so its playback isn't interrupted.
    if (item && sameItemOrEpisode(item, episode)) return;
    await this.#alone(() => this.#change(episode));
  }

  get #isOver(): boolean {
    return this.#parts.signal.aborted;
  }

  /** One change at a time; another one that is asked for meanwhile is passed over. */
  async #alone(action: () => Promise<void>): Promise<void> {
    if (this.#isChanging || this.#isOver) return;
    this.#isChanging = true;
    try {
      await action();
    } catch (error) {
      log(`No se pudo cambiar de episodio desde el reproductor: ${errorText(error)}`);
      this.#parts.refuse(pick("No fue posible reproducir este episodio", "This episode could not be played"));
    } finally {
      this.#isChanging = false;
    }
  }

  async #change(episode: ItemBox): Promise<void> {
    const { options, attempts, status, players, onPlayOption } = this.#parts;
    // The place is saved and the old episode paused before the ad, while the player still holds
    // the old medium.
    players.current?.medium?.save();
    await players.current?.pause();
    await this.#parts.showAd();
    // The page can be closed during the pause or the ad. From here on the shared options are
    // changed, which a closed page must not do.
    if (this.#isOver) return;

    // The old attempt goes first, so that it isn't taken for one of the new episode while the
    // state below is reset.
    attempts.drop();
    this.#item.value = episode;
    this.#stepsOf = null;
    this.#steps.value = noSteps;
    status.explain(null);
    // Entered before the sources are asked for. The phase is what tells the page and the
    // full-screen player that a change is under way.
    status.enter("switching");
    // Empty parts are left out: a label "A" and a title "B" give "A · B", and without a title only
    // "A" remains.
    status.tell([episodeShortLabel(episode), episode.title].filter(Boolean).join(" · "));

    // Read before `setNowPlaying` and put back after it, so the new episode stays tied to its
    // series whatever that call does to the field.
    const { seriesItem } = options;
    options.setNowPlaying(episode, { onPlayOption, onNoMoreOptions: () => this.#noteNoSource() });
    options.seriesItem = seriesItem;
    options.resetPlaybackState();
    options.requestPlayOptions();
    // The options are requested before the saved place is read, so the search for sources goes on
    // during that wait.
    attempts.startAt(episode, await resumePlaceOf(episode));
    // Reading the place takes time as well. If the page was closed or another item set by then,
    // the selected option isn't started for the wrong episode.
    if (!this.#isOver && options.item === episode) void options.playSelectedOption();
  }

  #noteNoSource(): void {
    // Tells two cases apart for the viewer: options came but none was valid, or none came at all.
    const hasOptions = this.#parts.options.options.peek().length > 0;
    this.#parts.markSourcesExhausted(
      hasOptions
        ? pick("No se encontraron fuentes válidas para este episodio.", "No valid sources were found for this episode.")
        : pick("No se encontraron fuentes para este episodio.", "No sources were found for this episode."),
    );
  }
}
