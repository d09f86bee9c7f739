/*
 * Lists the fixed facts of a download as label and value pairs, with the error as a last row when
 * there is one. The rows are rebuilt from the task on each draw, so nothing here holds state apart
 * from the readable form of the folder path.
 */
import { useReadablePath } from "../../../player_kit/settings/use_readable_path.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { localTimeText } from "../../../shared/local_time_text.ts";
import { pick } from "../../../ui_kit/index.ts";
import { selectedFiles } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { failedTaskText } from "../../engine/torrent_fault_text.ts";

export function GeneralTab({ task }: { readonly task: TorrentDownloadTask }) {
  const directory = useReadablePath(task.downloadDirectory);
  // Labels double as keys of the drawn rows, so no two may be alike.
  const rows = [
    [pick("Ruta de guardado", "Save path"), directory],
    [pick("Tamaño seleccionado", "Selected size"), formatByteSize(task.totalBytes)],
    [pick("Archivos", "Files"), `${selectedFiles(task).length} / ${task.files.length}`],
    [pick("Descarga secuencial", "Sequential download"), task.sequentialDownload ? pick("Sí", "Yes") : "No"],
    ["Hash", task.identityKey],
    [pick("Agregado", "Added"), localTimeText(task.createdAt).replace("T", " ")],
  ];
  // Pushed last, so the other rows keep their places when an error comes or goes.
  if (task.errorMessage) rows.push(["Error", failedTaskText(task.errorMessage)]);
  return (
    <div class="task-details__page">
      <dl class="task-facts">
        {rows.map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </div>
  );
}
