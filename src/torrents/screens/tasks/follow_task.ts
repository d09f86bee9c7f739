import { type ReadonlySignal, useComputed } from "@preact/signals";
import { find } from "../../../services/registry.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

/** A task of the queue, null once it is gone. Changes of other tasks don't redraw the view that reads it. */
export function useTask(id: string): ReadonlySignal<TorrentDownloadTask | null> {
  return useComputed(() => find("torrentDownloads").tasks.value.find((task) => task.id === id) ?? null);
}
