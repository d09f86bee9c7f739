/*
 * Makes the menu entries of one web download: open its folder, take it off the list, or delete its
 * files too. Both removals go through one function that asks first, and the dialog takes its
 * wording from the same flag that is later passed to the downloads.
 */
import { canOpenFolders, openDownloadFolder } from "../../../player_kit/settings/storage/player_storage.ts";
import {
  askYesOrNo,
  DeleteIcon,
  ExcludedIcon,
  FolderOpenIcon,
  type MenuEntry,
  pick,
  reasonText,
} from "../../../ui_kit/index.ts";
import type { MediaDownloadRecord } from "../../engine/records/media_download_record.ts";
import type { MediaDownloads } from "../../engine/records/media_downloads.ts";
import { showDownloadsMessage } from "../show_downloads_message.ts";

/**
 * Functions rather than strings, so that the language is picked when the text is needed and not
 * when the module loads.
 */
const removeText = () => pick("Quitar de la lista", "Remove from list");
const deleteText = () => pick("Eliminar también del disco", "Also delete from disk");

export function webDownloadMenu(record: MediaDownloadRecord, downloads: MediaDownloads): readonly MenuEntry[] {
  // A "no" leaves the record untouched. A removal that fails ends as a message, since the entries
  // below don't wait for the result.
  const remove = async (deleteFiles: boolean) => {
    if (!(await confirmRemoval(record, deleteFiles))) return;
    await downloads
      .removeDownload(record.id, { deleteFiles })
      .catch((error) => showDownloadsMessage(reasonText(error)));
  };
  const openFolder: MenuEntry = {
    label: pick("Abrir carpeta", "Open folder"),
    icon: FolderOpenIcon,
    run: () => void openDownloadFolder(record.downloadDirectory, record.folderName),
  };
  // Needs both a completed download and a platform that can open folders. The same value starts a
  // new group at the next entry, so there is no division when nothing stands above it.
  const canOpen = record.state === "completed" && canOpenFolders();
  return [
    ...(canOpen ? [openFolder] : []),
    { label: removeText(), icon: ExcludedIcon, startsGroup: canOpen, run: () => void remove(false) },
    { label: deleteText(), icon: DeleteIcon, run: () => void remove(true) },
  ];
}

/**
 * The title is passed as the function itself, the same one that labels the menu entry.
 */
function confirmRemoval({ state }: MediaDownloadRecord, deleteFiles: boolean): Promise<boolean> {
  return askYesOrNo({
    title: deleteFiles ? deleteText : removeText,
    content: () => removalText(state === "completed", deleteFiles),
    yes: () => (deleteFiles ? pick("Eliminar", "Delete") : pick("Quitar", "Remove")),
    isDangerous: deleteFiles,
  });
}

/**
 * Whether the download was completed matters only when the files stay. Deleting has one text for
 * both cases, so it is decided first.
 */
function removalText(isCompleted: boolean, deleteFiles: boolean): string {
  if (deleteFiles) {
    return pick(
      "Se eliminarán la tarea, los temporales y los archivos descargados.",
      "The task, temporary data, and downloaded files will be deleted.",
    );
  }
  return isCompleted
    ? pick(
        "La tarea desaparecerá de la lista, pero los archivos permanecerán en el dispositivo.",
        "The task will disappear from the list, but its files will remain on the device.",
      )
    : pick(
        "La tarea desaparecerá de la lista y se limpiarán sus temporales incompletos.",
        "The task will disappear from the list and its incomplete temporary data will be cleared.",
      );
}
