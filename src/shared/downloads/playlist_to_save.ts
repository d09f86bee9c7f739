import { countHlsLines } from "../hls/hls_lines.ts";
import { type HlsPlaylist, readHls } from "../hls/read_hls.ts";
import { DownloadFault } from "./download_faults.ts";

export const mostPlaylistLines = 500_000;

/** A media playlist of which everything can be fetched and joined to a file, once it has ended. */
export function playlistToSave(address: string, text: string): HlsPlaylist {
  if (countHlsLines(text) > mostPlaylistLines) throw new DownloadFault("too_long");
  const playlist = readHls(text, address);
  const { segments, isEncrypted } = playlist;
  if (isEncrypted) throw new DownloadFault("encrypted");
  if (segments.length === 0) throw new DownloadFault("no_segments");
  if (segments.some(({ url, beginning }) => url === null || beginning?.url === null)) {
    throw new DownloadFault("no_segments", "a segment has no address on the web");
  }
  return playlist;
}
