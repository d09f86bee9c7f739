/*
 * Saves the selected subtitle as an SRT file, timed with the current offset and speed factor. The
 * sync values and the file name are taken first, then the cues are gathered, and the text goes as
 * bytes to the platform, which answers where it was saved. A message tells of success or of a
 * failed save.
 */
import { channelNames, platform } from "../../../platform/index.ts";
import { syncedSubtitleFileName, writeSyncedSrt } from "../../../player_kit/subtitles/synced_srt.ts";
import { errorText, log } from "../../../shared/log.ts";
import { parseSubtitles, type TarvixSubtitle } from "../../../shared/subtitles/parse_subtitles.ts";
import { pick } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { showSyncMessage } from "./sync_to_lines.tsx";
import { wholeSubtitleText } from "./whole_subtitle_text.ts";

/** Saves the whole subtitle with the times at which it shows now. */
export async function downloadSyncedSubtitle(controller: TarvixController): Promise<void> {
  const { subtitleOffset, subtitleSpeedFactor, selectedSubtitleSource, dataSource } = controller.state;
  // Peeked before the wait below, so a change of sync made meanwhile doesn't reach the file.
  const sync = { offset: subtitleOffset.peek(), speedFactor: subtitleSpeedFactor.peek() };
  const title = dataSource.peek()?.notificationConfiguration.title ?? null;
  const name = syncedSubtitleFileName(selectedSubtitleSource.peek()?.name ?? null, title);
  const cues = await controller.holdControlsDuring(() => wholeSubtitle(controller));
  if (cues === null) return;
  const text = writeSyncedSrt(cues, sync);
  try {
    // Thrown inside the `try`, so a subtitle without lines is logged and reported like a failed
    // save, and the platform isn't asked to write an empty file.
    if (text === "") throw new Error("it has no lines");
    const bytes = new TextEncoder().encode(text);
    const saved = await platform().channel(channelNames.player).invoke("saveSubtitleFile", { name, bytes });
    // A null answer ends without a message.
    if (saved !== null) await showSyncMessage(controller, `${pick("Guardado en", "Saved to")}: ${saved}`);
  } catch (error) {
    log(`Unable to save the synced subtitle: ${errorText(error)}`);
    await showSyncMessage(controller, pick("No se pudo guardar el subtítulo", "Could not save the subtitle"));
  }
}

/** Of one in pieces, the player itself holds only those around the position. Null: the viewer cancelled it. */
async function wholeSubtitle({ state }: TarvixController): Promise<readonly TarvixSubtitle[] | null> {
  const source = state.selectedSubtitleSource.peek();
  // Also the way when no source is selected: the cues that the state holds are taken as they are.
  if (!source?.segmented) return state.subtitleCues.peek();
  const text = await wholeSubtitleText(source);
  // Null has to stay apart from an empty list: on null the caller stops silently, with a list it
  // goes on to write.
  return text === null ? null : parseSubtitles(text);
}
