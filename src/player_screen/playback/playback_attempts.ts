import { type ReadonlySignal, signal } from "@preact/signals";
import type { InfoMedia } from "../../content_engine/options/info_media.ts";
import type { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { isTorrentSource, sourceDisplayLabel } from "../../content_engine/options/option_facts.ts";
import { type ProbedManifest, UnusableSource } from "../../content_engine/sources/media_probe.ts";
import type { DefaultMediaSourceGate } from "../../content_engine/sources/media_source_gate.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import type { TitlePlayer } from "../players/title_player.ts";
import type { WatchedMedium } from "../title/watched_medium.ts";
import { Attempt } from "./attempt.ts";
import { playbackTexts } from "./failure_texts.ts";
import type { PlaybackRenewal } from "./playback_renewal.ts";
import type { PlaybackStatus } from "./playback_status.ts";
import { StartDeadline, startTimeoutFor } from "./start_deadline.ts";

export interface AttemptParts {
  readonly options: MediaOptionsController;
  readonly gate: DefaultMediaSourceGate;
  readonly status: PlaybackStatus;
  readonly players: {
    readonly current: TitlePlayer | null;
    playerFor(option: InfoMedia, signal: AbortSignal): Promise<TitlePlayer>;
  };
  readonly renewal: PlaybackRenewal;
  /** For an option that is to play from there. */
  watch(option: InfoMedia, startMs: number): WatchedMedium;
  /** Decides what comes next. */
  onFailed(attempt: Attempt): void;
}

/** Tries the title's options, one at a time: a newer try ends the one before. */
export class PlaybackAttempts {
  readonly #parts: AttemptParts;
  readonly #current = signal<Attempt | null>(null);
  #watchedMs = 0;
  /** Where the title begins when nothing of it has played yet. */
  #start: { readonly item: ItemBox | null; readonly positionMs: number } = { item: null, positionMs: 0 };
  /** The player has this medium already. */
  #isAdopted = false;
  #isSetAside = false;

  /** Also one that has failed, until the next one begins. */
  readonly current: ReadonlySignal<Attempt | null> = this.#current;

  constructor(parts: AttemptParts) {
    this.#parts = parts;
  }

  /** How long something really played, all in all. */
  get watchedMs(): number {
    return this.#watchedMs + (this.#current.peek()?.medium.playedMs ?? 0);
  }

  startAt(item: ItemBox | null, positionMs: number): void {
    this.#start = { item, positionMs };
  }

  /** The player has something that isn't the title's. */
  get isSetAside(): boolean {
    return this.#isSetAside;
  }

  /** Nothing of the title plays until one of its options is chosen again, which goes on where the title is now. */
  setAside(): void {
    const { item } = this.#parts.options;
    this.startAt(item, this.#positionOf(item));
    this.drop();
    this.#isSetAside = true;
  }

  /** The next option plays already, and was watched for a while. */
  adoptNext(watchedMs: number): void {
    this.#isAdopted = true;
    this.#watchedMs = watchedMs;
  }

  /** Begins where the title is, unless `startMs` says something else. */
  async startPlaybackAttempt(option: InfoMedia, autoAdvance: boolean, startMs?: number): Promise<void> {
    const { options, status, players } = this.#parts;
    const positionMs = startMs ?? this.#positionOf(options.item);
    this.drop();
    const attempt = new Attempt({
      option,
      index: options.selectedIndex,
      isAutomatic: autoAdvance,
      medium: this.#parts.watch(option, positionMs),
    });
    this.#current.value = attempt;
    status.explain(null);
    if (status.phase.peek() !== "switching") status.enter("loading");
    this.#limit(attempt);
    const name = sourceDisplayLabel(option, attempt.index);
    log(`attempt ${attempt.index + 1}/${options.options.peek().length}: ${name}`, { name: "PlaybackFailover" });
    try {
      status.tell(playbackTexts.checking(name));
      const manifest = await this.#check(attempt);
      if (attempt.signal.aborted) return;
      status.tell(playbackTexts.opening(name));
      const player = await players.playerFor(option, attempt.signal);
      await player.play({ option, medium: attempt.medium, manifest, signal: attempt.signal });
    } catch (error) {
      if (attempt.signal.aborted) return;
      log(`The option can't be played: ${errorText(error)}`);
      this.fail(error instanceof UnusableSource ? error.message : playbackTexts.notOpened());
    }
  }

  /** The player has something to show. Answers the attempt that has started with it; null when none has. */
  noteStart(): Attempt | null {
    const attempt = this.#heard;
    if (attempt?.state === "late") this.#keepLateStart(attempt);
    if (attempt?.state !== "starting") return null;
    attempt.deadline?.stop();
    attempt.state = "playing";
    return attempt;
  }

  /** Whether what the player tells is about the present attempt; else it still has the medium before. */
  get isHeard(): boolean {
    return this.#heard !== null;
  }

  /** Once for each attempt. */
  fail(reason: string, state: "failed" | "late" = "failed"): void {
    const attempt = this.#current.peek();
    if (!attempt || attempt.hasFailed) return;
    attempt.state = state;
    attempt.stopWaiting();
    this.#parts.renewal.cancel();
    this.#parts.status.explain(reason);
    this.#parts.onFailed(attempt);
  }

  /** Nothing of the present attempt is wanted any more. */
  drop(): void {
    this.#watchedMs = this.watchedMs;
    this.#current.peek()?.stopWaiting();
    this.#current.value = null;
    this.#isSetAside = false;
    this.#parts.renewal.cancel();
  }

  get #heard(): Attempt | null {
    const attempt = this.#current.peek();
    return attempt && this.#parts.players.current?.medium === attempt.medium ? attempt : null;
  }

  /** Another source of the same title goes on where the one before was, or begins anew after its end. */
  #positionOf(item: ItemBox | null): number {
    const before = this.#parts.players.current?.medium;
    if (before && before.item === item) return before.hasEnded ? 0 : before.positionMs;
    return this.#start.item === item ? this.#start.positionMs : 0;
  }

  /** Peers may take any time to come. */
  #limit(attempt: Attempt): void {
    if (isTorrentSource(attempt.option)) return;
    const { players } = this.#parts;
    const limitMs = startTimeoutFor(
      players.current?.engine ?? null,
      this.#hasFallback(attempt),
      attempt.medium.positionMs > 0,
    );
    attempt.deadline = new StartDeadline(limitMs, () => {
      log(`No start within ${limitMs / 1000} s`, { name: "PlaybackFailover" });
      this.fail(playbackTexts.tooSlow(), "late");
    });
  }

  #hasFallback({ autoAdvance, index }: Attempt): boolean {
    return autoAdvance && index + 1 < this.#parts.options.options.peek().length;
  }

  /** Answers the source's manifest. Without another option, a source is played whatever the probe says. */
  async #check(attempt: Attempt): Promise<ProbedManifest | null> {
    const { options, gate } = this.#parts;
    const { rejected } = options;
    const { option, index, signal } = attempt;
    const isAdopted = this.#isAdopted;
    this.#isAdopted = false;
    if (isTorrentSource(option) || rejected.isDraining || isAdopted) return null;
    const hasFallback = this.#hasFallback(attempt);
    const { headers, videoFormat, videoExtension, sourceType, skipSsl } = option;
    const { state, reason, manifest } = await gate.runPreflight({
      url: option.url ?? "",
      mediaMode: hasFallback,
      ...{ headers, videoFormat, videoExtension, sourceType, skipSsl, signal },
    });
    log(`preflight: ${state}`, { name: "PlaybackFailover" });
    if (state === "failed" && hasFallback) {
      rejected.markRejected(index);
      this.fail(reason ?? playbackTexts.rejected());
    }
    return manifest;
  }

  /** The next option isn't there yet, and needn't come. */
  #keepLateStart(attempt: Attempt): void {
    const { options, status } = this.#parts;
    log(`The source started after its timeout; keeping it (option ${attempt.index + 1}).`);
    options.cancelPendingResolution();
    options.selectedIndex = attempt.index;
    options.setSelectedOption(attempt.option);
    attempt.state = "starting";
    status.explain(null);
    status.enter("loading");
  }
}
