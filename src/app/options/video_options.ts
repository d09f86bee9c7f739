import type { Signal } from "@preact/signals";
import type { AppStateController } from "../../app_state/app_state_controller.ts";
import type { BoxValue } from "../../core_bridge/index.ts";
import { platform } from "../../platform/index.ts";
import { forcedQualities } from "../../player_kit/sources/data_source.ts";
import { find } from "../../services/registry.ts";
import { log } from "../../shared/log.ts";
import { videoScales } from "../../shared/video_scale.ts";
import { pick } from "../../ui_kit/index.ts";
import { selectPlayerEngine } from "./player_engine.ts";

export const volumeBoosts = [1, 1.5, 2, 3, 4] as const;

/** One saved option: its key, where the application holds it, and how a stored value is read. */
interface SavedOption<T extends BoxValue> {
  readonly key: string;
  readonly standard: T;
  /** Written at the first start, so that later versions know that it was never chosen. */
  readonly writtenWhenAbsent?: boolean;
  /** Null for what doesn't belong there. */
  read(stored: BoxValue): T | null;
  signal(state: AppStateController): Signal<T>;
}

const readFlag = (stored: BoxValue) => (typeof stored === "boolean" ? stored : null);

function option<T extends BoxValue>(saved: SavedOption<T>): SavedOption<T> {
  return saved;
}

export const videoOptions = {
  seekOpt: option({
    key: "seekOpt",
    standard: true,
    writtenWhenAbsent: true,
    read: readFlag,
    signal: (state) => state.seekOpt,
  }),
  choiceOpt: option({
    key: "choiceOpt",
    standard: false,
    writtenWhenAbsent: true,
    read: readFlag,
    signal: (state) => state.choiceOpt,
  }),
  fullscreenOnPlay: option({
    key: "fullscreenOnPlay",
    standard: true,
    read: readFlag,
    signal: (state) => state.fullscreenOnPlay,
  }),
  defaultVideoScale: option({
    key: "defaultVideoScale",
    standard: "fit",
    read: (stored) => videoScales.find((scale) => scale === stored) ?? null,
    signal: (state) => state.defaultVideoScale,
  }),
  defaultVolumeBoost: option({
    key: "defaultVolumeBoost",
    standard: 1,
    read: (stored) =>
      (typeof stored === "number" && volumeBoosts.find((boost) => Math.abs(boost - stored) < 0.01)) || null,
    signal: (state) => state.defaultVolumeBoost,
  }),
  backgroundAudio: option({
    key: "backgroundAudio",
    standard: false,
    read: readFlag,
    signal: (state) => state.backgroundAudio,
  }),
  mediaDownloadsEnabled: option({
    key: "mediaDownloadsEnabled",
    standard: false,
    writtenWhenAbsent: true,
    read: readFlag,
    signal: (state) => state.mediaDownloadsEnabled,
  }),
  castTrackSelectionOpt: option({
    key: "castTrackSelectionOpt",
    standard: true,
    writtenWhenAbsent: true,
    read: readFlag,
    signal: (state) => state.castTrackSelectionOpt,
  }),
  qualityFirst2: option({
    key: "qualityFirst2",
    standard: "auto",
    writtenWhenAbsent: true,
    read: (stored) => forcedQualities.find((quality) => quality === stored) ?? null,
    signal: (state) => state.forcedQuality,
  }),
};

/** What the settings call them, on every kind of device. */
export const videoOptionTitles = {
  seekOpt: () => pick("Continuar desde la última posición", "Continue from the last position"),
  choiceOpt: () => pick("Mostrar opciones de video", "Show video options"),
  defaultVolumeBoost: () => pick("Volumen extra por defecto", "Default volume boost"),
};

type AnyOption = SavedOption<BoxValue>;
const allOptions = Object.values(videoOptions) as unknown as readonly AnyOption[];

/** Changes an option everywhere at once; nobody waits for the store. */
export function setOption<T extends BoxValue>(saved: SavedOption<T>, value: T): void {
  const state = find("appStateController");
  saved.signal(state).value = value;
  void state.box.set(saved.key, value);
}

/** A stored value of another kind or an unknown name counts as absent. */
export async function loadVideoOptions(state: AppStateController): Promise<void> {
  const all = await Promise.all(allOptions.map((saved) => state.box.get(saved.key)));
  for (const [index, saved] of allOptions.entries()) {
    const stored = all[index]!;
    saved.signal(state).value = saved.read(stored) ?? saved.standard;
    if (stored === null && saved.writtenWhenAbsent) void state.box.set(saved.key, saved.standard);
  }
}

export async function loadBrightness(state: AppStateController): Promise<void> {
  const stored = await state.box.get("brightness");
  log(`brightnessBox: ${stored}`);
  state.setBrightness(typeof stored === "number" && stored >= 0 && stored <= 1 ? stored : 0.7);
}

/** Every later change of the order is written down. */
export async function loadEpisodeOrder(state: AppStateController): Promise<void> {
  const stored = await state.box.get("orderAscSesEpi");
  state.episodeOrderAscending.value = typeof stored === "boolean" ? stored : true;
  let written = state.episodeOrderAscending.value;
  state.episodeOrderAscending.subscribe((ascending) => {
    if (ascending !== written) void state.box.set("orderAscSesEpi", ascending);
    written = ascending;
  });
}

/** The option stays on whatever the user answers to the question for the notification permission. */
export async function setBackgroundAudio(on: boolean): Promise<void> {
  setOption(videoOptions.backgroundAudio, on);
  if (on)
    await platform()
      .permissions.request("notifications")
      .catch(() => null);
}

/** Everything but brightness, theme, language, favourites, history and progress. Ends when it is on the disk. */
export async function restoreVideoOptions(): Promise<void> {
  for (const saved of allOptions) setOption(saved, saved.standard);
  await selectPlayerEngine("auto");
  await find("persistentBox").flush();
}

/** "Normal", "150%" and so on. */
export function volumeBoostLabel(boost: number): string {
  return boost === 1 ? "Normal" : `${Math.round(boost * 100)}%`;
}
