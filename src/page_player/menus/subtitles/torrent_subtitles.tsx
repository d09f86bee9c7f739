/*
 * Lists the subtitle files of a torrent that are not ready yet, with their progress or failure.
 * The signal starts with what the streams know at the first render, and the listener then replaces
 * its content, so a file that becomes ready leaves the list.
 */
import { useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import { torrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import { isSubtitleReady, type TarvixTorrentSubtitle } from "../../../shared/torrent_status.ts";
import { ErrorIcon, ProgressRing, pick } from "../../../ui_kit/index.ts";

/** The subtitle files of a torrent that are still on their way; those that are there have become choices. */
export function TorrentSubtitles() {
  const subtitles = useSignal(torrentStreams()?.torrentSubtitles() ?? []);
  useEffect(() => {
    // Without streams nothing is listened to. Otherwise the result of listen is returned as the
    // effect's cleanup for unmounting.
    const streams = torrentStreams();
    return streams?.listen({
      onPeerStats() {},
      onDownloadStatus() {},
      onSubtitle() {
        // Copied because a signal ignores a value identical to its old one, so the same array
        // changed in place would not be drawn again.
        subtitles.value = [...streams.torrentSubtitles()];
      },
    });
  }, []);
  const awaited = subtitles.value.filter((subtitle) => !isSubtitleReady(subtitle));
  if (awaited.length === 0) return null;
  return (
    <ul class="torrent-subtitles">
      {awaited.map((subtitle) => (
        <li key={subtitle.fileIndex}>
          {subtitle.state === "failed" ? (
            <ErrorIcon size={22} aria-hidden="true" />
          ) : (
            <ProgressRing size={22} value={subtitle.progress > 0 ? subtitle.progress : null} label={subtitle.label} />
          )}
          <span class="torrent-subtitles__text">
            {subtitle.label}
            <small>{stateText(subtitle)}</small>
          </span>
          <span class="choice__badge">{subtitle.format.toUpperCase()}</span>
        </li>
      ))}
    </ul>
  );
}

function stateText({ state, progress }: TarvixTorrentSubtitle): string {
  switch (state) {
    case "downloading":
      // Progress is a fraction: 0.256 reads as 26%.
      return `${pick("Descargando", "Downloading")} ${Math.round(progress * 100)}%`;
    case "failed":
      return pick("No disponible", "Unavailable");
    default:
      return pick("En espera", "Waiting");
  }
}
