import { find } from "../../services/registry.ts";
import type { TorrentDownloadTask } from "../engine/tasks/torrent_download_task.ts";

export interface TaskDetailsArguments {
  /** Whether finished films can be sent to a receiver from there. */
  readonly offersCast: boolean;
}

export function openTaskDetails({ id }: TorrentDownloadTask, offersCast: boolean): void {
  const given: TaskDetailsArguments = { offersCast };
  void find("navigator").toNamed(`/torrents/${encodeURIComponent(id)}`, given);
}
