import { platform } from "../../../platform/index.ts";
import { isHls } from "../../../shared/hls/hls_lines.ts";
import { createLimitedFetch, type FetchedResource } from "../analysis/fetch_limited.ts";
import type { MediaAnalysis, MediaTrack } from "../analysis/media_analysis.ts";
import { expectedByRate, summarizeHlsMediaPlaylist } from "../plan/hls_plan.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";

/**
 * In seconds; null when nothing tells. What can't be saved, such as a live stream, fails with an
 * `UnsupportedMediaSourceException`. Of HLS that stands in the playlists of the qualities.
 */
export async function lengthOfFilm(
  { kind, durationSeconds, headers, manifest, source }: MediaAnalysis,
  video: MediaTrack,
): Promise<number | null> {
  if (kind === "dash" && manifest) {
    // Its parser is loaded only when it is needed
    const { readWholeDash } = await import("../plan/dash_plan.ts");
    readWholeDash(manifest, source);
  }
  if (kind !== "hls") return durationSeconds;
  const isKnown = manifest !== null && video.url === source;
  const found = isKnown ? { url: source, text: manifest, overLimit: false } : await playlistAt(video.url, headers);
  if (!found || found.overLimit || !isHls(found.text)) return null;
  const playlist = summarizeHlsMediaPlaylist(found.url, found.text, "ts");
  if (!playlist.hasEnded) throw UnsupportedMediaSourceException.for("live");
  return playlist.durationSeconds;
}

/** Null: what can't be reached now may be there when the download begins. */
function playlistAt(url: string, headers: MediaAnalysis["headers"]): Promise<FetchedResource | null> {
  const fetchLimited = createLimitedFetch(platform().createHttpClient(), {
    connectTimeoutMs: 15_000,
    receiveTimeoutMs: 30_000,
  });
  return fetchLimited(url, headers).catch(() => null);
}

/** In bytes; null when unknown. */
export function sizeOfChoice(
  analysis: MediaAnalysis,
  { video, audio, seconds }: { video: MediaTrack; audio: readonly MediaTrack[]; seconds: number | null },
): { readonly bytes: number; readonly isExact: boolean } | null {
  if (analysis.kind === "progressive")
    return analysis.contentLength ? { bytes: analysis.contentLength, isExact: true } : null;
  // A rate of HLS counts the sounds that go with the video
  const bytes = video.bandwidth ? expectedByRate(seconds ?? 0, video, analysis.kind === "hls" ? [] : audio) : 0;
  return bytes > 0 ? { bytes, isExact: false } : null;
}
