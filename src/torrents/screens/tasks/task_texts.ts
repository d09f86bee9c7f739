/*
 * Turns the state and figures of a torrent task into the icon, lines of text and progress that the
 * list shows. The looks of the states sit in one table, and the functions below read the task they
 * are given without changing it. Figures that are unknown or zero are mostly left out rather than
 * shown as 0.
 */
import { downloadWaits } from "../../../shared/downloads/download_wait.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import {
  CancelledIcon,
  CheckCircleIcon,
  DownloadDoneIcon,
  ErrorIcon,
  type Icon,
  PauseCircleIcon,
  pick,
  WaitingIcon,
} from "../../../ui_kit/index.ts";
import { taskProgress } from "../../engine/tasks/task_values.ts";
import type { TarvixTorrentDownloadTaskState, TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

/**
 * The label is a function so that pick runs when the text is needed, not once when the module
 * loads.
 */
interface StateLook {
  readonly icon: Icon;
  readonly label: () => string;
}

/**
 * The Record type demands an entry for each state, so a state added to the union won't compile
 * until it has a look here.
 */
const stateLooks: Readonly<Record<TarvixTorrentDownloadTaskState, StateLook>> = {
  queued: { icon: DownloadDoneIcon, label: () => pick("En cola", "Queued") },
  waitingForPlayer: { icon: WaitingIcon, label: () => pick(...downloadWaits.player) },
  waitingForConnection: { icon: WaitingIcon, label: () => pick(...downloadWaits.connection) },
  resolvingMetadata: { icon: DownloadDoneIcon, label: () => pick("Buscando metadatos", "Resolving metadata") },
  downloading: { icon: DownloadDoneIcon, label: () => pick("Descargando", "Downloading") },
  paused: { icon: PauseCircleIcon, label: () => pick("Pausado", "Paused") },
  completed: { icon: CheckCircleIcon, label: () => pick("Completado", "Completed") },
  failed: { icon: ErrorIcon, label: () => pick("Error", "Failed") },
  cancelled: { icon: CancelledIcon, label: () => pick("Cancelado", "Cancelled") },
};

export const stateIcon = (state: TarvixTorrentDownloadTaskState) => stateLooks[state].icon;
export const stateText = (state: TarvixTorrentDownloadTaskState) => stateLooks[state].label();

/** The state, how much has come, and how fast. */
export function statusLine({ state, downloadedBytes, totalBytes, downloadSpeedBytes }: TorrentDownloadTask): string {
  const size = totalBytes < 1 ? "" : ` / ${formatByteSize(totalBytes)}`;
  const speed = downloadSpeedBytes < 1 ? "" : ` · ${formatByteSize(downloadSpeedBytes)}/s`;
  // With total and speed both at 0 just the state and the bytes that have come remain, as in
  // "Queued · …"; the bytes are shown even when they are 0.
  return `${stateText(state)} · ${formatByteSize(downloadedBytes)}${size}${speed}`;
}

/** The files and those who have them. */
export function detailLine(files: number, task: TorrentDownloadTask): string {
  // The count comes from the caller, which may count fewer files than the torrent has. In English,
  // 3 files with 2 seeders, no leechers and 5 known peers give "3 files · 2 seeders · 5 peers".
  const parts = [files === 1 ? pick("1 archivo", "1 file") : `${files} ${pick("archivos", "files")}`];
  if (task.connectedSeeders > 0) parts.push(`${task.connectedSeeders} seeders`);
  if (task.connectedLeechers > 0) parts.push(`${task.connectedLeechers} leechers`);
  if (task.knownPeers > 0) parts.push(`${task.knownPeers} peers`);
  return parts.join(" · ");
}

/** 0 to 1; null while the size isn't known. */
export function shownProgress(task: TorrentDownloadTask): number | null {
  // Tested before the size, so a completed task shows a full bar even if its total is 0.
  if (task.state === "completed") return 1;
  // Also keeps taskProgress from being asked about a total below 1.
  return task.totalBytes < 1 ? null : taskProgress(task);
}
