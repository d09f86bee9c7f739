/*
 * Takes a torrent from the add dialog to the download queue. The dialog yields a finished task or
 * null; a task is first looked up by its source, and only an unknown one is added. Failures end in
 * a dialog about storage or in a short message. The page that was in front at the start is
 * remembered, and once it is gone no notice is shown.
 */
import { rememberPageInFront } from "../../../navigation/page_of_origin.ts";
import { find } from "../../../services/registry.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import {
  type Icon,
  InfoIcon,
  PillButton,
  pick,
  StorageCardIcon,
  showDialog,
  showSnackBar,
} from "../../../ui_kit/index.ts";
import { availableBytes, TorrentInsufficientStorageException } from "../../engine/tasks/storage_status.ts";
import type { TorrentToAdd } from "../../engine/tasks/torrent_downloads_page.ts";
import { torrentFaultText } from "../../engine/torrent_fault_text.ts";
import { showAddTorrentDialog } from "./add_torrent_dialog.tsx";

/** Lets the user add a torrent to the queue. Ends when that is over, in any way. */
export async function addTorrent(initial: TorrentToAdd = { source: "", displayName: "" }): Promise<void> {
  // Must come before the first await: later another page may be in front.
  const isPageOpen = rememberPageInFront();
  const wanted = await showAddTorrentDialog(initial);
  if (!wanted || !isPageOpen()) return;
  const downloads = find("torrentDownloads");
  try {
    if (await downloads.findTorrentTaskForSource(wanted.source)) {
      // Leaving the page holds back the notice, but a torrent that is already there is still not
      // added again.
      if (isPageOpen()) await sayItIsThere();
      return;
    }
    await downloads.addTorrentTask(wanted);
  } catch (error) {
    // This also catches a failed lookup, not just a failed add.
    if (!isPageOpen()) return;
    if (error instanceof TorrentInsufficientStorageException) await sayThereIsNoRoom(error);
    else showSnackBar({ text: torrentFaultText(error) });
  }
}

function sayItIsThere(): Promise<unknown> {
  return inform(
    InfoIcon,
    pick("Ya está en Descargas", "Already in Downloads"),
    pick(
      "Este torrent ya existe. Puedes reanudarlo, reintentarlo o abrirlo desde su tarea actual.",
      "This torrent already exists. You can resume, retry, or open its existing task.",
    ),
  );
}

/**
 * `available` is null when the free space is not known; the sentence then says "unknown" in place
 * of a size, while 0 is still shown as a size.
 */
function sayThereIsNoRoom({ requiredBytes, status }: TorrentInsufficientStorageException): Promise<unknown> {
  const required = formatByteSize(requiredBytes);
  const available = availableBytes(status);
  const free = available === null ? pick("desconocido", "unknown") : formatByteSize(available);
  return inform(
    StorageCardIcon,
    pick("Espacio insuficiente", "Not enough storage"),
    pick(
      `Este torrent necesita ${required}, pero solo quedan ${free} después de reservar espacio para las descargas en curso.`,
      `This torrent needs ${required}, but only ${free} remains after reserving space for current downloads.`,
    ),
  );
}

/**
 * The promise lasts as long as the dialog, so `addTorrent` ends only after the notice is closed.
 * `close` gets no value because there is nothing to answer.
 */
function inform(icon: Icon, title: string, text: string): Promise<unknown> {
  return showDialog({
    icon,
    title,
    content: () => text,
    actions: ({ close }) => <PillButton look="filled" label={pick("Entendido", "OK")} onTap={() => close()} />,
  }).result;
}
