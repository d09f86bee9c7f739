/*
 * Puts a line about peers and download progress under the title while a torrent plays. The text is
 * computed from the controller's signals, and null anywhere on the way means that no line is
 * drawn.
 */
import { useComputed } from "@preact/signals";
import { type ShownDownload, torrentDownloadText, torrentPeersText } from "../../player_kit/controls/torrent_texts.ts";
import { isTorrent } from "../../player_kit/sources/data_source.ts";
import { torrentQueue } from "../../player_kit/torrents/torrent_streams.ts";
import { PeopleIcon } from "../../ui_kit/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import "./torrent_status_line.css";

/** Who shares the torrent that plays, and how far its copy on the device is. */
export function TorrentStatusLine({ controller }: { readonly controller: TarvixController }) {
  // Signals read inside are tracked by the computed value, so the component draws again only when
  // the text itself changes.
  const text = useComputed(() => torrentStatusText(controller)).value;
  if (text === null) return null;
  return (
    <p class="torrent-status-line">
      <PeopleIcon size={14} aria-hidden="true" />
      <span>{text}</span>
    </p>
  );
}

function torrentStatusText({ state }: TarvixController): string | null {
  const source = state.dataSource.value;
  if (!source || !isTorrent(source) || !source.torrentConfiguration.showProgress) return null;
  if (!state.initializedPosted.value) return null;
  const peers = state.torrentPeerStats.value;
  const download = downloadOf(source.url, state.torrentDownloadStatus.value);
  // Uses || so that a total of 0 also falls through: metadata with 0 and a download of 700 bytes
  // give 700.
  const size = state.torrentMetadata.value?.totalSize || download?.totalBytes || 0;
  if (!peers && size === 0) return null;
  // With a known size but no peer figures yet, the line shows zero peers rather than staying away.
  const counts = peers ?? { connectedSeeders: 0, connectedLeechers: 0 };
  return torrentPeersText(counts, size) + (download ? torrentDownloadText(download) : "");
}

/** The queue of downloads knows best. */
function downloadOf(url: string, status: (ShownDownload & { readonly sourceUrl: string }) | null) {
  const queued = torrentQueue()?.progressForSource(url);
  // A queue entry whose size is still 0 is passed over in favour of the reported status.
  if (queued && queued.totalBytes > 0) return { ...queued, state: queued.isComplete ? "complete" : "downloading" };
  // The status may belong to another source, so it counts only if its address matches.
  return status?.sourceUrl === url ? status : null;
}
