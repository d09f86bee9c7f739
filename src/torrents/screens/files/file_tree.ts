import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { isFileSelected } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

/** A file of a torrent, or a folder. */
export class TorrentFileNode {
  /** Null for a folder. */
  readonly file: TarvixTorrentFile | null;
  readonly name: string;
  /** From the root; empty for the root itself. */
  readonly path: string;
  readonly directories = new Map<string, TorrentFileNode>();
  readonly files: TorrentFileNode[] = [];
  /** Itself, or those at any depth below it. */
  readonly allFiles: TarvixTorrentFile[] = [];
  #sortedChildren: readonly TorrentFileNode[] | null = null;

  constructor(name: string, parent: TorrentFileNode | null, file: TarvixTorrentFile | null = null) {
    this.name = name;
    this.path = parent?.path ? `${parent.path}/${name}` : name;
    this.file = file;
  }

  /** Folders before files. */
  get sortedChildren(): readonly TorrentFileNode[] {
    this.#sortedChildren ??= [...sorted(this.directories.values()), ...sorted(this.files)];
    return this.#sortedChildren;
  }

  /** Bytes, selected or not. */
  get totalLength(): number {
    return this.allFiles.reduce((sum, { length }) => sum + length, 0);
  }
}

function sorted(nodes: Iterable<TorrentFileNode>): TorrentFileNode[] {
  const named = [...nodes].map((node) => ({ node, name: node.name.toLowerCase() }));
  return named.sort((a, b) => (a.name < b.name ? -1 : a.name > b.name ? 1 : 0)).map(({ node }) => node);
}

const trees = new WeakMap<readonly TarvixTorrentFile[], TorrentFileNode>();

/** The root. It is built once for each list of files. */
export function buildTorrentFileTree({ files }: Pick<TorrentDownloadTask, "files">): TorrentFileNode {
  const known = trees.get(files);
  if (known) return known;
  const root = new TorrentFileNode("", null);
  for (const file of files) {
    const folders = file.name.split(/[\\/]/).filter((part) => part !== "");
    const name = folders.pop();
    if (name === undefined) continue;
    let parent = root;
    root.allFiles.push(file);
    for (const folder of folders) {
      let next = parent.directories.get(folder);
      if (!next) parent.directories.set(folder, (next = new TorrentFileNode(folder, parent)));
      parent = next;
      parent.allFiles.push(file);
    }
    const leaf = new TorrentFileNode(name, parent, file);
    leaf.allFiles.push(file);
    parent.files.push(leaf);
  }
  trees.set(files, root);
  return root;
}

/** The folder that the names lead to, or the last one on the way that exists. */
export function nodeAtPath(task: Pick<TorrentDownloadTask, "files">, names: readonly string[]): TorrentFileNode {
  let node = buildTorrentFileTree(task);
  for (const name of names) {
    const next = node.directories.get(name);
    if (!next) break;
    node = next;
  }
  return node;
}

type FileProgress = Pick<TorrentDownloadTask, "selectedFileIndexes" | "completedFileIndexes" | "fileDownloadedBytes">;

/** Of the selected files, in bytes. */
interface NodeProgress {
  readonly selected: number;
  readonly downloaded: number;
  readonly isComplete: boolean;
}

export function nodeProgress({ allFiles }: TorrentFileNode, task: FileProgress): NodeProgress {
  let [selected, downloaded] = [0, 0];
  for (const file of allFiles) {
    if (!isFileSelected(task, file.index)) continue;
    selected += file.length;
    downloaded += downloadedBytesOf(file, task);
  }
  return { selected, downloaded, isComplete: selected > 0 && downloaded >= selected };
}

export function downloadedBytesOf({ index, length }: TarvixTorrentFile, task: FileProgress): number {
  if (task.completedFileIndexes.has(index)) return length;
  return Math.min(length, Math.max(0, task.fileDownloadedBytes.get(index) ?? 0));
}

export interface TreeRow {
  readonly node: TorrentFileNode;
  /** 0 for what lies in no folder. */
  readonly depth: number;
}

/** What the tree shows while these folders are open, from top to bottom. */
export function treeRows(root: TorrentFileNode, isOpen: (row: TreeRow) => boolean): TreeRow[] {
  const rows: TreeRow[] = [];
  const waiting = root.sortedChildren.map((node) => ({ node, depth: 0 })).reverse();
  for (let row = waiting.pop(); row; row = waiting.pop()) {
    rows.push(row);
    if (row.node.file || !isOpen(row)) continue;
    const depth = row.depth + 1;
    waiting.push(...row.node.sortedChildren.toReversed().map((node) => ({ node, depth })));
  }
  return rows;
}
