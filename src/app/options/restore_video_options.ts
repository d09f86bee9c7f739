/*
 * Asks for confirmation before the video options are reset. The dialog carries out the reset from
 * its confirm handler, and a short message in the chosen language reports the result.
 */
import { find } from "../../services/registry.ts";
import { pick, showConfirmDialog, showSnackBar } from "../../ui_kit/index.ts";
import { restoreVideoOptions } from "./video_options.ts";

export const restoreTitle = () => pick("Restablecer opciones de video", "Restore video options");

/** Asks first. Ends when the dialog is closed. */
export async function confirmRestoreVideoOptions(): Promise<void> {
  const dialog = showConfirmDialog({
    isTv: find("appStateController").isTv,
    confirmLabel: restoreTitle,
    message: () =>
      pick(
        "Todas las opciones de video vuelven a sus valores originales. El tema, el idioma, los favoritos y el historial no cambian.",
        "Every video option goes back to its original value. Theme, language, favorites and history are not changed.",
      ),
    async onConfirm(close) {
      // Awaited before closing, because it ends only when the values are on the disk; the message
      // therefore never comes ahead of the write.
      await restoreVideoOptions();
      close();
      showSnackBar({
        title: restoreTitle(),
        text: pick("Opciones de video restablecidas", "Video options restored"),
        durationMs: 2000,
      });
    },
  });
  await dialog.result;
}
