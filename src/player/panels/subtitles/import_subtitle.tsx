/*
 * Adds a subtitle to the player from a file on the device or from an address the viewer types in.
 * Both ways end in the same import, which unpacks the bytes, asks which entry is meant if there
 * are several, and gives the result to the controller. Failures are caught in one place and shown
 * as a snack bar. The player may be closed during any wait, so its state is checked again before
 * the work goes on.
 */
import { signal } from "@preact/signals";
import { errorText } from "../../../shared/log.ts";
import type { SubtitleFileEntry } from "../../../shared/subtitles/files/unpack_subtitles.ts";
import { LinkIcon, PillButton, SubtitlesIcon, showSnackBar, TextField } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { Choices } from "../../controls/panels/choices.tsx";
import {
  downloadSubtitleFile,
  pickSubtitleFromDevice,
  readSubtitleFileBytes,
  type SubtitleFileBytes,
} from "../../subtitles/import/import_subtitles.ts";
import { memorySubtitleSource } from "../../subtitles/subtitle_source.ts";
import { CancelButton, showPlayerDialog } from "../player_dialog.tsx";

export async function addSubtitleFromDevice(controller: TarvixController): Promise<void> {
  await telling(controller, async () => {
    const picked = await pickSubtitleFromDevice();
    // Nothing picked ends quietly. The player may have been closed while the picker was open.
    if (picked && !controller.isDisposed) await importPickedSubtitle(controller, picked);
  });
}

export async function addSubtitleFromUrl(controller: TarvixController): Promise<void> {
  const address = await askForAddress(controller);
  if (address === null || controller.isDisposed) return;
  const text = controller.state.translations.peek().downloadingSubtitleText;
  // The bar goes away by itself after a minute, even if the download takes longer.
  const progress = showSnackBar({ text, spinner: true, durationMs: 60_000 });
  await telling(controller, async () => {
    // `finally` closes the progress bar on success and failure alike, before a failure message or
    // the choice of an entry can appear.
    const downloaded = await downloadSubtitleFile(address).finally(() => progress.close());
    if (!controller.isDisposed) await importPickedSubtitle(controller, downloaded);
  });
}

/** A failure is told, unless the player is gone. */
async function telling(controller: TarvixController, action: () => Promise<void>): Promise<void> {
  try {
    // Awaited inside the `try`, as a promise merely returned would let its rejection slip past the
    // `catch`.
    await action();
  } catch (error) {
    const { subtitleOpenFailedText } = controller.state.translations.peek();
    if (!controller.isDisposed) showSnackBar({ text: `${subtitleOpenFailedText}: ${errorText(error)}` });
  }
}

async function importPickedSubtitle(controller: TarvixController, { bytes, name }: SubtitleFileBytes): Promise<void> {
  const entries = await readSubtitleFileBytes(bytes, name);
  // Unpacking takes time as well, so the player is checked before a dialog is opened over it.
  if (controller.isDisposed) return;
  // A single entry is taken without asking. Closing the chooser gives null, which ends the import
  // without a message.
  const entry = entries.length === 1 ? entries[0]! : await chooseZipEntry(controller, entries);
  if (!entry || controller.isDisposed) return;
  // The source is handed over before it is known whether it has lines; the answer only decides
  // whether the viewer is told.
  const hasLines = await controller.upsertSubtitleSource(memorySubtitleSource(entry));
  if (!hasLines) tellNoLines(controller);
}

export function tellNoLines(controller: TarvixController): void {
  if (!controller.isDisposed) showSnackBar({ text: controller.state.translations.peek().noValidSubtitlesText });
}

function askForAddress(controller: TarvixController): Promise<string | null> {
  // Holds the typed text outside the dialog's content, so that the field and the load button read
  // the same value.
  const text = signal("");
  const { loadSubtitleFromUrlText, subtitleUrlHintText, loadText } = controller.state.translations.peek();
  return showPlayerDialog<string>(controller, {
    title: loadSubtitleFromUrlText,
    maxWidth: 560,
    content: (dialog) => (
      <TextField
        kind="url"
        label={subtitleUrlHintText}
        leading={<LinkIcon size={20} aria-hidden="true" />}
        value={text.value}
        autofocus
        onInput={(value) => {
          // Kept as typed; the text is trimmed only when it is handed over.
          text.value = value;
        }}
        onSubmit={() => text.value.trim() && dialog.close(text.value.trim())}
      />
    ),
    // Blank text closes nothing, so the dialog stays open until there is an address or the viewer
    // cancels.
    actions: (dialog) => (
      <>
        <CancelButton dialog={dialog} />
        <PillButton look="filled" label={loadText} onTap={() => text.value.trim() && dialog.close(text.value.trim())} />
      </>
    ),
  });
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
            // Closes with the entry itself and not its name, so two entries of the same name stay
            // distinct.
            choose: () => dialog.close(entry),
          }))}
        />
      </div>
    ),
    actions: (dialog) => <CancelButton dialog={dialog} />,
  });
}
