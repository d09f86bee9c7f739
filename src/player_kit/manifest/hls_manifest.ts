/*
 * Turns an HLS master playlist into lists of video tracks, sounds and subtitles, and downloads the
 * playlist of each subtitle to learn its segments. A playlist without variants gives what was
 * remembered under its address, else empty lists. The remembered results live in one map that all
 * calls share, from which the address that was unused for longest is dropped first.
 */
import { countHlsLines, isHls } from "../../shared/hls/hls_lines.ts";
import {
  type HlsPlaylist,
  type HlsRendition,
  type HlsVariant,
  isHlsMaster,
  readHls,
} from "../../shared/hls/read_hls.ts";
import { log } from "../../shared/log.ts";
import {
  automaticTrack,
  type ManifestData,
  type ManifestSubtitle,
  type ManifestVideoTrack,
  mostTracks,
} from "../sources/film_tracks.ts";

/** How further playlists of a stream are had; null for one that can't be. */
export interface ManifestRequests {
  readonly download: (address: string) => Promise<string | null>;
}

const mostRemembered = 16;
const mostAtOnce = 6;
/** Of all subtitles together: thirty languages of a long film. */
const mostSubtitleLines = 500_000;

/** The latest last. */
const remembered = new Map<string, ManifestData>();

/** What was found before under an address holds when it now leads to one rendition of the same stream. */
export async function parseHlsManifest(
  text: string,
  address: string,
  requests: ManifestRequests,
): Promise<ManifestData> {
  const previous = remembered.get(address);
  // Puts the address last again, so that one still in use isn't the next to be dropped.
  if (previous) remember(address, previous);
  const playlist = readHls(text, address);
  if (playlist.variants.length === 0) return previous ?? { videoTracks: [], subtitles: [], audioTracks: [] };
  // Repeats go first, so they don't use up the limit, which sounds and subtitles share.
  const renditions = eachOnce(playlist.renditions).slice(0, mostTracks);
  const data = {
    videoTracks: videoTracksOf(playlist.variants.slice(0, mostTracks)),
    subtitles: await loadSubtitlePlaylists(renditions, requests),
    audioTracks: renditions
      .filter(({ type }) => type === "AUDIO")
      .map(({ name, language }, index) => ({ index, label: name, language })),
  };
  // The automatic track comes first in the list, so more than one means that there is a real
  // variant beside it.
  if (data.videoTracks.length > 1) remember(address, data);
  return data;
}

/** A stream may have the same sounds and subtitles once for each quality. */
function eachOnce(renditions: readonly HlsRendition[]): HlsRendition[] {
  const nameOf = ({ type, name, language, characteristics, isForced }: HlsRendition) =>
    JSON.stringify([type, name, language, characteristics, isForced]);
  // Groups keep the order in which their first member came, and none is empty. The url isn't
  // compared: the first rendition's address stands for all its repeats.
  return [...Map.groupBy(renditions, nameOf).values()].map(([first]) => first!);
}

function remember(address: string, data: ManifestData): void {
  // Setting a key that a `Map` already has would leave it at its old place. Deleting it first
  // makes it the latest, so the first key is the oldest one when a seventeenth address comes in.
  remembered.delete(address);
  remembered.set(address, data);
  if (remembered.size > mostRemembered) remembered.delete(remembered.keys().next().value!);
}

function videoTracksOf(variants: readonly HlsVariant[]): ManifestVideoTrack[] {
  const tracks = variants.map(({ width, height, bandwidth }) => ({
    ...automaticTrack,
    width,
    height,
    bitrate: bandwidth,
  }));
  return tracks.length > 0 ? [automaticTrack, ...tracks] : [];
}

/** In the order of the stream, without those that can't be had. */
async function loadSubtitlePlaylists(
  renditions: readonly HlsRendition[],
  { download }: ManifestRequests,
): Promise<ManifestSubtitle[]> {
  const found: (ManifestSubtitle | undefined)[] = [];
  // One iterator for all the workers below: each takes the next rendition from it, so none is
  // downloaded twice.
  const waiting = renditions.filter(({ type }) => type === "SUBTITLES").entries();
  let room = mostSubtitleLines;
  const loadNext = async () => {
    for (const [place, rendition] of waiting) {
      const text = rendition.url ? await download(rendition.url) : null;
      if (!rendition.url || text === null) continue;
      const lines = countHlsLines(text);
      // Nothing is awaited from here until `room` is lowered, so two workers can't claim the same
      // lines. With 300,000 lines used, a playlist of 250,000 is passed over, yet a later one of
      // 100,000 still fits.
      const playlist = isHls(text) && lines <= room ? readHls(text, rendition.url) : null;
      // The engine has what isn't plain text
      if (playlist?.segments.some(({ beginning, encryption }) => beginning || encryption)) continue;
      if (playlist && !isHlsMaster(playlist)) {
        room -= lines;
        // Downloads end in no fixed order; the place restores that of the stream. Places left
        // empty are filtered out at the end.
        found[place] = subtitleOf(rendition, playlist);
      } else log("Failed to process subtitles playlist: it lists no segments, or too many");
    }
  };
  await Promise.all(Array.from({ length: mostAtOnce }, loadNext));
  return found.filter((subtitle) => subtitle !== undefined);
}

function subtitleOf({ name, language, isDefault, isForced }: HlsRendition, playlist: HlsPlaylist): ManifestSubtitle {
  let end = 0;
  const segments = playlist.segments.flatMap(({ url, durationSeconds }) => {
    const start = end;
    end += durationSeconds * 1000;
    // A segment without an address is left out but still moves the clock. If the second of three
    // segments of 4 seconds has none, the others run from 0 to 4000 and from 8000 to 12,000.
    return url ? [{ start, end, address: url }] : [];
  });
  // A single segment is a whole file: it is given by its address alone, with an empty segment
  // list.
  const isSegmented = segments.length > 1;
  return {
    name: name ?? "",
    language,
    isForced,
    addresses: segments.map(({ address }) => address),
    isSegmented,
    targetDurationMs: playlist.targetDurationSeconds * 1000,
    segments: isSegmented ? segments : [],
    isDefault,
  };
}
