/*
 * Decides what follows a failed attempt, in a fixed order: the old decoder is let go, a lost line
 * is waited out, and then an automatic source is retried or replaced while one chosen by hand is
 * refused. The viewer can choose something else during each wait, so the present attempt is
 * compared again afterwards. The count of retries outlives single failures, and the outcome
 * reaches the page through the shared status.
 */
import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { isTorrentSource } from "../../content_engine/options/option_facts.ts";
import { forgetResolvedInfoMedia } from "../../content_engine/options/resolution_cache.ts";
import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { TitlePlayer } from "../players/title_player.ts";
import type { Attempt } from "./attempt.ts";
import { playbackTexts } from "./failure_texts.ts";
import type { PlaybackAttempts } from "./playback_attempts.ts";
import type { PlaybackRenewal } from "./playback_renewal.ts";
import type { PlaybackStatus } from "./playback_status.ts";

/**
 * In a row for one source: after break-offs at 25 s each, the first two are retried and the third
 * moves on.
 */
const mostSameSourceRetries = 2;
/** A source that played so long is worth another try. */
const worthRetryMs = 20_000;
/** One that played so long counts as sound again. */
const soundMs = 60_000;

export interface FailoverParts {
  readonly options: MediaOptionsController;
  readonly status: PlaybackStatus;
  readonly attempts: PlaybackAttempts;
  readonly renewal: PlaybackRenewal;
  readonly players: { readonly current: TitlePlayer | null };
}

/** What follows when a source has failed: the same one again, the next one, or the end of the search. */
export class Failover {
  readonly #parts: FailoverParts;
  #sameSourceRetries = 0;

  constructor(parts: FailoverParts) {
    this.#parts = parts;
  }

  async failOver(attempt: Attempt): Promise<void> {
    const { status, attempts, renewal } = this.#parts;
    // Taken before the first wait, so that it belongs to this failure.
    const renewed = renewal.takeRenewed();
    // A following attempt leaves this phase alone instead of going back to loading.
    if (attempt.autoAdvance) status.enter("switching");
    // On false the search has already been ended with its own message.
    if (!(await this.#releasePlayer())) return;
    // It may have started after all, or the viewer chose something else
    if (attempts.current.peek() !== attempt || !attempt.hasFailed) return;
    // Comes before any retry is counted or address forgotten; otherwise an outage would use up one
    // sound source after another.
    if (await this.#outlastOutage(attempt)) return;
    if (attempt.autoAdvance) await this.#goOn(attempt, renewed);
    else this.#refuse(attempt);
  }

  /** Nothing is left to try. `message`: null keeps the reason of the last failure. */
  markSourcesExhausted(message: string | null = null): void {
    const { status, options } = this.#parts;
    // Stops the start limit and aborts what is still being prepared, so that nothing begins after
    // the end was announced.
    this.#parts.attempts.current.peek()?.stopWaiting();
    options.loading.value = false;
    status.explain(message ?? status.errorDetail.peek() ?? playbackTexts.exhausted());
    status.enter("failedAll");
    log(`Playback exhausted every available source (count=${options.options.peek().length}).`);
  }

  async retryAllSources(): Promise<void> {
    const { status, options, attempts } = this.#parts;
    // With no present attempt, a `failOver` that is still waiting gives up at its next check.
    attempts.drop();
    this.#sameSourceRetries = 0;
    status.explain(null);
    status.tell(playbackTexts.checkingAgain());
    status.enter("loading");
    if (!(await this.#releasePlayer())) return;
    options.cancelPendingResolution();
    options.resetPlaybackState();
    // Known options are gone through again; a new search is begun just when there are none.
    if (options.options.peek().length === 0) options.requestPlayOptions();
    await options.playSelectedOption();
    // The general text claims that sources were tried, which would be wrong when the list is
    // empty.
    const hasFoundNothing = status.phase.peek() === "failedAll" && options.options.peek().length === 0;
    if (hasFoundNothing) status.explain(playbackTexts.nothingFound());
  }

  /** False: the line is there, so that the source is at fault. */
  async #outlastOutage(attempt: Attempt): Promise<boolean> {
    const { attempts, status, options } = this.#parts;
    const { option, autoAdvance, isAutomatic } = attempt;
    const { line } = platform();
    // Asked anew after each wait, since the attempt may have started late or been replaced.
    const isWanted = () => attempts.current.peek() === attempt && attempt.hasFailed;
    // With the line there, a wanted attempt gives false and `failOver` goes on; one that was
    // replaced gives true and ends it.
    if (!(await line.isGone(isTorrentSource(option) ? null : option.url))) return !isWanted();
    if (!isWanted()) return true;
    const changed = new AbortController();
    // The callback also runs at once with the present value, which is still this attempt and so
    // aborts nothing.
    const stop = attempts.current.subscribe((current) => current !== attempt && changed.abort());
    status.enter("switching");
    // Aborting may reject the wait; whether to go on is decided by `isWanted` alone.
    await line.back(changed.signal).catch(() => {});
    stop();
    // Its address may have run out meanwhile
    const isResolvedAnew = isWanted() && autoAdvance && options.retryCurrentSource();
    // Torrents and options chosen by hand restart as they are, and keep whether they were
    // automatic.
    if (isWanted() && !isResolvedAnew) void attempts.startPlaybackAttempt(option, isAutomatic);
    return true;
  }

  async #goOn(attempt: Attempt, renewed: ReturnType<PlaybackRenewal["takeRenewed"]>): Promise<void> {
    const { status, options } = this.#parts;
    const { playedMs } = attempt.medium;
    // Has to precede the comparison below: a source that broke off after 61 s gets its full two
    // retries again.
    if (playedMs > soundMs) this.#sameSourceRetries = 0;
    const isWorthIt = renewed !== null || playedMs >= worthRetryMs;
    if (isWorthIt && this.#sameSourceRetries < mostSameSourceRetries) {
      this.#sameSourceRetries++;
      status.tell(playbackTexts.retryingSource());
      // When the source can't be retried, the code falls through to the next one.
      if (options.retryCurrentSource(renewed)) return;
    }
    this.#sameSourceRetries = 0;
    // Forgotten so that a later return to this option doesn't get the failed address from the
    // cache.
    forgetResolvedInfoMedia(options.currentOption.peek());
    status.tell(playbackTexts.nextSource());
    await options.advanceOption();
  }

  /** The viewer chose it, and chooses again. */
  #refuse({ option }: Attempt): void {
    const { status } = this.#parts;
    forgetResolvedInfoMedia(option);
    // A torrent's own reason is put in front of the general advice; for others the advice stands
    // alone.
    const reason = isTorrentSource(option) ? status.errorDetail.peek() : null;
    status.explain([reason, playbackTexts.unplayable()].filter(Boolean).join(" "));
    status.enter("failedManual");
  }

  /** Two decoders at once are more than some devices have. */
  async #releasePlayer(): Promise<boolean> {
    try {
      // Without a player there is nothing to wait for, and the answer is true.
      await this.#parts.players.current?.release();
      return true;
    } catch (error) {
      log(`Failed to release the previous decoder before source failover: ${errorText(error)}`);
      // Going on to another source would need a further decoder while this one may still be held,
      // so the search ends here.
      this.markSourcesExhausted(playbackTexts.playerStuck());
      return false;
    }
  }
}
