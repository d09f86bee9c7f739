/*
 * Shows one folder of a torrent at a time and lets the viewer go down by tapping and up with back.
 * The state is a list of folder names, looked up in the file tree at each draw, plus the name of
 * the folder last left. Back requests, from the button or elsewhere, go through the navigator to a
 * handler that shortens the list. The task is followed by its id, so progress stays current while
 * the page is open.
 */
import { useEffect, useRef, useState } from "preact/hooks";
import { backPriority } from "../../../navigation/navigator.ts";
import { usePage } from "../../../navigation/page_stack.tsx";
import { find } from "../../../services/registry.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { BackButton, EmptyState, FolderIcon, PageAppBar, PageScaffold, pick } from "../../../ui_kit/index.ts";
import { useTask } from "../follow_task.ts";
import { playTaskFile } from "../playback/play_task_file.ts";
import { FileActions, isPlayable, type ShownTask } from "./file_actions.tsx";
import { FileEntry, fileIcon } from "./file_entry.tsx";
import { FileRows } from "./file_rows.tsx";
import { nodeAtPath, nodeProgress, type TorrentFileNode } from "./file_tree.ts";
import { ProgressBadge } from "./progress_badge.tsx";
import "./torrent_file_explorer.css";

/** Walks through the folders of a torrent, one at a time. */
export function TorrentFileExplorer({ task: given, offersCast }: ShownTask) {
  // The task handed in stands in while the followed one is null, so there is always one to draw.
  const task = useTask(given.id).value ?? given;
  const page = usePage();
  const [path, setPath] = useState<readonly string[]>([]);
  /** The folder that the viewer comes back from. */
  const [left, setLeft] = useState<string | null>(null);
  // The back handler is registered once per page, but must see the current path. It calls through
  // this ref, which each draw refills; a plain closure would keep the path of the first draw.
  const goUp = useRef<() => boolean>(() => false);
  goUp.current = () => {
    // False at the root says that there was no folder to leave.
    if (path.length === 0) return false;
    setLeft(path.at(-1)!);
    setPath(path.slice(0, -1));
    return true;
  };
  useEffect(
    () =>
      find("navigator").onBack({
        name: "torrent file explorer",
        priority: backPriority.page,
        // Only the front page may answer, or a back meant for a page above would move this one.
        handle: () => page.isFront.peek() && goUp.current(),
      }),
    [page],
  );

  const node = nodeAtPath(task, path);
  const children = node.sortedChildren;
  // Coming back from "b", the list starts at the row of "b". Files are passed over because one may
  // share a folder's name. With no match, -1 becomes 0, the first row.
  const startAt = Math.max(
    0,
    children.findIndex(({ file, name }) => !file && name === left),
  );
  // Clears the folder left before, so that one of the same name further down does not draw the
  // start to itself.
  const open = (name: string) => {
    setLeft(null);
    setPath([...path, name]);
  };
  // The key on the list's wrapper is the folder's path, so each folder gets a fresh list. The rows
  // look at their starting place only when first mounted.
  return (
    <PageScaffold
      scrolls
      appBar={
        <PageAppBar
          leading={<BackButton look="plain" onTap={() => void find("navigator").requestBack()} />}
          title={task.displayName}
          subtitle={`/${path.join("/")}`}
          actions={<span class="torrent-explorer__size">{formatByteSize(node.totalLength)}</span>}
        />
      }
    >
      {children.length === 0 ? (
        <EmptyState icon={FolderIcon} title={pick("Carpeta vacía", "Empty directory")} />
      ) : (
        <div key={node.path} class="torrent-explorer">
          <FileRows
            count={children.length}
            rowHeight={72}
            label={pick("Archivos", "Files")}
            startAt={startAt}
            keyOf={(place) => `${children[place]!.name}/${children[place]!.file?.index ?? ""}`}
            row={(place) => {
              const child = children[place]!;
              return (
                <FileRow
                  task={task}
                  node={child}
                  offersCast={offersCast}
                  onOpen={child.file ? null : () => open(child.name)}
                />
              );
            }}
          />
        </div>
      )}
    </PageScaffold>
  );
}

interface FileRowProps extends ShownTask {
  readonly node: TorrentFileNode;
  readonly onOpen: (() => void) | null;
}

function FileRow({ task, node, offersCast, onOpen }: FileRowProps) {
  const { file } = node;
  const { selected, downloaded, isComplete } = nodeProgress(node, task);
  // Folders open, playable files play, and other files do nothing. Their button is marked as
  // disabled for assistive technology but can still take the focus.
  const open = onOpen ?? (file && isPlayable(task, file) ? () => void playTaskFile(task, file) : null);
  return (
    <div class="torrent-explorer__row">
      <button type="button" class="file-row" aria-disabled={!open || undefined} onClick={() => open?.()}>
        <FileEntry
          icon={file ? fileIcon(file) : FolderIcon}
          name={node.name}
          facts={formatByteSize(node.totalLength)}
        />
        <ProgressBadge value={selected > 0 ? downloaded / selected : 0} isComplete={isComplete} isDirectory={!file} />
      </button>
      {file && <FileActions task={task} file={file} offersCast={offersCast} />}
    </div>
  );
}
