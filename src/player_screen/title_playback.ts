import { type ReadonlySignal, signal } from "@preact/signals";
import { type InfoMedia, isTorrentSource, sourceDisplayLabel } from "../details/index.ts";
import { platform } from "../platform/index.ts";
import { find } from "../services/registry.ts";
import { episodeShortLabel, progressItemId, resumePositionOf } from "../shared/items/index.ts";
import { errorText, log } from "../shared/log.ts";
import type { ItemBox } from "../shared/messages/index.ts";
import { accentGradient, argbOf, pick } from "../ui_kit/index.ts";
import {
  buildLaunchRequest,
  canPlayNatively,
  closeNativePlayer,
  dataSourceForOption,
  expandNativePlayer,
  listenToNativePlayer,
  loadNativePlayer,
  minimizeNativePlayer,
  type NativePlayerEvent,
  type NativePlayerLaunchRequest,
  openNativePlayer,
  renewNativeSource,
  sendNativeStatus,
  translateLanguages,
  writeOptionFile,
} from "./native/index.ts";

const saveEveryMs = 10_000;
const closeLimitMs = 1500;
const sizeKey = "tarvix5.subtitles.font_size";
const colorKey = "tarvix5.subtitles.font_color";

let current: TitlePlayback | null = null;

/** One title in the native player, from its first option until the player is closed; its page may be gone before. */
export class TitlePlayback {
  readonly #options = find("mediaOptionsController");
  readonly #item: ItemBox | null = this.#options.item;
  readonly #isOver = signal(false);
  readonly #hasFailed = signal(false);
  readonly #stops: (() => void)[] = [];
  readonly #closed = Promise.withResolvers<void>();
  #isPlayerOpen = false;
  /** The options may belong to another title by now. */
  #isInMiniWindow = false;
  #mayGoOn = true;
  #attempt = 0;
  #positionMs = 0;
  #durationMs = 0;
  #savedAt = 0;
  #renewal: AbortController | null = null;

  /** The page has nothing more to do. */
  readonly isOver: ReadonlySignal<boolean> = this.#isOver;
  /** No option could be played, and there is no player that says so. */
  readonly hasFailed: ReadonlySignal<boolean> = this.#hasFailed;

  /** Ends what played before. */
  async start(index: number): Promise<void> {
    const before = current;
    current = this;
    await before?.close();
    const progress = this.#item && (await find("persistentBox").readProgress(progressItemId(this.#item)));
    if (this.#isOver.value) return;
    if (find("appStateController").seekOpt.value) this.#positionMs = (resumePositionOf(progress) ?? 0) * 1000;
    this.#stops.push(
      listenToNativePlayer((event) => this.#hear(event)),
      platform().lifecycle.onChange((state) => state !== "resumed" && this.#save()),
    );
    this.tryFrom(index);
  }

  tryFrom(index: number): void {
    this.#hasFailed.value = false;
    this.#options.resetPlaybackState();
    this.#options.onPlayOption = (option, mayGoOn) => void this.#play(option, mayGoOn);
    this.#options.onNoMoreOptions = () => this.#giveUp();
    this.#options.selectedIndex = index;
    void this.#options.playSelectedOption();
  }

  /** Whatever the player does, it ends; its last position is stored. */
  async close(): Promise<void> {
    if (this.#isOver.value && !this.#isInMiniWindow) return;
    if (this.#isPlayerOpen) {
      void closeNativePlayer().catch(() => {});
      await Promise.race([this.#closed.promise, new Promise((resolve) => setTimeout(resolve, closeLimitMs))]);
    }
    this.#end();
  }

  async #play(option: InfoMedia, mayGoOn: boolean): Promise<void> {
    const attempt = ++this.#attempt;
    this.#mayGoOn = mayGoOn;
    try {
      const request = await this.#requestFor(option);
      if (attempt !== this.#attempt || this.#isOver.value) return;
      if (this.#isPlayerOpen) await loadNativePlayer(request).catch(() => openNativePlayer(request));
      else await openNativePlayer(request);
      this.#isPlayerOpen = true;
    } catch (error) {
      log(`The option can't be played: ${errorText(error)}`);
      if (attempt === this.#attempt) this.#fail(pick("No se puede reproducir el video", "Video can't be played"));
    }
  }

  async #requestFor(option: InfoMedia): Promise<NativePlayerLaunchRequest> {
    const state = find("appStateController");
    const { preferences } = platform();
    const source = await dataSourceForOption(option, {
      isTv: state.isTv,
      qualityFirst: state.forcedQuality.value,
      writeTempFile: writeOptionFile,
    });
    if (option.webViewModelArgs || isTorrentSource(option) || !canPlayNatively(source)) {
      throw new Error("it isn't for this player");
    }
    return buildLaunchRequest(source, {
      title: this.#item?.title || option.title,
      subtitle: episodeShortLabel(this.#item),
      accent: accentGradient().map(argbOf),
      background: !state.isTv && state.backgroundAudio.value,
      startPositionMs: this.#positionMs,
      subtitleSize: await preferences.getDouble(sizeKey),
      subtitleColor: await preferences.getInt(colorKey),
      translateLanguages,
      buffer: source.bufferingConfiguration,
      sources: this.#options.options.value.map(sourceDisplayLabel),
      currentSource: this.#options.selectedIndex,
      managed: true,
      artwork: option.image,
      preferredAudioLanguages: [...(option.preferredAudioLanguages ?? [])],
      rememberAudio: option.rememberAudio ?? false,
      embeddedSubtitles: option.embeddedSubtitles ?? true,
    });
  }

  #hear(event: NativePlayerEvent): void {
    if (event.type === "progress" || event.type === "closed") {
      if (event.duration > 0) {
        this.#positionMs = event.position;
        this.#durationMs = event.duration;
        if (event.type === "progress" && Date.now() - this.#savedAt > saveEveryMs) this.#save();
      }
    }
    if (event.type === "initialized") this.#started(event.duration);
    else if (event.type === "error") this.#fail(event.message);
    else if (event.type === "authFailure") void this.#renew();
    else if (event.type === "ended") this.#save();
    else if (event.type === "command") this.#obey(event.name, event.index);
    else if (event.type === "subtitleStyle") {
      void platform().preferences.setDouble(sizeKey, event.size);
      if (event.color !== null) void platform().preferences.setInt(colorKey, event.color);
    } else if (event.type === "closed") this.#end();
  }

  #started(durationMs: number): void {
    this.#durationMs = durationMs;
    this.#options.started = true;
    this.#options.loading.value = false;
    if (!this.#item || !this.#options.recordHistory) return;
    this.#options.recordHistory = false;
    const box = find("persistentBox");
    void box.addHistory({ ...this.#item, id: progressItemId(this.#item) });
    const { seriesItem } = this.#options;
    if (this.#item.type === "episode" && seriesItem) void box.addHistory(seriesItem);
  }

  #fail(reason: string): void {
    this.#renewal?.abort();
    if (this.#mayGoOn && !this.#isInMiniWindow) {
      const text = pick("Probando otra fuente…", "Trying another source…");
      if (this.#isPlayerOpen) sendNativeStatus("switching", text, reason);
      void this.#options.advanceOption();
    } else if (this.#isPlayerOpen) sendNativeStatus("failed", null, reason);
    else this.#hasFailed.value = true;
  }

  #giveUp(): void {
    const text = pick("Ninguna fuente se pudo reproducir", "No source could be played");
    if (this.#isPlayerOpen) sendNativeStatus("failed", text);
    else this.#hasFailed.value = true;
  }

  /** The address has expired; the film goes on with a new one. */
  async #renew(): Promise<void> {
    const option = this.#options.currentOption.value;
    if (this.#renewal || !option || !this.#options.started) return;
    const renewal = new AbortController();
    this.#renewal = renewal;
    const renewed = await this.#options.reresolveOption(option, this.#item, renewal.signal).catch(() => null);
    if (renewed?.url && !renewal.signal.aborted) {
      await renewNativeSource(renewed.url, renewed.headers ?? new Map()).catch(() => "failed");
    }
    this.#renewal = null;
  }

  #obey(command: string, index: number | null): void {
    const { options, selectedIndex } = this.#options;
    if (command === "back") void this.close();
    else if (command === "minimize") void this.#minimize();
    else if (command === "expand") void expandNativePlayer();
    else if (this.#isInMiniWindow) return;
    else if (command === "retry") this.tryFrom(Math.min(selectedIndex, Math.max(0, options.value.length - 1)));
    else if (command === "pickSource") {
      const option = options.value[index ?? -1];
      if (!option) return;
      sendNativeStatus("switching", pick("Cambiando de fuente…", "Changing the source…"), option.label);
      void this.#options.loadPlayOption(option, false);
    }
  }

  async #minimize(): Promise<void> {
    if (!(await minimizeNativePlayer())) return;
    this.#isInMiniWindow = true;
    this.#isOver.value = true;
  }

  #save(): void {
    this.#savedAt = Date.now();
    const duration = Math.floor(this.#durationMs / 1000);
    if (!this.#item || duration < 1) return;
    const seconds = Math.min(duration, Math.floor(this.#positionMs / 1000));
    void find("persistentBox").saveProgress(progressItemId(this.#item), seconds, seconds / duration);
  }

  #end(): void {
    if (current === this) current = null;
    else if (this.#stops.length === 0) return;
    this.#save();
    this.#attempt++;
    this.#renewal?.abort();
    for (const stop of this.#stops.splice(0)) stop();
    if (!this.#isInMiniWindow) this.#options.cancelPlayOptions();
    this.#isPlayerOpen = false;
    this.#isInMiniWindow = false;
    this.#isOver.value = true;
    this.#closed.resolve();
  }
}
