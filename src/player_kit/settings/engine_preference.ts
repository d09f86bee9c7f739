/*
 * Keeps the chosen playback engine under one preference key, reads it back, and names the engines
 * in the viewer's language.
 */
import { platform } from "../../platform/index.ts";
import { pick } from "../../ui_kit/index.ts";

const playbackEngines = ["auto", "media3", "vlc", "mediaKit"] as const;
export type TarvixEngine = (typeof playbackEngines)[number];

const engineKey = "tarvix5.playback.engine";

export function saveEnginePreference(engine: TarvixEngine): Promise<void> {
  return platform().preferences.setString(engineKey, engine);
}

/** Null when nothing usable is stored. */
export async function loadEnginePreference(): Promise<TarvixEngine | null> {
  const stored = await platform().preferences.getString(engineKey);
  // Looking it up in the list narrows the stored string to a known engine; an unknown one gives
  // null, and so does "vlc".
  return playbackEngines.find((engine) => engine === stored && engine !== "vlc") ?? null;
}

export function playerEngineLabel(engine: TarvixEngine): string {
  switch (engine) {
    case "auto":
      return pick("Automático (recomendado)", "Automatic (recommended)");
    case "media3":
      return pick("Alternativo", "Alternative");
    case "vlc":
      return "VLC";
    case "mediaKit":
      return "MPV";
  }
}
