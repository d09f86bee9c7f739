import { computed, effect, type ReadonlySignal, signal } from "@preact/signals";
import { type CastSessionState, isSessionConnected } from "../../cast/models/cast_session_state.ts";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import { MediaOptionsController, type SavedPlayState } from "../../content_engine/options/media_options_controller.ts";
import { forgetResolvedInfoMedia } from "../../content_engine/options/resolution_cache.ts";
import { log } from "../../shared/log.ts";
import type { CastSources } from "../cast_session_controller.ts";
import type { CastAttempt, CastAttempts } from "./cast_attempts.ts";
import type { CastMessages } from "./cast_messages.ts";
import type { CastReceiver } from "./cast_receiver.ts";
import type { CastPreparationPhase } from "./cast_statuses.ts";
import { castOptionDisplayName } from "./cast_texts.ts";
import { NoAnswerTimer } from "./no_answer_timer.ts";
import { decodeSources } from "./saved_sources.ts";
import { hasStarted } from "./start_waiter.ts";
import type { StatusBoard } from "./status_board.ts";

const noAnswerMs = 60_000;
const searchMs = 30_000;
/** An origin that refuses a fresh address refuses the next one too. */
const resolveAgainMs = 30_000;

interface TitleSourcesParts {
  readonly attempts: CastAttempts;
  readonly receiver: CastReceiver;
  readonly statuses: StatusBoard;
  readonly messages: CastMessages;
  /** Casts an option whose address is known. */
  castOption(option: InfoMedia): void;
  /** The address of what played needn't be kept alive any more. */
  cancelRenewal(): void;
  /** The receiver plays an option after all that had been given up. */
  keepLateStart(): void;
}

/** The sources of the title that is cast: tried one after the other, from the chosen one on, until one plays. */
export class TitleSources {
  readonly #parts: TitleSourcesParts;
  readonly #timer = new NoAnswerTimer(() => this.#noteNoAnswer());
  readonly #isInUse = signal(false);
  /** Given up, but nothing else went out to the receiver since. */
  #late: { readonly attempt: CastAttempt; readonly index: number; readonly option: InfoMedia } | null = null;
  readonly #resolvedAgainAt = new Map<string, number>();

  readonly options = new MediaOptionsController({ tag: "castOptions", isCast: true });
  readonly sources: ReadonlySignal<CastSources | null> = computed(() => {
    const options = this.options.options.value;
    // The index changes together with the option
    void this.options.currentOption.value;
    if (!this.#isInUse.value || options.length < 2) return null;
    const isCast = this.#parts.attempts.current.value !== null || this.#parts.statuses.cast.value !== null;
    return { options, selectedIndex: isCast ? this.options.selectedIndex : null };
  });

  constructor(parts: TitleSourcesParts) {
    this.#parts = parts;
    effect(() => {
      // An option that leads nowhere is followed by the next one without a word
      const isResolving = this.options.resolving.value && this.options.currentOption.value;
      const shown = parts.statuses.cast.peek();
      if (isResolving && shown) this.show(shown.phase);
    });
  }

  /** Begins with the title that the user chose a source of. */
  start({ item, seriesItem, options }: MediaOptionsController, index: number): void {
    this.drop();
    const own = this.options;
    this.#use({ item, seriesItem, options: options.peek() }, index);
    this.show("searchingSources");
    if (options.peek().length === 0) own.requestPlayOptions();
    this.#timer.restart(options.peek().length === 0 ? searchMs : noAnswerMs);
    void own.playSelectedOption();
  }

  /** The receiver plays what a page before this one has sent. */
  takeUp(encoded: unknown): void {
    const saved = decodeSources(encoded);
    if (!saved) return;
    this.#use(saved, saved.selectedIndex);
    this.options.setSelectedOption(saved.current);
    this.options.recordHistory = false;
    this.#parts.keepLateStart();
  }

  /** Nothing of the title is wanted any more; what plays goes on. */
  drop(): void {
    this.stop();
    this.#parts.statuses.clearCast();
    this.#isInUse.value = false;
  }

  /** Nothing goes out to the receiver after all. */
  giveUp(): void {
    this.stop();
    this.#parts.statuses.clearCast();
    this.#returnToPlaying();
  }

  /** The sources stay for another choice. */
  stop(): void {
    this.#timer.stop();
    this.#late = null;
    this.#endAttempt();
    this.options.cancelPendingResolution();
  }

  switchTo(index: number): void {
    const { options } = this;
    const isSelected = index === this.sources.peek()?.selectedIndex && !this.#parts.statuses.cast.peek();
    if (!this.#isInUse.peek() || !options.options.peek()[index] || isSelected) return;
    this.stop();
    options.started = false;
    options.selectedIndex = index;
    this.show("checkingSource");
    this.#timer.restart(noAnswerMs);
    void options.playSelectedOption();
  }

  advance({ isLate = false } = {}): void {
    const { attempts, receiver } = this.#parts;
    const { options } = this;
    const attempt = attempts.current.peek();
    const option = options.currentOption.peek();
    const isWithReceiver = isLate && attempt !== null && receiver.lastSent === attempt;
    this.#late = isWithReceiver && option ? { attempt, index: options.selectedIndex, option } : null;
    this.#endAttempt();
    forgetResolvedInfoMedia(option);
    this.#timer.restart(noAnswerMs);
    this.show("tryingNextSource", options.selectedIndex + 1);
    void options.advanceOption();
  }

  /** Asks for a new address of the chosen source, or goes on with the next one. */
  resolveAgain(fresh: InfoMedia | null = null): void {
    const { options } = this;
    const option = options.currentOption.peek();
    const key = option?.urlOpt.trim() ?? "";
    const lastTime = this.#resolvedAgainAt.get(key) ?? Number.NEGATIVE_INFINITY;
    const isDue = fresh !== null || Date.now() - lastTime >= resolveAgainMs;
    if (!option || !isDue) {
      this.advance();
      return;
    }
    this.#late = null;
    this.#endAttempt();
    this.#timer.restart(noAnswerMs);
    this.#resolvedAgainAt.set(key, Date.now());
    this.show("checkingSource");
    if (!options.retryCurrentSource(fresh)) this.advance();
  }

  /** The receiver that was late is gone. */
  forgetLate(): void {
    this.#late = null;
  }

  /** The no-answer time begins with each attempt. */
  noteAttempt(): void {
    this.#timer.restart(noAnswerMs);
  }

  noteStart(): void {
    this.#timer.stop();
    this.#late = null;
    this.options.started = true;
    this.options.busy = true;
  }

  /** While the user thinks, nobody is late. */
  async withoutHurry<T>({ signal }: CastAttempt, action: () => Promise<T>): Promise<T> {
    this.#timer.stop();
    try {
      return await action();
    } finally {
      if (!signal.aborted) this.#timer.restart(noAnswerMs);
    }
  }

  /** Whether the state tells that a source plays which had been given up. */
  takeLateStart(state: CastSessionState): boolean {
    const late = this.#late;
    const { attempts, receiver } = this.#parts;
    const isPlaying = state.playback === "playing" || (state.playback === "buffering" && state.position > 0);
    if (!late || receiver.lastSent !== late.attempt || !isPlaying || !isSessionConnected(state)) return false;
    if (attempts.current.peek()?.waiter) return false;
    log(`CAST source answered after its timeout and nothing else was sent; keeping it (option ${late.index + 1}).`);
    this.stop();
    this.options.selectedIndex = late.index;
    this.options.setSelectedOption(late.option);
    this.#parts.keepLateStart();
    return true;
  }

  /** Tells what happens with one of the sources, by default the chosen one. */
  show(phase: CastPreparationPhase, index = this.options.selectedIndex): void {
    const { options, item } = this.options;
    const option = options.peek()[index];
    const count = options.peek().length;
    const counter = option && count > 1 ? `${index + 1}/${count}` : null;
    const title = item?.title || option?.title || "";
    this.#parts.statuses.showCast(phase, title, option ? castOptionDisplayName(option) : "", counter);
  }

  #use({ item, seriesItem, options }: SavedPlayState, index: number): void {
    const own = this.options;
    own.resetPlaybackState();
    own.setNowPlaying(item, {
      onPlayOption: (option) => this.#parts.castOption(option),
      onNoMoreOptions: () => this.#noteExhausted(),
    });
    own.seriesItem = seriesItem;
    this.#isInUse.value = true;
    own.setOptions(options);
    own.selectedIndex = index;
  }

  /** What the receiver plays on has its own sources again. */
  #returnToPlaying(): void {
    const state = this.#parts.receiver.session.peek();
    if (isSessionConnected(state) && hasStarted(state)) this.takeUp(state.media?.metadata.titleSources);
  }

  #endAttempt(): void {
    this.#parts.attempts.end();
    this.#parts.cancelRenewal();
  }

  #noteNoAnswer(): void {
    const attempt = this.#parts.attempts.current.peek();
    if (attempt?.phase.peek() === "playing") return;
    log("Cast source gave no answer in time; trying the next one");
    if (attempt?.waiter) attempt.waiter.failTooLate();
    else if (this.options.selectedIndex >= this.options.options.peek().length) this.#noteExhausted();
    else this.advance({ isLate: true });
  }

  #noteExhausted(): void {
    const { statuses, messages } = this.#parts;
    this.#timer.stop();
    this.#endAttempt();
    this.options.cancelPendingResolution();
    statuses.clearCast();
    this.#returnToPlaying();
    messages.showNoOtherSource();
  }
}
