/*
 * Runs the title's playback by joining four helpers: attempts, failover, renewal of the address,
 * and the status that is shown. The players report through `listener`. A start marks the current
 * attempt as playing and hands its option to the renewal. A failure while playing goes to the
 * renewal first, and what that can't heal fails the attempt, whose `onFailed` leads on to the
 * failover.
 */
import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { recordHistory } from "../../content_engine/options/watch_history.ts";
import { DefaultMediaSourceGate } from "../../content_engine/sources/media_source_gate.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import type { PagePlayers } from "../players/page_players.ts";
import type { PlayerFailure, PlayerListener } from "../players/title_player.ts";
import type { Attempt } from "./attempt.ts";
import { Failover } from "./failover.ts";
import { failureText } from "./failure_texts.ts";
import { type AttemptParts, PlaybackAttempts } from "./playback_attempts.ts";
import { PlaybackRenewal } from "./playback_renewal.ts";
import { PlaybackStatus } from "./playback_status.ts";

export interface TitlePlaybackParts {
  readonly options: MediaOptionsController;
  readonly players: PagePlayers;
  readonly watch: AttemptParts["watch"];
  onStarted(attempt: Attempt): void;
}

/** Plays the title's options, one after the other until one plays, and again when it breaks off. */
export class TitlePlayback {
  readonly #parts: TitlePlaybackParts;
  readonly status = new PlaybackStatus();
  readonly attempts: PlaybackAttempts;
  readonly failover: Failover;
  readonly renewal: PlaybackRenewal;

  /** For the players. */
  readonly listener: PlayerListener = {
    started: () => this.#noteStart(),
    // Counts only once the attempt has started, so that an early report can't end the loading
    // phase before `#noteStart` has run.
    playing: () => this.#isPlaying && this.status.enter("playing"),
    waiting: () => this.#isPlaying && this.status.enter("buffering"),
    // A source that still fetches gets more time to start. With a limit of 12 s, `StartDeadline`
    // gives up after 12 s without news, and after about 36 s in spite of it.
    fetching: () => this.attempts.isHeard && this.attempts.current.peek()?.deadline?.noteProgress(),
    failed: (failure) => void this.#noteFailure(failure),
    refused: (httpStatus) => this.attempts.isHeard && this.renewal.noteRefusal(httpStatus),
  };

  constructor(parts: TitlePlaybackParts) {
    this.#parts = parts;
    const { options, players, watch } = parts;
    const { status } = this;
    this.renewal = new PlaybackRenewal({
      players,
      resolve: (option, signal) => options.reresolveOption(option, options.item, signal),
      onRenewed: (option) => {
        const attempt = this.attempts.current.peek();
        if (!attempt) return;
        // The attempt has to carry the new address, because `keepPlaying` gives its option back to
        // the controller later.
        attempt.option = option;
        // The viewer may be choosing another one
        if (options.selectedIndex === attempt.index) options.setSelectedOption(option);
      },
    });
    const { renewal } = this;
    // The order of building matters: the attempts take the finished renewal, and the failover
    // takes the finished attempts. `onFailed` may name the failover before it exists, since it
    // reads the field only when an attempt fails.
    this.attempts = new PlaybackAttempts({
      ...{ options, players, status, renewal, watch },
      gate: new DefaultMediaSourceGate(find("httpClient")),
      onFailed: (attempt) => void this.failover.failOver(attempt),
    });
    const { attempts } = this;
    this.failover = new Failover({ options, players, status, renewal, attempts });
  }

  /** The option that plays is the chosen one again: another choice led nowhere. False when nothing plays. */
  keepPlaying(): boolean {
    const attempt = this.attempts.current.peek();
    // An attempt that is still loading isn't enough: only one in the state "playing" is worth
    // going back to.
    if (attempt?.state !== "playing") return false;
    this.#parts.options.selectedIndex = attempt.index;
    this.#parts.options.setSelectedOption(attempt.option);
    return true;
  }

  /** The viewer opens something else in the title's player. */
  setAside(): void {
    this.attempts.setAside();
    this.#parts.options.cancelPendingResolution();
    this.status.enter("playing");
  }

  get #isPlaying(): boolean {
    return this.attempts.isHeard && this.attempts.current.peek()?.state === "playing";
  }

  /**
   * Does nothing when the attempts return none for this start. Otherwise the status and the
   * loading flag are settled before `onStarted` is told.
   */
  #noteStart(): void {
    const attempt = this.attempts.noteStart();
    if (!attempt) return;
    const { options, onStarted } = this.#parts;
    this.status.enter("playing");
    options.started = true;
    options.loading.value = false;
    // The controller's current option goes before the attempt's own. `follow` keeps it for renewal
    // only if its address has to be resolved, and otherwise cancels what was being renewed.
    this.renewal.follow(options.currentOption.peek() ?? attempt.option);
    recordHistory(options);
    log(`Player initialized (engine=${this.#parts.players.current?.engine ?? "media3-native"})`);
    onStarted(attempt);
  }

  async #noteFailure(failure: PlayerFailure): Promise<void> {
    const attempt = this.attempts.current.peek();
    // After `setAside` the failure is that of what the viewer opened, so it is shown as the
    // failure of a chosen source.
    if (this.attempts.isSetAside) {
      this.status.explain(this.#textOf(failure));
      this.status.enter("failedManual");
    }
    if (!attempt || !this.attempts.isHeard) return;
    log(`Player exception (${attempt.state}): ${failure.message}`);
    // Only a playback that had started is healed. A source that fails while starting goes straight
    // to `fail`.
    if (this.#isPlaying && (await this.renewal.recover(failure))) return;
    // Something else may have begun while the new address was looked for
    if (this.attempts.current.peek() !== attempt) return;
    this.attempts.fail(this.#textOf(failure));
  }

  #textOf({ code }: PlayerFailure): string {
    return failureText(code, this.#parts.players.current?.isProtected ?? false);
  }
}
