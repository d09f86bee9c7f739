import { find } from "../../../services/registry.ts";
import { PillButton, pick, showDialog } from "../../../ui_kit/index.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { telling } from "./task_actions.ts";

export async function confirmRemoveTask({ id }: TorrentDownloadTask, deleteFiles: boolean): Promise<void> {
  const isSure = await showDialog<boolean>({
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
    actions: ({ close }) => (
      <>
        <PillButton look="plain" label={pick("Cancelar", "Cancel")} onTap={() => close(false)} />
        <PillButton
          look={deleteFiles ? "danger" : "filled"}
          label={pick("Aceptar", "Continue")}
          onTap={() => close(true)}
        />
      </>
    ),
  }).result;
  if (isSure) await telling(find("torrentDownloads").removeTorrentTask(id, { deleteFiles }));
}
