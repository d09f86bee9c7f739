/*
 * Turns the core's torrent signals into the application's own status objects. Counts and sizes
 * pass through `Number`, which is exact up to 2^53 - 1, states through the shared lookups, and
 * shares of progress through one clamp.
 */
import type { FromCore } from "../../shared/messages/index.ts";
import {
  type TarvixTorrentMetadata,
  type TarvixTorrentPeerStats,
  type TarvixTorrentProgress,
  type TarvixTorrentSubtitle,
  torrentProgressStateOf,
  torrentSubtitleStateOf,
} from "../../shared/torrent_status.ts";

/** What the native engine reports, as the application knows it. */

export function torrentPeerStats(status: FromCore["TorrentStatusSignal"]): TarvixTorrentPeerStats {
  return {
    connectedSeeders: Number(status.connectedSeeders),
    connectedLeechers: Number(status.connectedLeechers),
    knownPeers: Number(status.knownPeers),
    downloadSpeedBytes: Number(status.downloadSpeed),
  };
}

/**
 * The buffer size isn't taken from the signal, so the caller has to supply it.
 */
export function torrentProgress(
  status: FromCore["TorrentStatusSignal"],
  initialBufferBytes: number,
): TarvixTorrentProgress {
  return {
    ...torrentPeerStats(status),
    state: torrentProgressStateOf(status.state),
    progress: toShare(status.progress),
    initialBufferBytes,
    fileName: status.fileName,
  };
}

export function torrentMetadata({ name, totalSize, files }: FromCore["TorrentMetadataSignal"]): TarvixTorrentMetadata {
  return { name, totalSize: Number(totalSize), files: files.map((file) => ({ ...file, length: Number(file.length) })) };
}

/**
 * The signal says nothing of how the subtitle stands to the video, so both flags start as false
 * and the label is the plain name; `placeSubtitles` works out these same three fields.
 */
export function torrentSubtitle(subtitle: FromCore["TorrentSubtitleSignal"]): TarvixTorrentSubtitle {
  const { fileIndex, name, language, format, path, state, progress } = subtitle;
  return {
    fileIndex,
    label: name,
    language,
    format,
    path,
    state: torrentSubtitleStateOf(state),
    progress: toShare(progress),
    isOfOtherVideo: false,
    isDefault: false,
  };
}

/**
 * Keeps a share within 0 to 1: 1.2 becomes 1, -0.5 becomes 0, and NaN becomes 0 through `||`,
 * since `Math.min` and `Math.max` would pass it on.
 */
function toShare(value: number): number {
  return Math.min(1, Math.max(0, value || 0));
}
