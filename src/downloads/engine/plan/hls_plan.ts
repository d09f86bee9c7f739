import { DownloadFault } from "../../../shared/downloads/download_faults.ts";
import {
  type MediaDownloadResource,
  type NativeMediaDownloadTask,
  wholeFile,
} from "../../../shared/downloads/download_task.ts";
import { playlistToSave } from "../../../shared/downloads/playlist_to_save.ts";
import { isHls } from "../../../shared/hls/hls_lines.ts";
import type { HlsSegment } from "../../../shared/hls/read_hls.ts";
import { log } from "../../../shared/log.ts";
import { probedFileExtension } from "../../../shared/probed_file_extension.ts";
import { bytesOf, normaliseBandwidth } from "../analysis/bit_rates.ts";
import type { FetchLimited } from "../analysis/fetch_limited.ts";
import type { MediaAnalysis, MediaTrack } from "../analysis/media_analysis.ts";
import { type MediaTrackSelection, selectTracks, selectVideoTrack } from "../analysis/media_selection.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { filmFileName, joinedFileExtension } from "./file_names.ts";
import { PlanFolder, sidecarName } from "./plan_folder.ts";
import { newTask, type PlanRequest, planSizesAreExact } from "./plan_request.ts";
import { namesOfSoundInside, namesOfTrack } from "./track_names.ts";

const usualAudioRate = 128_000;

/** The video and those of the chosen sounds that belong to it. */
export function chosenHlsTracks({ videoTracks, audioTracks }: MediaAnalysis, selection: MediaTrackSelection) {
  const video = selectVideoTrack(videoTracks, selection.videoId, selection.videoLabel);
  const audio = selectTracks(audioTracks, selection.audioIds, selection.audioLabels);
  return { video, audio: audio.filter(({ groupId }) => !video.groupId || groupId === video.groupId) };
}

export async function buildHlsPlan(request: PlanRequest, fetchLimited: FetchLimited): Promise<NativeMediaDownloadTask> {
  const { analysis, selection, workFolder } = request;
  const { video, audio } = chosenHlsTracks(analysis, selection);
  const subtitles = selectTracks(analysis.subtitleTracks, selection.subtitleIds, selection.subtitleLabels);
  const folder = new PlanFolder(workFolder);
  const build = (name: string, track: MediaTrack, about: TrackUse) =>
    buildTrackResource(folder, name, track, about, () => fetchLimited(track.url, analysis.headers));

  const videoUse: TrackUse =
    audio.length > 0
      ? { role: "video", selector: "video" }
      : { role: "video", selector: "all", names: namesOfSoundInside(analysis, video) };
  const resources = [await build("video", video, videoUse)];
  for (const [index, track] of audio.entries()) {
    resources.push(
      await build(`audio_${index}`, track, { role: "audio", selector: "audio", names: namesOfTrack(track) }),
    );
  }
  const estimated = resources.reduce((sum, { estimatedBytes }) => sum + estimatedBytes, 0);
  const videoExtension = resources[0]!.fileName.split(".").at(-1)!.toLowerCase();
  const mux = audio.length > 0 || !/^(mp4|m4v)$/.test(videoExtension);
  for (const track of subtitles) {
    const isPlaylist = !track.external && /\.m3u8$/i.test(URL.parse(track.url)?.pathname ?? "");
    const use = { role: "subtitle", selector: "none" } as const;
    resources.push(isPlaylist ? await build(sidecarName(track.label), track, use) : folder.sidecar(track));
  }
  const outputFileName = `${filmFileName(analysis.title)}.${mux ? "mp4" : videoExtension}`;
  return newTask(request, {
    outputPath: mux ? folder.outputPath(outputFileName) : resources[0]!.path,
    outputFileName,
    resources,
    mux,
    expectedBytes: estimated || expectedByRate(analysis.durationSeconds ?? 0, video, audio),
    expectedBytesExact: planSizesAreExact(resources),
  });
}

export function expectedByRate(durationSeconds: number, video: MediaTrack, audio: readonly MediaTrack[]): number {
  const rates = audio.map(({ bandwidth }) => normaliseBandwidth(bandwidth) ?? usualAudioRate);
  return [normaliseBandwidth(video.bandwidth) ?? 0, ...rates]
    .map((rate) => bytesOf(durationSeconds, rate))
    .reduce((sum, bytes) => sum + bytes, 0);
}

type TrackUse = Pick<MediaDownloadResource, "role" | "selector"> & Partial<Pick<MediaDownloadResource, "names">>;

/** A track is a playlist of its own, or simply a file. */
async function buildTrackResource(
  folder: PlanFolder,
  name: string,
  track: MediaTrack,
  use: TrackUse,
  fetch: () => ReturnType<FetchLimited>,
): Promise<MediaDownloadResource> {
  const { url, contentType, bytes, text, overLimit } = await fetch();
  if (!overLimit && isHls(text)) {
    const { extension, durationSeconds, segmentCount, hasEnded } = summarizeHlsMediaPlaylist(url, text, "ts");
    if (!hasEnded) throw UnsupportedMediaSourceException.for("live");
    log(`[MediaDownload] HLS listo: chars=${text.length}, recursos=${segmentCount}, rol=${use.role}`);
    const rate = normaliseBandwidth(track.bandwidth) ?? (use.role === "audio" ? usualAudioRate : 0);
    const estimatedBytes = bytesOf(durationSeconds, rate);
    return folder.resource(name, extension, { ...use, hlsPlaylistUrl: url, hlsManifest: text, estimatedBytes });
  }
  const extension = probedFileExtension({ url, contentType, bytes }, use.role === "audio" ? "m4a" : "mp4");
  if (extension && use.role !== "subtitle") {
    return folder.resource(name, extension, { ...use, sources: [wholeFile(track.url)] });
  }
  if (overLimit) {
    throw new UnsupportedMediaSourceException(
      `${track.label} excede el límite seguro de un manifiesto HLS.`,
      `${track.label} is beyond the safe size of an HLS manifest.`,
    );
  }
  throw new UnsupportedMediaSourceException(
    `${track.label} no devolvió una lista HLS válida.`,
    `${track.label} did not give a valid HLS playlist.`,
  );
}

export interface HlsMediaSummary {
  readonly durationSeconds: number;
  /** Of the file that is joined. */
  readonly extension: string;
  readonly segmentCount: number;
  /** False while more may follow. */
  readonly hasEnded: boolean;
}

export function summarizeHlsMediaPlaylist(address: string, text: string, fallback: string): HlsMediaSummary {
  try {
    const { segments, durationSeconds, hasEnded } = playlistToSave(address, text);
    const { url, beginning } = segments[0]!;
    const extension = beginning ? joinedFileExtension(beginning.url!, "mp4") : joinedFileExtension(url!, fallback);
    const isNewBeginning = (segment: HlsSegment, place: number) =>
      segment.beginning !== null && segment.beginning !== segments[place - 1]?.beginning;
    const segmentCount = segments.length + segments.filter(isNewBeginning).length;
    return { durationSeconds, extension, segmentCount, hasEnded };
  } catch (error) {
    throw error instanceof DownloadFault ? UnsupportedMediaSourceException.for(error.code) : error;
  }
}
