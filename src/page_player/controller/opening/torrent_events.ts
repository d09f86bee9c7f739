/*
 * Turns the torrent engine's reports into the controller's signals and into events, which share
 * the name `torrentProgress`. The payload keys differ from report to report, so a listener has to
 * go by the keys that it finds.
 */
import type {
  TarvixTorrentDownloadStatus,
  TarvixTorrentMetadata,
  TarvixTorrentPeerStats,
  TarvixTorrentProgress,
} from "../../../shared/torrent_status.ts";
import { progressFraction, torrentProgressToMap } from "../../../shared/torrent_status.ts";
import type { ControllerState } from "../state/controller_state.ts";

export function onTorrentProgress(state: ControllerState, progress: TarvixTorrentProgress): void {
  const { connectedSeeders, connectedLeechers, knownPeers } = progress;
  state.torrentProgress.value = progress;
  // The peers come along with the progress, but the speed is put at 0 until `onTorrentPeerStats`
  // replaces the whole value.
  state.torrentPeerStats.value = { connectedSeeders, connectedLeechers, knownPeers, downloadSpeedBytes: 0 };
  state.postEvent("torrentProgress", torrentProgressToMap(progress));
}

/**
 * Peers, metadata and download status keep their last values; the event goes out without data.
 */
export function clearTorrentProgress(state: ControllerState): void {
  state.torrentProgress.value = null;
  state.postEvent("torrentProgress");
}

export function onTorrentPeerStats(state: ControllerState, stats: TarvixTorrentPeerStats): void {
  const { connectedSeeders, connectedLeechers, knownPeers, downloadSpeedBytes } = stats;
  state.torrentPeerStats.value = stats;
  state.postEvent("torrentProgress", {
    connectedSeeders,
    connectedLeechers,
    connectedPeers: connectedSeeders + connectedLeechers,
    knownPeers,
    downloadSpeedBytes,
  });
}

export function onTorrentMetadata(state: ControllerState, metadata: TarvixTorrentMetadata): void {
  state.torrentMetadata.value = metadata;
  state.postEvent("torrentProgress", {
    torrentName: metadata.name,
    torrentTotalBytes: metadata.totalSize,
    torrentFileCount: metadata.files.length,
  });
}

/**
 * `downloadProgress` is worked out from the same status, while the signal keeps the status as it
 * came.
 */
export function onTorrentDownload(state: ControllerState, status: TarvixTorrentDownloadStatus): void {
  state.torrentDownloadStatus.value = status;
  state.postEvent("torrentProgress", {
    downloadState: status.state,
    downloadedBytes: status.downloadedBytes,
    downloadTotalBytes: status.totalBytes,
    downloadProgress: progressFraction(status),
  });
}
