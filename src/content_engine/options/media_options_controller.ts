import { effect, type ReadonlySignal, signal } from "@preact/signals";
import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { sameTitle } from "../../shared/items/index.ts";
import { errorText, log } from "../../shared/log.ts";
import type { ItemBox } from "../../shared/messages/index.ts";
import { pick, showToast } from "../../ui_kit/index.ts";
import { nextRequestNumber } from "../requests/request_number.ts";
import { GeneratorChannel } from "./generator_channel.ts";
import type { InfoMedia } from "./info_media.ts";
import { LateSourceRetryQueue } from "./late_source_retry_queue.ts";
import { sourceDisplayLabel } from "./option_facts.ts";
import { resolveOption } from "./option_resolver.ts";
import { OptionsRequest } from "./options_request.ts";
import { resolutionCache } from "./resolution_cache.ts";
import { sourceCacheExpiry } from "./source_cache_policy.ts";

declare module "../../services/registry.ts" {
  interface Services {
    mediaOptionsController: MediaOptionsController;
  }
}

const resolveLimitMs = 30_000;
/** For the option that played before, as soon as another one could play. */
const patienceMs = 3000;

interface PlayCallbacks {
  readonly onPlayOption?: (option: InfoMedia, autoAdvance: boolean) => void;
  readonly onNoMoreOptions?: () => void;
}

/** By what an option is known again when its site is asked anew. */
export type OptionOrigin = Pick<InfoMedia, "provId" | "urlOpt" | "label">;

export interface SavedPlayState {
  readonly item: ItemBox | null;
  readonly options: readonly InfoMedia[];
  readonly seriesItem: ItemBox | null;
}

/** The ways to play one title, which of them is chosen, and its resolution. */
export class MediaOptionsController {
  readonly #tag: string;
  readonly #isCast: boolean;
  readonly #channel = new GeneratorChannel();
  readonly #options = signal<readonly InfoMedia[]>([]);
  readonly #currentOption = signal<InfoMedia | null>(null);
  readonly #resolving = signal(false);
  readonly #request = signal<OptionsRequest | null>(null);
  #resolution: AbortController | null = null;
  /** Ends every extraction that runs. */
  #extractions = new AbortController();
  #isWaitingForOption = false;

  /** Takes each option that can be played; `autoAdvance` when the next one may follow by itself. */
  onPlayOption: PlayCallbacks["onPlayOption"] | null = null;
  onNoMoreOptions: PlayCallbacks["onNoMoreOptions"] | null = null;

  item: ItemBox | null = null;
  seriesItem: ItemBox | null = null;
  selectedIndex = 0;
  readonly rejected = new LateSourceRetryQueue();
  /** An option is being tried; further tries wait. */
  busy = false;
  /** The chosen option plays. */
  started = false;
  /** Nothing plays yet. */
  readonly loading = signal(true);
  recordHistory = true;
  /** No messages of its own. */
  silent = false;

  readonly options: ReadonlySignal<readonly InfoMedia[]> = this.#options;
  /** As it was resolved; the list keeps it as it was offered. */
  readonly currentOption: ReadonlySignal<InfoMedia | null> = this.#currentOption;
  readonly resolving: ReadonlySignal<boolean> = this.#resolving;

  constructor({ tag = "mediaOptions", isCast = false } = {}) {
    this.#tag = tag;
    this.#isCast = isCast;
  }

  /** More options may come. */
  get isRequestRunning(): boolean {
    return this.#request.value?.isRunning.value ?? false;
  }

  setNowPlaying(item: ItemBox | null, { onPlayOption, onNoMoreOptions }: PlayCallbacks = {}): void {
    const before = this.item;
    const known = [this.seriesItem, before].some((other) => other && item && sameTitle(other, item));
    if (item?.type === "tv") this.seriesItem = item;
    else if (item?.type !== "episode" || !known) this.seriesItem = null;
    this.item = item;
    this.onPlayOption = onPlayOption ?? null;
    this.onNoMoreOptions = onNoMoreOptions ?? null;
    this.busy = false;
    this.#options.value = [];
    this.#dropRequest();
    this.#dropResolution();
  }

  resetPlaybackState(): void {
    this.busy = false;
    this.started = false;
    this.loading.value = true;
    this.#currentOption.value = null;
    this.selectedIndex = 0;
    this.rejected.resetQueue();
  }

  setOptions(options: readonly InfoMedia[]): void {
    this.#options.value = options;
  }

  saveState(): SavedPlayState {
    const options = this.loading.value ? [] : this.#options.value;
    return { item: this.item, options, seriesItem: this.seriesItem };
  }

  restoreState({ item, options, seriesItem }: SavedPlayState): void {
    this.item = item;
    this.#options.value = options;
    this.seriesItem = seriesItem;
  }

  /** Asks for the options of the title. They arrive later, the first ones as soon as a site has answered. */
  requestPlayOptions(): void {
    if (!this.item) return;
    this.#dropRequest();
    this.#request.value = new OptionsRequest(
      {
        item: this.item,
        currentRoute: find("navigator").currentRoute.value,
        isCast: this.#isCast,
        currProvId: find("appStateController").currentSite.value?.id ?? null,
        requestId: `${this.#tag}-${nextRequestNumber()}`,
        onOptions: (added) => {
          this.#options.value = [...this.#options.value, ...added];
        },
        onEnd: () => {
          // Who waits for an option reports it himself.
          const isNews = this.onNoMoreOptions !== null && !this.#isWaitingForOption;
          if (this.#options.value.length === 0 && isNews) this.reportNoMoreOptions();
        },
      },
      this.#channel,
    );
  }

  cancelPlayOptions(): void {
    this.#dropRequest();
    this.#dropResolution();
    this.busy = false;
  }

  /** Also those that others asked for. */
  cancelAllExtractors(): void {
    this.#extractions.abort();
    this.#extractions = new AbortController();
  }

  /** The first that came; empty when there are none, null when they were given up or another title took their place. */
  async firstOptions(): Promise<readonly InfoMedia[] | null> {
    return (await this.#moreOptionsThan(0)) ? this.#options.value : null;
  }

  async playSelectedOption(): Promise<void> {
    if (this.busy) return;
    const index = this.selectedIndex;
    const isLate = index >= this.#options.value.length && this.isRequestRunning;
    if (isLate && !(await this.#isWantedAfter(this.#moreOptionsThan(index)))) return;
    const option = this.#options.value[index] ?? this.#takeRejected();
    if (!option) {
      this.reportNoMoreOptions();
      return;
    }
    this.busy = true;
    await this.loadPlayOption(option, true);
  }

  /**
   * Selects the option that played before the options were asked for anew: they may come in another order. False when
   * nothing is to be played any more.
   */
  async selectAgain({ provId, urlOpt, label }: OptionOrigin): Promise<boolean> {
    const isSame = (option: InfoMedia) => option.provId === provId && option.urlOpt === urlOpt;
    const arrival = async () => {
      if (!(await this.#moreOptionsThan(0))) return false;
      const late = new Promise<true>((resolve) => setTimeout(() => resolve(true), patienceMs));
      return Promise.race([this.#optionsUntil((options) => options.some(isSame)), late]);
    };
    if (!(await this.#isWantedAfter(arrival()))) return false;
    const options = this.#options.value;
    const same = options.filter(isSame);
    const again = same.find((option) => option.label === label) ?? same[0];
    if (again) this.selectedIndex = options.indexOf(again);
    else if (!options[this.selectedIndex]) this.selectedIndex = 0;
    return true;
  }

  /** Also every choice by hand, which doesn't go on to the next option by itself. */
  async loadPlayOption(option: InfoMedia, autoAdvance: boolean): Promise<void> {
    this.#dropResolution();
    this.recordHistory = true;
    const index = this.#options.value.indexOf(option);
    if (index >= 0) this.selectedIndex = index;
    this.#resolving.value = true;
    this.#currentOption.value = option;
    log(`Loading media: ${sourceDisplayLabel(option, this.selectedIndex)}`);

    const resolution = new AbortController();
    this.#resolution = resolution;
    let resolved = await this.#resolve(option, resolution.signal);
    const { line } = platform();
    while (!resolved && !resolution.signal.aborted && (await line.isGone())) {
      await line.back(resolution.signal).catch(() => {});
      resolved = await this.#resolve(option, resolution.signal);
    }
    if (this.#resolution !== resolution) return;
    this.#resolution = null;
    this.#resolving.value = false;
    if (resolved) {
      this.#currentOption.value = resolved;
      if (!this.#isCast) this.busy = false;
      this.onPlayOption?.(resolved, autoAdvance);
    } else if (autoAdvance) {
      await this.advanceOption();
    } else {
      this.busy = false;
      const text = pick(
        "No fue posible cargar el video. Intenta con otra opción.",
        "The video could not be loaded. Try another option.",
      );
      showToast(`😞 ${text}`);
    }
  }

  async advanceOption(): Promise<void> {
    this.started = false;
    this.busy = false;
    // All others were tried before those that the probe rejected
    this.selectedIndex = this.rejected.isDraining ? this.#options.value.length : this.selectedIndex + 1;
    await this.playSelectedOption();
  }

  reportNoMoreOptions(): void {
    if (this.started) return;
    this.loading.value = true;
    if (!this.silent && !this.#isCast) {
      showToast(`😞 ${pick("No se encontro ningun medio!!", "No media was found!!")}`);
    }
    this.onNoMoreOptions?.();
  }

  /** Resolves the playing option anew. False when its link wasn't the result of a resolution. */
  retryCurrentSource(renewed: InfoMedia | null = null): boolean {
    const current = this.#currentOption.value;
    if (!current?.urlOpt.trim() || current.urlOpt === current.url) return false;
    if (renewed?.url !== current.url) resolutionCache.forget(current);
    this.started = false;
    void this.loadPlayOption(renewed?.url ? renewed : { ...current, url: null }, true);
    return true;
  }

  /** Asks the engine for the option's address, whatever is remembered; null when there is none within 30 s. */
  async reresolveOption(option: InfoMedia, item = this.item, signal?: AbortSignal): Promise<InfoMedia | null> {
    const stops = [this.#extractions.signal, AbortSignal.timeout(resolveLimitMs)];
    if (signal) stops.push(signal);
    return resolveOption({ option, item, isCast: this.#isCast, signal: AbortSignal.any(stops) });
  }

  cancelPendingResolution(): void {
    this.#dropResolution();
    this.busy = false;
    if (this.#isCast) this.#dropRequest();
  }

  /** The selected option has this address now. The list keeps it as it was offered, to be resolved again. */
  setSelectedOption(option: InfoMedia): void {
    const offered = this.#options.value[this.selectedIndex]?.url;
    if (offered && offered !== option.url) resolutionCache.noteOutdated(offered);
    this.#currentOption.value = option;
  }

  dispose(): void {
    this.cancelPlayOptions();
    this.cancelAllExtractors();
    this.#channel.close();
  }

  async #resolve(option: InfoMedia, signal: AbortSignal): Promise<InfoMedia | null> {
    const offered = option.webViewModelArgs || (option.url?.trim() && !isExpired(option)) ? option : null;
    if (offered && !resolutionCache.isOutdated(offered)) return offered;
    const known = resolutionCache.find(option, this.#isCast);
    if (known && !isExpired(known)) return known;
    try {
      const asked = offered ? { ...option, url: null } : option;
      return (await this.reresolveOption(asked, this.item, signal)) ?? offered;
    } catch (error) {
      log(`Resolving failed: ${errorText(error)}`);
      return offered;
    }
  }

  /** False when another option was chosen by hand meanwhile, or the one before has started after all. */
  async #isWantedAfter(wait: Promise<boolean>): Promise<boolean> {
    const current = this.#currentOption.value;
    this.#isWaitingForOption = true;
    const isStillWanted = await wait.finally(() => {
      this.#isWaitingForOption = false;
    });
    return isStillWanted && this.#currentOption.value === current && !this.busy && !this.started;
  }

  #moreOptionsThan(count: number): Promise<boolean> {
    return this.#optionsUntil(({ length }) => length > count);
  }

  /** Ends when they are enough, or no more can come; false when the request was given up. */
  #optionsUntil(areEnough: (options: readonly InfoMedia[]) => boolean): Promise<boolean> {
    const request = this.#request.value;
    return new Promise((resolve) => {
      const stop = effect(() => {
        const isCurrent = this.#request.value === request;
        if (isCurrent && !areEnough(this.#options.value) && request?.isRunning.value) return;
        resolve(isCurrent);
        queueMicrotask(() => stop());
      });
    });
  }

  #takeRejected(): InfoMedia | null {
    const index = this.rejected.nextLateOption();
    if (index === null) return null;
    log(`Every other source failed; playing option ${index + 1}, which only the probe had rejected.`);
    this.selectedIndex = index;
    return this.#options.value[index] ?? null;
  }

  #dropRequest(): void {
    const request = this.#request.value;
    this.#request.value = null;
    request?.cancel();
  }

  #dropResolution(): void {
    this.#resolution?.abort();
    this.#resolution = null;
    this.#resolving.value = false;
  }
}

function isExpired({ renewal }: InfoMedia): boolean {
  return renewal !== null && sourceCacheExpiry(renewal) <= Date.now();
}
