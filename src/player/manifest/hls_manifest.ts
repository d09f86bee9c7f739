/*
 * Turns the text of an HLS master playlist into lists of picture, subtitle and sound tracks.
 * Pictures and sounds come from that text alone, while subtitles need further downloads, done by a
 * few loaders that share one queue and one allowance of segments. Results that offer a choice of
 * pictures stay in a small map under their address, so that a later text there which is no master
 * playlist still yields them.
 */
import { log } from "../../shared/log.ts";
import { webAddress } from "../../shared/web_address.ts";
import {
  type HlsRendition,
  type HlsVariant,
  isHlsMaster,
  isHlsMedia,
  readMasterPlaylist,
  readMediaPlaylist,
} from "./hls_playlist.ts";
import { automaticTrack, type ManifestData, type ManifestSubtitle, type ManifestVideoTrack } from "./tracks.ts";

/** How further playlists of a stream are had; null for one that can't be. */
export interface ManifestRequests {
  /**
   * Null costs the stream just that one subtitle, whereas a rejection passes through the loaders
   * and makes parseHlsManifest reject as a whole.
   */
  readonly download: (address: string) => Promise<string | null>;
}

const mostRemembered = 16;
const mostAtOnce = 6;
/** Of all subtitles together: thirty languages of a long film. */
const mostSegments = 200_000;

/** The latest last. */
const remembered = new Map<string, ManifestData>();

/** What was found before under an address holds when it now leads to one rendition of the same stream. */
export async function parseHlsManifest(
  text: string,
  address: string,
  requests: ManifestRequests,
): Promise<ManifestData> {
  const previous = remembered.get(address);
  // Storing it again moves it to the end of the map, so that an address still in use isn't the
  // next to be dropped.
  if (previous) remember(address, previous);
  if (!isHlsMaster(text)) return previous ?? { videoTracks: [], subtitles: [], audioTracks: [] };
  const { variants, renditions } = readMasterPlaylist(text);
  const data = {
    videoTracks: videoTracksOf(variants),
    subtitles: await loadSubtitlePlaylists(renditions, address, requests),
    audioTracks: renditions
      .filter(({ type }) => type === "AUDIO")
      .map(({ name, language }, index) => ({ index, label: name, language })),
  };
  // The list is either empty or holds the automatic track and at least one variant, so a stream
  // without variants isn't kept and leaves an earlier entry alone.
  if (data.videoTracks.length > 1) remember(address, data);
  return data;
}

/**
 * A Map keeps a key's first place when it is set again, hence the delete beforehand. The first key
 * is then the one unused for longest, and goes when a seventeenth address comes in.
 */
function remember(address: string, data: ManifestData): void {
  remembered.delete(address);
  remembered.set(address, data);
  if (remembered.size > mostRemembered) remembered.delete(remembered.keys().next().value!);
}

function videoTracksOf(variants: readonly HlsVariant[]): ManifestVideoTrack[] {
  const tracks = variants.map((variant) => ({ ...automaticTrack, ...variant }));
  return tracks.length > 0 ? [automaticTrack, ...tracks] : [];
}

/** In the order of the stream, without those that can't be had. */
async function loadSubtitlePlaylists(
  renditions: readonly HlsRendition[],
  base: string,
  { download }: ManifestRequests,
): Promise<ManifestSubtitle[]> {
  const found: (ManifestSubtitle | undefined)[] = [];
  // All loaders draw from this one iterator, so each rendition is handed out once, together with
  // its place among the subtitles.
  const waiting = renditions.filter(({ type }) => type === "SUBTITLES").entries();
  let room = mostSegments;
  const loadNext = async () => {
    for (const [place, rendition] of waiting) {
      const address = rendition.uri && webAddress(rendition.uri, base)?.href;
      const text = address ? await download(address) : null;
      if (!address || text === null) continue;
      // Nothing is awaited between reading `room` and lowering it, so two loaders can't spend the
      // same allowance. After a subtitle of 1,500 segments, 198,500 are left for those that finish
      // later.
      const subtitle = subtitleOf(rendition, text, address, room);
      if (subtitle) room -= subtitle.addresses.length;
      found[place] = subtitle;
    }
  };
  await Promise.all(Array.from({ length: mostAtOnce }, loadNext));
  return found.filter((subtitle) => subtitle !== undefined);
}

function subtitleOf(
  { name, isDefault }: HlsRendition,
  text: string,
  address: string,
  room: number,
): ManifestSubtitle | undefined {
  const playlist = isHlsMedia(text) ? readMediaPlaylist(text, room) : null;
  if (!playlist) {
    log("Failed to process subtitles playlist: it lists no segments, or too many");
    return undefined;
  }
  let end = 0;
  // The clock runs on past a segment whose address can't be used, or later lines would show too
  // early. With three segments of 4000 ms and the second unusable, the others keep 0 to 4000 and
  // 8000 to 12000.
  const segments = playlist.segments.flatMap(({ uri, durationMs }) => {
    const start = end;
    end += durationMs;
    const segment = webAddress(uri, address)?.href;
    return segment ? [{ start, end, address: segment }] : [];
  });
  const isSegmented = segments.length > 1;
  return {
    name: name ?? "",
    addresses: segments.map((segment) => segment.address),
    isSegmented,
    targetDurationMs: playlist.targetDurationMs,
    segments: isSegmented ? segments : [],
    isDefault,
  };
}
