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
  showNativeMessage,
  translateLanguages,
  writeOptionFile,
} from "./native/index.ts";

const saveEveryMs = 10_000;
const closeLimitMs = 1500;
const sizeKey = "tarvix5.subtitles.font_size";
const colorKey = "tarvix5.subtitles.font_color";

const unplayable = () =>
  pick(
    "No fue posible cargar el video. Intenta con otra opción.",
    "The video could not be loaded. Try another option.",
  );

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
  #hasEnded = false;
  #mayGoOn = true;
  #attempt = 0;
  #positionMs = 0;
  #durationMs = 0;
  #savedAt = 0;
  #renewal: AbortController | null = null;
  readonly #onPlayOption = (option: InfoMedia, mayGoOn: boolean) => void this.#play(option, mayGoOn);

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
    if (this.#hasEnded) return;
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
    this.#options.onPlayOption = this.#onPlayOption;
    this.#options.onNoMoreOptions = () => this.#giveUp();
    this.#options.selectedIndex = index;
    void this.#options.playSelectedOption();
  }

  /** Whatever the player does, it ends; its last position is stored. */
  async close(): Promise<void> {
    if (this.#hasEnded) return;
    if (this.#isPlayerOpen) {
      void closeNativePlayer().catch(() => {});
      await Promise.race([this.#closed.promise, new Promise((resolve) => setTimeout(resolve, closeLimitMs))]);
    }
    this.#end();
  }

  /** In the mini window the player outlives its page, and the viewer may have gone on to another title's options. */
  get #hasOptions(): boolean {
    return this.#options.onPlayOption === this.#onPlayOption;
  }

  async #play(option: InfoMedia, mayGoOn: boolean): Promise<void> {
    const attempt = ++this.#attempt;
    this.#mayGoOn = mayGoOn;
    try {
      const request = await this.#requestFor(option);
      if (attempt !== this.#attempt || this.#hasEnded) return;
      if (this.#isPlayerOpen) await loadNativePlayer(request).catch(() => openNativePlayer(request));
      else await openNativePlayer(request);
      this.#isPlayerOpen = true;
    } catch (error) {
      log(`The option can't be played: ${errorText(error)}`);
      if (attempt !== this.#attempt) return;
      if (mayGoOn || !this.#options.started) this.#fail(unplayable());
      else this.#stay();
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
    if (this.#mayGoOn && this.#hasOptions) {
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
    if (this.#renewal || !option || !this.#options.started || !this.#hasOptions) return;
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
    else if (!this.#hasOptions) {
      void showNativeMessage(pick("Abre el título de nuevo para elegir", "Open the title again to choose"));
    } else if (command === "retry") this.tryFrom(Math.min(selectedIndex, Math.max(0, options.value.length - 1)));
    else if (command === "pickSource") {
      const option = options.value[index ?? -1];
      if (option) void this.#choose(option);
    }
  }

  async #choose(option: InfoMedia): Promise<void> {
    const attempt = this.#attempt;
    sendNativeStatus("switching", pick("Cambiando de fuente…", "Changing the source…"), option.label);
    await this.#options.loadPlayOption(option, false);
    const ledNowhere = attempt === this.#attempt && !this.#options.resolving.value;
    if (ledNowhere && this.#isPlayerOpen && this.#hasOptions) this.#stay();
  }

  /** What was chosen can't be played; what plays goes on. */
  #stay(): void {
    sendNativeStatus("none");
    void showNativeMessage(unplayable()).catch(() => {});
  }

  async #minimize(): Promise<void> {
    if (!(await minimizeNativePlayer())) return;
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
    if (this.#hasEnded) return;
    this.#hasEnded = true;
    if (current === this) current = null;
    this.#save();
    this.#attempt++;
    this.#renewal?.abort();
    for (const stop of this.#stops.splice(0)) stop();
    if (this.#hasOptions) this.#options.cancelPlayOptions();
    this.#isPlayerOpen = false;
    this.#isOver.value = true;
    this.#closed.resolve();
  }
}
