import { type ReadonlySignal, signal } from "@preact/signals";
import {
  loadEnginePreference,
  saveEnginePreference,
  type TarvixEngine,
} from "../../player_kit/settings/engine_preference.ts";

/** What the settings offer; the other engines are only reached by the player itself. */
export const offeredPlayerEngines: readonly TarvixEngine[] = ["auto", "media3"];

const chosen = signal<TarvixEngine>("auto");

/** The player keeps it; "auto" until it has been loaded. */
export const playerEngine: ReadonlySignal<TarvixEngine> = chosen;

export async function loadPlayerEngine(): Promise<void> {
  chosen.value = (await loadEnginePreference()) ?? "auto";
}

/** Applies to the next playback. */
export async function selectPlayerEngine(engine: TarvixEngine): Promise<void> {
  chosen.value = engine;
  await saveEnginePreference(engine);
}
