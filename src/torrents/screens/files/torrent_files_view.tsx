/*
 * Shows all files of a torrent as one indented list in which folders open and close in place. The
 * tree is flattened into rows according to which folders are open, and only the rows in view are
 * drawn. Rows depend on the file list and the folders turned; sizes and progress are read from the
 * task when a row is drawn. A tap on a folder changes the set of turned folders, which leads to
 * new rows.
 */
import { useMemo, useState } from "preact/hooks";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { fileNameOfPath, type TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import {
  EmptyState,
  ExcludedIcon,
  ExpandIcon,
  FolderIcon,
  FolderOpenIcon,
  ProgressLine,
  pick,
  px,
} from "../../../ui_kit/index.ts";
import { isFileSelected } from "../../engine/tasks/task_values.ts";
import { playTaskFile } from "../playback/play_task_file.ts";
import { FileActions, isPlayable, type ShownTask } from "./file_actions.tsx";
import { FileEntry, fileIcon } from "./file_entry.tsx";
import { FileRows } from "./file_rows.tsx";
import {
  buildTorrentFileTree,
  downloadedBytesOf,
  nodeProgress,
  type TorrentFileNode,
  type TreeRow,
  treeRows,
} from "./file_tree.ts";
import { ProgressBadge } from "./progress_badge.tsx";
import "./torrent_files_view.css";

/** The whole tree of a torrent, with folders that open. */
export function TorrentFilesView({ task, offersCast }: ShownTask) {
  // Those in no folder start open, all others closed
  const [turned, setTurned] = useState<ReadonlySet<string>>(new Set());
  // The set holds the folders that differ from their starting state. "b" at depth 0 is open until
  // its path is in the set; "b/a" at depth 1 is closed until then.
  const isOpen = ({ node, depth }: TreeRow) => (depth === 0) !== turned.has(node.path);
  // Progress reports that keep the same file list reuse the rows. The test for open folders
  // depends on nothing but the set, so listing the set is enough.
  const rows = useMemo(() => treeRows(buildTorrentFileTree(task), isOpen), [task.files, turned]);
  if (rows.length === 0) {
    return <EmptyState icon={FolderIcon} title={pick("El torrent no contiene archivos.", "No files.")} />;
  }
  const turn = (path: string) => {
    // Copied, because state is compared by identity and a set changed in place would not cause a
    // redraw.
    const next = new Set(turned);
    // Deleting tells whether the path was there, so one step flips it either way.
    if (!next.delete(path)) next.add(path);
    setTurned(next);
  };
  // Keys join path and file index, as two files can have the same path. A folder's key ends in the
  // slash, which keeps it apart from a file of that path. At depth 2 a file is indented by 32
  // pixels and a folder by 24.
  return (
    <div class="torrent-tree">
      <FileRows
        count={rows.length}
        rowHeight={80}
        label={pick("Archivos", "Files")}
        keyOf={(place) => `${rows[place]!.node.path}/${rows[place]!.node.file?.index ?? ""}`}
        row={(place) => {
          const row = rows[place]!;
          const { node, depth } = row;
          return (
            <div class="torrent-tree__row" style={{ paddingInlineStart: px(depth * (node.file ? 16 : 12)) }}>
              {node.file ? (
                <FileRowDetailed task={task} file={node.file} offersCast={offersCast} />
              ) : (
                <DirectoryRow task={task} node={node} isOpen={isOpen(row)} onTurn={() => turn(node.path)} />
              )}
            </div>
          );
        }}
      />
    </div>
  );
}

interface DirectoryRowProps extends Pick<ShownTask, "task"> {
  readonly node: TorrentFileNode;
  readonly isOpen: boolean;
  readonly onTurn: () => void;
}

function DirectoryRow({ task, node, isOpen, onTurn }: DirectoryRowProps) {
  // Counts only selected files at any depth below, so a folder can be complete while files left
  // out of the download are missing.
  const { selected, downloaded, isComplete } = nodeProgress(node, task);
  const facts =
    selected > 0
      ? `${formatByteSize(downloaded)} / ${formatByteSize(selected)}`
      : pick("No seleccionado", "Not selected");
  // The share is 0 when no bytes are selected, which avoids dividing by zero.
  return (
    <button
      type="button"
      class="file-row"
      aria-expanded={isOpen}
      data-key={`torrent-directory-${node.path}`}
      onClick={onTurn}
    >
      <FileEntry icon={isOpen ? FolderOpenIcon : FolderIcon} name={node.name} facts={facts} />
      <ProgressBadge value={selected > 0 ? downloaded / selected : 0} isComplete={isComplete} isDirectory />
      <ExpandIcon class="torrent-tree__arrow" size={20} aria-hidden="true" />
    </button>
  );
}

function FileRowDetailed({ task, file, offersCast }: ShownTask & { readonly file: TarvixTorrentFile }) {
  const isSelected = isFileSelected(task, file.index);
  const isComplete = task.completedFileIndexes.has(file.index);
  const downloaded = downloadedBytesOf(file, task);
  // An empty file has no share: the line gets null and the badge 0.
  const share = file.length > 0 ? downloaded / file.length : null;
  const canPlay = isPlayable(task, file);
  // Two degrees of disabled: a file left out of the download cannot be focused or pressed at all,
  // while a selected one that cannot be played keeps the focus and ignores the tap.
  return (
    <>
      <button
        type="button"
        class="file-row"
        disabled={!isSelected}
        aria-disabled={!canPlay || undefined}
        onClick={() => canPlay && void playTaskFile(task, file)}
      >
        <FileEntry
          icon={isSelected ? fileIcon(file) : ExcludedIcon}
          name={fileNameOfPath(file.name)}
          facts={isSelected ? `${formatByteSize(downloaded)} / ${formatByteSize(file.length)}` : "—"}
        >
          {isSelected && <ProgressLine value={share} label={pick("Descargado", "Downloaded")} />}
        </FileEntry>
        <ProgressBadge value={share ?? 0} isComplete={isComplete} isDirectory={false} />
      </button>
      <FileActions task={task} file={file} offersCast={offersCast} />
    </>
  );
}
