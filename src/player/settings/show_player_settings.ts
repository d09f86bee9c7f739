import { pick, showToast } from "../../ui_kit/index.ts";

/** The playback settings, over the current screen. */
export async function showPlayerSettings(): Promise<void> {
  showToast(
    pick("La configuración de reproducción todavía no está disponible", "Playback settings aren't available yet"),
  );
}
