/*
 * Sums up the download tasks for the platform's notice: how many are active or completed, their
 * joint speed and a few lines of progress. A failed call is logged and not passed on, so callers
 * needn't handle it.
 */
import { channelNames, platform } from "../../../platform/index.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { errorText, log } from "../../../shared/log.ts";
import { isActive, taskProgress } from "./task_values.ts";
import type { TorrentDownloadTask } from "./torrent_download_task.ts";

const mostLines = 5;

/** The platform's standing notice tells what is being downloaded; it goes when nothing is. */
export async function updateTorrentDownloadNotice(tasks: readonly TorrentDownloadTask[]): Promise<void> {
  const active = tasks.filter(isActive);
  // Counts every active task, also those beyond the lines shown.
  const speed = active.reduce((sum, { downloadSpeedBytes }) => sum + downloadSpeedBytes, 0);
  const notice = {
    active: active.length,
    completed: tasks.filter(({ state }) => state === "completed").length,
    speed: `${formatByteSize(speed)}/s`,
    lines: active.slice(0, mostLines).map((task) => `${(taskProgress(task) * 100).toFixed(1)}% · ${task.displayName}`),
  };
  try {
    await platform().channel(channelNames.player).invoke("updateTorrentDownloadService", notice);
  } catch (error) {
    log(`Unable to update torrent foreground service: ${errorText(error)}`);
  }
}
