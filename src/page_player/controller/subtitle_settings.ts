import { saveSubtitleStyle } from "../../player_kit/memory/subtitle_style.ts";
import type { TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { errorText, log } from "../../shared/log.ts";
import type { SyncPoint } from "../../shared/subtitles/subtitle_sync.ts";
import { reopenHere } from "./opening/engine_switch.ts";
import type { ControllerState } from "./state/controller_state.ts";
import { applySubtitleSync } from "./tracks/subtitle_engine.ts";
import { chooseSubtitle } from "./tracks/subtitle_menu.ts";

const saveDelayMs = 300;
const engineDelayMs = 600;
const smallestSize = 10;
const largestSize = 48;
const largestOffsetMs = 60_000;
/** Where the subtitles also run at another speed. */
const largestFittedOffsetMs = 30 * 60_000;

/** `color`: an ARGB number. */
export function setSubtitleFontColor(state: ControllerState, color: number): void {
  state.subtitleFontColor.value = color;
  styleChanged(state);
}

export function setSubtitleFontSize(state: ControllerState, size: number): void {
  state.subtitleFontSize.value = Math.min(largestSize, Math.max(smallestSize, size));
  styleChanged(state);
}

/** Both from two lines that were fitted to the sound. `offset` in milliseconds. */
export function setSubtitleSync(state: ControllerState, offset: number, speedFactor: number): void {
  state.subtitleSpeedFactor.value = speedFactor;
  state.pendingSyncPoint.value = null;
  setSubtitleDelay(state, offset);
}

/** The first of two points, until the second is given or another subtitle shows. */
export function keepSyncPoint(state: ControllerState, point: SyncPoint): void {
  state.pendingSyncPoint.value = point;
}

/** Milliseconds. */
export function setSubtitleDelay(state: ControllerState, delay: number): void {
  const largest = state.subtitleSpeedFactor.peek() === 1 ? largestOffsetMs : largestFittedOffsetMs;
  state.subtitleOffset.value = Math.min(largest, Math.max(-largest, delay));
  state.postControllerEvent("changeSubtitles");
  void applySubtitleSync(state);
}

/** Offers a subtitle in place of an equal one, and shows it. False: there is nothing in it to show. */
export function upsertSubtitleSource(state: ControllerState, source: TarvixSubtitlesSource): Promise<boolean> {
  const others = state.subtitleSources.peek().filter((other) => !isSameSource(other, source));
  const end = others.findIndex(({ type }) => type === "none");
  state.subtitleSources.value = others.toSpliced(end < 0 ? others.length : end, 0, source);
  return chooseSubtitle(state, source);
}

/** For the end of the controller: nothing that the viewer chose is lost. */
export function finishSubtitleStyle(state: ControllerState): void {
  clearTimeout(state.engineStyleTimer);
  if (state.subtitleStyleSaveTimer === undefined) return;
  clearTimeout(state.subtitleStyleSaveTimer);
  saveStyle(state);
}

function styleChanged(state: ControllerState): void {
  clearTimeout(state.subtitleStyleSaveTimer);
  state.subtitleStyleSaveTimer = setTimeout(() => saveStyle(state), saveDelayMs);
  clearTimeout(state.engineStyleTimer);
  state.engineStyleTimer = setTimeout(() => void reopenForStyle(state), engineDelayMs);
  state.postControllerEvent("changeSubtitles");
}

function saveStyle(state: ControllerState): void {
  state.subtitleStyleSaveTimer = undefined;
  saveSubtitleStyle(state.subtitleFontColor.peek(), state.subtitleFontSize.peek()).catch((error) =>
    log(`Unable to store the look of the subtitles: ${errorText(error)}`),
  );
}

/** One engine draws subtitles itself, and takes their look only when it starts. */
async function reopenForStyle(state: ControllerState): Promise<void> {
  const source = state.dataSource.peek();
  const isBusy = state.isSwitchingEngine.peek() || state.isPreparing.peek();
  if (state.isDisposed || state.activeEngine.peek() !== "vlc" || !source || isBusy) return;
  try {
    await reopenHere(state, source, { engine: "vlc", recreateVideoController: true });
  } catch (error) {
    log(`Unable to apply VLC subtitle style: ${errorText(error)}`);
  }
}

function isSameSource(a: TarvixSubtitlesSource, b: TarvixSubtitlesSource): boolean {
  return a.type === b.type && a.name === b.name && String(a.urls) === String(b.urls);
}
