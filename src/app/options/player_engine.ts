import { type ReadonlySignal, signal } from "@preact/signals";
import {
  loadEnginePreference,
  saveEnginePreference,
  type TarvixEngine,
} from "../../player_kit/settings/engine_preference.ts";
import { pick } from "../../ui_kit/index.ts";

export const playerEngineTitle = () => pick("Reproductor", "Player");
export const playerEngineAdvice = () =>
  pick(
    "Cámbialo solo si un video no se ve bien. Se aplica en la próxima reproducción.",
    "Change it only if a video does not play well. Applies to the next playback.",
  );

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
