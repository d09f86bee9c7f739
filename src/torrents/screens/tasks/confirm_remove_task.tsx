/*
 * Asks for confirmation and then removes a torrent task, with or without its downloaded files. One
 * flag decides the wording, the danger mark and what is deleted, so the question and the deed
 * can't differ.
 */
import { find } from "../../../services/registry.ts";
import { askYesOrNo, pick } from "../../../ui_kit/index.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { telling } from "./task_actions.ts";

export async function confirmRemoveTask({ id }: TorrentDownloadTask, deleteFiles: boolean): Promise<void> {
  const isSure = await askYesOrNo({
    title: deleteFiles ? pick("Eliminar descarga", "Delete download") : pick("Quitar de la lista", "Remove from list"),
    content: () =>
      deleteFiles
        ? pick(
            "Se eliminarán la tarea y todos sus archivos descargados. ¿Continuar?",
            "The task and all downloaded files will be deleted. Continue?",
          )
        : pick(
            "Los archivos descargados permanecerán en el dispositivo.",
            "Downloaded files will remain on the device.",
          ),
    yes: () => pick("Aceptar", "Continue"),
    isDangerous: deleteFiles,
  });
  // A failed removal is shown by telling, whose answer is dropped: the caller can't tell refusal,
  // failure and success apart.
  if (isSure) await telling(find("torrentDownloads").removeTorrentTask(id, { deleteFiles }));
}
