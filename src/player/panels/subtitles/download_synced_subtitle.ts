/*
 * Writes the current subtitle lines out as an SRT file, with the viewer's offset and speed applied
 * to their times. The text and file name are made here, the platform's player channel does the
 * saving, and a message tells how it went.
 */
import { channelNames, platform } from "../../../platform/index.ts";
import { errorText, log } from "../../../shared/log.ts";
import { pick } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { syncedSubtitleFileName, writeSyncedSrt } from "../../subtitles/synced_srt.ts";
import { showSyncMessage } from "./sync_to_lines.tsx";

/** Saves the subtitle with the times at which it shows now. */
export async function downloadSyncedSubtitle(controller: TarvixController): Promise<void> {
  const { subtitleCues, subtitleOffset, subtitleSpeedFactor, selectedSubtitleSource, dataSource } = controller.state;
  // Peeked, since one set of values is wanted at this moment and later changes shouldn't touch the
  // file.
  const sync = { offset: subtitleOffset.peek(), speedFactor: subtitleSpeedFactor.peek() };
  const text = writeSyncedSrt(subtitleCues.peek(), sync);
  // With no text to write, nothing is saved and no message appears.
  if (text === "") return;
  const title = dataSource.peek()?.notificationConfiguration.title ?? null;
  const name = syncedSubtitleFileName(selectedSubtitleSource.peek()?.name ?? null, title);
  try {
    const bytes = new TextEncoder().encode(text);
    const saved = await platform().channel(channelNames.player).invoke("saveSubtitleFile", { name, bytes });
    // A null answer ends quietly; any other is shown as the place where the file was saved.
    if (saved !== null) await showSyncMessage(controller, `${pick("Guardado en", "Saved to")}: ${saved}`);
  } catch (error) {
    log(`Unable to save the synced subtitle: ${errorText(error)}`);
    await showSyncMessage(controller, pick("No se pudo guardar el subtítulo", "Could not save the subtitle"));
  }
}
