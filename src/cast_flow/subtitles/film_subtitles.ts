/*
 * Builds the receiver's subtitle tracks from two places: the sources that came with opened
 * content, and the files of a running torrent. Inline text is first written to a file so that it
 * has an address, while listed addresses are used once they parse. The torrent side looks at the
 * stream's state again and again for a limited time, then takes what is ready.
 */
import type { CastSubtitleTrack } from "../../cast/models/cast_media_request.ts";
import type { TarvixSubtitlesSource } from "../../player_kit/sources/subtitle_source.ts";
import { torrentStreams } from "../../player_kit/torrents/torrent_streams.ts";
import { isSubtitleReady } from "../../shared/torrent_status.ts";
import { parseMediaUri } from "../media/media_uri.ts";
import { castSubtitleFromTorrent, subtitleFormatOf, subtitleNumber } from "../media/subtitle_tracks.ts";
import { writeCastSubtitle } from "./subtitle_files.ts";

const longestWaitMs = 3000;
const lookEveryMs = 100;

/** Those that came with opened content, as far as a receiver can show them. */
export async function prepareCastSubtitles(
  sources: readonly TarvixSubtitlesSource[] | null,
): Promise<readonly CastSubtitleTrack[]> {
  const tracks: CastSubtitleTrack[] = [];
  for (const [index, source] of (sources ?? []).entries()) {
    if (source.type === "none" || source.bitmap) continue;
    // Numbered by place in the whole list, skipped sources included: an unnamed second source is
    // number 2 even if the first was left out.
    const label = source.name?.trim() || subtitleNumber(index + 1);
    const url = await addressOf(source, label);
    if (url === null) continue;
    const format = subtitleFormatOf(url, source.codec);
    tracks.push({
      url,
      label,
      language: source.language?.trim() || "und",
      mimeType: format === "srt" ? "application/x-subrip" : format === "vtt" ? "text/vtt" : "text/x-ssa",
      isDefault: source.selectedByDefault,
    });
  }
  return tracks;
}

async function addressOf({ content, urls, codec }: TarvixSubtitlesSource, label: string): Promise<string | null> {
  const text = content?.trim();
  // Inline text wins over addresses. Its format has to come from the label and the codec, as there
  // is no address yet.
  if (text) return writeCastSubtitle("open", subtitleFormatOf(label, codec), text);
  for (const url of urls ?? []) {
    const address = url.trim() === "" ? null : parseMediaUri(url.trim());
    if (address) return address.href;
  }
  return null;
}

/** Of the torrent that is streamed, those of other videos last. Waits a little for those of the film. */
export async function collectPlayerSubtitles(): Promise<readonly CastSubtitleTrack[]> {
  const found = () => torrentStreams()?.torrentSubtitles() ?? [];
  const isAwaited = () => {
    const own = found().filter(({ isOfOtherVideo }) => !isOfOtherVideo);
    // An empty list counts as waiting too. A subtitle of another video that is still downloading
    // doesn't hold things up once something is found.
    return found().length === 0 || own.some(({ state }) => state === "detected" || state === "downloading");
  };
  const end = Date.now() + longestWaitMs;
  // Also ends when the stream goes away. 3000 ms at 100 ms each makes about 30 looks at most.
  while (torrentStreams() && isAwaited() && Date.now() < end) await new Promise((go) => setTimeout(go, lookEveryMs));
  const ready = found().filter(isSubtitleReady);
  // False counts as 0 and true as 1, so the film's own come first; the sort is stable and keeps
  // the order within both groups.
  return ready.sort((a, b) => Number(a.isOfOtherVideo) - Number(b.isOfOtherVideo)).map(castSubtitleFromTorrent);
}
