/*
 * Brings a subtitle from the device or from an address into the player. Both entry points end in
 * importPickedSubtitle, which turns the bytes into entries, lets the viewer choose when there are
 * several, and hands one to the controller as a source held in memory. The fetching and importing
 * run inside telling, so that a failure there becomes a message. The player may be gone after any
 * of these waits, which is why isDisposed is asked again after each.
 */
import { dialogColors } from "../../../player_kit/controls/dark_colors.tsx";
import { Choices } from "../../../player_kit/controls/panels/choices.tsx";
import { memorySubtitleSource } from "../../../player_kit/sources/subtitle_source.ts";
import { askForSubtitleAddress } from "../../../player_kit/subtitles/import/address_dialog.tsx";
import {
  downloadSubtitleFile,
  pickSubtitleFromDevice,
  readSubtitleFileBytes,
  type SubtitleFileBytes,
} from "../../../player_kit/subtitles/import/import_subtitles.ts";
import type { SubtitleFileEntry } from "../../../shared/subtitles/files/unpack_subtitles.ts";
import { CancelButton, reasonText, SubtitlesIcon, showSnackBar } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { showPlayerDialog } from "./player_dialog.tsx";

export async function addSubtitleFromDevice(controller: TarvixController): Promise<void> {
  await telling(controller, async () => {
    const picked = await pickSubtitleFromDevice();
    // Nothing picked ends the import quietly, without a message.
    if (picked && !controller.isDisposed) await importPickedSubtitle(controller, picked);
  });
}

export async function addSubtitleFromUrl(controller: TarvixController): Promise<void> {
  const address = await askForAddress(controller);
  if (address === null || controller.isDisposed) return;
  const text = controller.state.translations.peek().downloadingSubtitleText;
  const progress = showSnackBar({ text, spinner: true, durationMs: 60_000 });
  await telling(controller, async () => {
    // The spinner is closed on success and on failure alike, before the choice of an entry or the
    // failure message can appear.
    const downloaded = await downloadSubtitleFile(address).finally(() => progress.close());
    if (!controller.isDisposed) await importPickedSubtitle(controller, downloaded);
  });
}

/** A failure is told, unless the player is gone. */
async function telling(controller: TarvixController, action: () => Promise<void>): Promise<void> {
  try {
    await action();
  } catch (error) {
    const { subtitleOpenFailedText } = controller.state.translations.peek();
    if (!controller.isDisposed) showSnackBar({ text: `${subtitleOpenFailedText}: ${reasonText(error)}` });
  }
}

async function importPickedSubtitle(controller: TarvixController, { bytes, name }: SubtitleFileBytes): Promise<void> {
  const entries = await readSubtitleFileBytes(bytes, name);
  if (controller.isDisposed) return;
  // A single entry is taken without asking. Two files from one zip open the dialog, and leaving
  // that dialog ends the import without a message.
  const entry = entries.length === 1 ? entries[0]! : await chooseZipEntry(controller, entries);
  if (!entry || controller.isDisposed) return;
  // The source is handed over before it is known whether it holds lines. A false answer only leads
  // to the notice; nothing is taken back here.
  const hasLines = await controller.upsertSubtitleSource(memorySubtitleSource(entry));
  if (!hasLines) tellNoLines(controller);
}

/**
 * The chooser tells this too, for a listed subtitle without lines. It checks for disposal itself,
 * so it can be called right after a wait.
 */
export function tellNoLines(controller: TarvixController): void {
  if (!controller.isDisposed) showSnackBar({ text: controller.state.translations.peek().noValidSubtitlesText });
}

function askForAddress(controller: TarvixController): Promise<string | null> {
  const { loadSubtitleFromUrlText, subtitleUrlHintText, loadText } = controller.state.translations.peek();
  const texts = { title: loadSubtitleFromUrlText, hint: subtitleUrlHintText, load: loadText };
  // The controls are held until the dialog's promise settles, and its colors are read only when it
  // opens.
  return controller.holdControlsDuring(() => askForSubtitleAddress({ ...texts, colors: dialogColors() }));
}

function chooseZipEntry(
  controller: TarvixController,
  entries: readonly SubtitleFileEntry[],
): Promise<SubtitleFileEntry | null> {
  return showPlayerDialog<SubtitleFileEntry>(controller, {
    title: controller.state.translations.peek().chooseSubtitleFromZipText,
    maxWidth: 560,
    content: (dialog) => (
      <div class="player-look">
        <Choices
          choices={entries.map((entry) => ({
            icon: SubtitlesIcon,
            label: entry.name,
            // Closing with the entry makes it the dialog's answer; Cancel closes without a value,
            // which importPickedSubtitle takes as no choice.
            choose: () => dialog.close(entry),
          }))}
        />
      </div>
    ),
    actions: (dialog) => <CancelButton onTap={() => dialog.close()} />,
  });
}
