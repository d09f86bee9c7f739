/*
 * Shows the torrent's file tree in the details page, with a button below it that pushes the
 * folder-by-folder explorer as a page of its own.
 */
import { find } from "../../../services/registry.ts";
import { FolderTreeIcon, PillButton, pick } from "../../../ui_kit/index.ts";
import type { ShownTask } from "../files/file_actions.tsx";
import { TorrentFileExplorer } from "../files/torrent_file_explorer.tsx";
import { TorrentFilesView } from "../files/torrent_files_view.tsx";

export function FilesTab({ task, offersCast }: ShownTask) {
  // The explorer gets the task as it stands at the tap and follows it by id from there.
  const explore = () => find("navigator").push(() => <TorrentFileExplorer task={task} offersCast={offersCast} />);
  return (
    <>
      <div class="task-details__page">
        <TorrentFilesView task={task} offersCast={offersCast} />
      </div>
      <PillButton
        class="task-details__explore"
        look="filled"
        icon={FolderTreeIcon}
        name={pick("Explorar archivos", "Browse files")}
        onTap={() => void explore()}
      />
    </>
  );
}
