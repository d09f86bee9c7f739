import { downloadManifest, largestManifest } from "../../../player_kit/manifest/download_manifest.ts";
import { parseManifest } from "../../../player_kit/manifest/parse_manifest.ts";
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import type { ManifestAudioTrack, ManifestData, ManifestSubtitle } from "../../../player_kit/sources/film_tracks.ts";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { closestTrack } from "../../../player_kit/tracks/closest_track.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { ControllerState } from "../state/controller_state.ts";

/** The film waits for its list of subtitles, but not for those of a server that doesn't answer. */
const subtitleLimitMs = 6000;

/** HLS or DASH, as far as its address or its hint tells. */
export function isAdaptiveSource({ url, videoFormat }: Pick<TarvixDataSource, "url" | "videoFormat">): boolean {
  return url.includes("m3u8") || url.includes("mpd") || videoFormat === "hls" || videoFormat === "dash";
}

/**
 * Fills the menus with what the manifest offers. Never fails: without a manifest the film plays with empty menus. Ends at
 * once when another source is opened.
 */
export async function setupAdaptiveSource(state: ControllerState, source: TarvixDataSource): Promise<void> {
  const generation = state.sourceGeneration;
  const overtaken = new AbortController();
  const stopWatching = state.dataSource.subscribe((current) => {
    if (current !== source) overtaken.abort();
  });
  try {
    const data = await readManifest(source, overtaken.signal);
    if (data && state.isCurrent(generation)) offer(state, source, data);
  } catch (error) {
    log(`Unable to read the manifest: ${errorText(error)}`);
  } finally {
    stopWatching();
  }
}

async function readManifest(source: TarvixDataSource, signal: AbortSignal): Promise<ManifestData | null> {
  const { url, headers, manifestContent, manifestUrl } = source;
  const text = manifestContent ?? (await downloadManifest(url, headers, signal));
  if (text === null) return null;
  if (text.length > largestManifest) throw new RangeError("it is too long");
  const inTime = AbortSignal.any([signal, AbortSignal.timeout(subtitleLimitMs)]);
  return parseManifest(text, manifestUrl ?? url, { download: (address) => downloadManifest(address, headers, inTime) });
}

function offer(state: ControllerState, source: TarvixDataSource, data: ManifestData): void {
  state.videoTracks.value = data.videoTracks;
  if (source.useManifestVideoTracks) state.qualityTracks.value = data.videoTracks;
  if (source.useManifestSubtitles) {
    const subtitles = data.subtitles.map((subtitle) => subtitleSourceOf(subtitle, source));
    state.subtitleSources.value = [...state.subtitleSources.peek(), ...subtitles];
  }
  if (source.useManifestAudioTracks) offerAudio(state, data.audioTracks);
}

/** The engine is told once it has the film. */
function offerAudio(state: ControllerState, tracks: readonly ManifestAudioTrack[]): void {
  state.manifestAudioTracks.value = tracks;
  if (tracks.length === 0) return;
  const wanted = state.pendingAudioSelection;
  state.pendingAudioSelection = null;
  state.selectedAudioTrack.value = (wanted && closestTrack(tracks, wanted)) ?? null;
}

function subtitleSourceOf(subtitle: ManifestSubtitle, { headers }: TarvixDataSource): TarvixSubtitlesSource {
  return createSubtitlesSource({
    type: "network",
    name: subtitle.name,
    language: subtitle.language,
    forced: subtitle.isForced,
    urls: subtitle.addresses,
    selectedByDefault: subtitle.isDefault,
    headers,
    // Streams come in pieces of no other text
    codec: subtitle.isSegmented ? "vtt" : null,
    segmented: subtitle.isSegmented,
    segmentDurationMs: subtitle.targetDurationMs,
    segments: subtitle.segments,
  });
}
