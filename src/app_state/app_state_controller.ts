import { type ReadonlySignal, signal } from "@preact/signals";
import type { TarvixQualityFirst } from "../player_kit/sources/data_source.ts";
import { find } from "../services/registry.ts";
import type { CatalogueSite } from "../shared/items/index.ts";
import type { Item, ItemBox } from "../shared/messages/index.ts";
import type { SeasonRanges } from "../shared/seasons/season_ranges.ts";
import type { VideoScale } from "../shared/video_scale.ts";

declare module "../services/registry.ts" {
  interface Services {
    appStateController: AppStateController;
  }
}

/** A catalogue entry with the labels of its season pages, as the engine's details give them. */
export interface ItemBoxPage {
  readonly itemBox: ItemBox | null;
  readonly pages: readonly unknown[] | null;
}

/** Of the shell: moves its pages to a tab. */
export interface ShellTabController {
  animateTo(index: number, durationMs: number): void;
}

/** What many screens share. */
export class AppStateController {
  readonly box = find("persistentBox");

  /** Written once, before any screen exists. */
  isTv = false;
  documentsDirectory: string | null = null;
  supportDirectory: string | null = null;

  /** The enabled catalogue sites by id, in the engine's order. */
  readonly sites = new Map<string, CatalogueSite>();
  readonly #currentSite = signal<CatalogueSite | null>(null);
  readonly currentSite: ReadonlySignal<CatalogueSite | null> = this.#currentSite;
  /** Set after an engine reload; the home catalogues reload and reset it. */
  readonly homeReloadRequested = signal(false);

  // The saved video options. `video_options.ts` loads, changes and restores them.
  readonly seekOpt = signal(true);
  readonly choiceOpt = signal(false);
  readonly fullscreenOnPlay = signal(true);
  readonly defaultVideoScale = signal<VideoScale>("fit");
  readonly defaultVolumeBoost = signal(1);
  readonly backgroundAudio = signal(false);
  readonly mediaDownloadsEnabled = signal(false);
  readonly castTrackSelectionOpt = signal(true);
  readonly forcedQuality = signal<TarvixQualityFirst>("auto");
  readonly episodeOrderAscending = signal(true);
  /** 0 to 1, of the player's screen; null leaves it to the system. */
  brightness: number | null = null;

  // The pointer that a remote control moves over web pages.
  readonly webFullscreen = signal(false);
  readonly pointerVisible = signal(true);
  readonly pointerPosition = signal({ x: 0, y: 0 });
  /** Pixels for each 16 ms. */
  readonly pointerSpeed = signal(4);

  /** The title whose page is in front. */
  currentTitle: ItemBoxPage | null = null;
  /** Its seasons at each of its sites, when it is a series; they belong to its page. */
  titleServers: readonly SeasonRanges[] = [];
  /** The place in `titleServers` of the site whose seasons show. */
  selectedServer = 0;
  readonly titleItemCache = new Map<number, Item | null>();
  /** Kept from one player page to the next. */
  readonly subtitleSettingsMemory = new Map<string, unknown>();

  /** The settings open at this one the next time. */
  settingToShow: "mediaDownloads" | null = null;

  shellTabController: ShellTabController | null = null;
  readonly #shellTabIndex = signal(0);
  readonly shellTabIndex: ReadonlySignal<number> = this.#shellTabIndex;

  changeTab(index: number): void {
    if (!this.shellTabController) throw new Error("The main layout is not there yet");
    this.#shellTabIndex.value = index;
    this.shellTabController.animateTo(index, 300);
  }

  setCurrentSite(site: CatalogueSite): void {
    void this.box.set("currenSiteId", site.id);
    this.#currentSite.value = site;
  }

  /** Without storing it: the engine stopped offering the site, or it was read from the store. */
  publishCurrentSite(site: CatalogueSite | null): void {
    this.#currentSite.value = site;
  }

  setForcedQuality(quality: TarvixQualityFirst): void {
    void this.box.set("qualityFirst2", quality);
    this.forcedQuality.value = quality;
  }

  setBrightness(brightness: number | null): void {
    this.brightness = brightness;
    void this.box.set("brightness", brightness);
  }
}
