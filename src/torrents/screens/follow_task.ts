import { type ReadonlySignal, useComputed } from "@preact/signals";
import { find } from "../../services/registry.ts";
import type { TarvixTorrentFile } from "../../shared/torrent_status.ts";
import { selectedFiles } from "../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../engine/tasks/torrent_download_task.ts";

/** A task of the queue, null once it is gone. Changes of other tasks don't redraw the view that reads it. */
export function useTask(id: string): ReadonlySignal<TorrentDownloadTask | null> {
  return useComputed(() => find("torrentDownloads").tasks.value.find((task) => task.id === id) ?? null);
}

/** There may be thousands, which progress doesn't change. */
export function useSelectedFiles(
  task: ReadonlySignal<TorrentDownloadTask | null>,
): ReadonlySignal<readonly TarvixTorrentFile[]> {
  const files = useComputed(() => task.value?.files ?? none);
  const selection = useComputed(() => task.value?.selectedFileIndexes ?? noSelection);
  return useComputed(() => selectedFiles({ files: files.value, selectedFileIndexes: selection.value }));
}

const none: readonly TarvixTorrentFile[] = [];
const noSelection: ReadonlySet<number> = new Set();
