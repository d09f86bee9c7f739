/*
 * Sums up a download above the tabs: name, progress line, state, sizes, peers and speed, all
 * computed from the task at each draw. The state also goes into a data attribute for the style
 * sheets.
 */
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { ProgressLine, pick } from "../../../ui_kit/index.ts";
import { taskProgress } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { stateText } from "../tasks/task_texts.ts";
import "../../../ui_kit/cards/download_card.css";
import "./status_header.css";

export function StatusHeader({ task }: { readonly task: TorrentDownloadTask }) {
  const { state, downloadedBytes, totalBytes, downloadSpeedBytes } = task;
  const progress = taskProgress(task);
  const size = `${formatByteSize(downloadedBytes)} / ${formatByteSize(totalBytes)}`;
  const peers = `${task.connectedSeeders} seeders · ${task.connectedLeechers} leechers · ${task.knownPeers} peers`;
  // While the total is below one byte there is no share to show, so the line gets null instead of
  // a number. The text still prints the percentage, with one decimal: 0.4567 reads 45.7%.
  return (
    <header class="task-header download-state" data-state={state}>
      <h2>{task.displayName}</h2>
      <ProgressLine value={totalBytes < 1 ? null : progress} label={pick("Descargado", "Downloaded")} />
      <p class="task-header__status">{`${stateText(state)} · ${(progress * 100).toFixed(1)}% · ${size}`}</p>
      <p>{`${peers} · ${formatByteSize(downloadSpeedBytes)}/s`}</p>
    </header>
  );
}
