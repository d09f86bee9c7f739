/*
 * Turns an HLS analysis and the user's selection into a download task. buildHlsPlan picks the
 * tracks with chosenHlsTracks, fetches them one after another and makes a resource of each: a
 * playlist is stored with its text and address, while other answers become plain files or are
 * refused. summarizeHlsMediaPlaylist reads the length, the file type and the number of segments
 * from a playlist. These lead to the file name, the estimated size and the decision whether the
 * parts must be merged into an MP4.
 */
import { DownloadFault } from "../../../shared/downloads/download_faults.ts";
import {
  isHlsResource,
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
import type { FetchedResource, FetchLimited } from "../analysis/fetch_limited.ts";
import type { MediaAnalysis, MediaTrack } from "../analysis/media_analysis.ts";
import { type MediaTrackSelection, selectTracks, selectVideoTrack } from "../analysis/media_selection.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { filmFileName, joinedFileExtension } from "./file_names.ts";
import { PlanFolder, sidecarName } from "./plan_folder.ts";
import { newTask, type PlanRequest, planSizesAreExact } from "./plan_request.ts";
import { namesOfSoundInside, namesOfTrack } from "./track_names.ts";

/**
 * Bits per second, for a sound whose own rate is missing or unusable: 100 seconds then count as
 * 1,600,000 bytes.
 */
const usualAudioRate = 128_000;

/**
 * The video, with its own sound when that is chosen or no other, and those of the other chosen sounds that belong to it.
 */
export function chosenHlsTracks({ videoTracks, audioTracks }: MediaAnalysis, selection: MediaTrackSelection) {
  const video = selectVideoTrack(videoTracks, selection.videoId, selection.videoLabel);
  // When the video names a group of sounds, chosen sounds of other groups are dropped. Without a
  // group the chosen ones all stay.
  const chosen = selectTracks(audioTracks, selection.audioIds, selection.audioLabels).filter(
    ({ groupId }) => !video.groupId || groupId === video.groupId,
  );
  // A sound without an address of its own lies inside the video, so there is nothing to fetch for
  // it.
  const audio = chosen.filter(({ url }) => url);
  // The sound inside the video is left out just when the chosen sounds are all files of their own.
  // With two chosen and one of them inside, audio has 1 entry and chosen has 2, so "all" keeps the
  // inner one; with none chosen it is "all" as well.
  const selector = audio.length > 0 && audio.length === chosen.length ? "video" : "all";
  return { video, selector, audio } as const;
}

export async function buildHlsPlan(request: PlanRequest, fetchLimited: FetchLimited): Promise<NativeMediaDownloadTask> {
  const { analysis, selection, workFolder } = request;
  const { video, selector, audio } = chosenHlsTracks(analysis, selection);
  const subtitles = selectTracks(analysis.subtitleTracks, selection.subtitleIds, selection.subtitleLabels);
  const folder = new PlanFolder(workFolder);
  const fetch = (track: MediaTrack) => fetchLimited(track.url, analysis.headers);

  // With the selector "video" the inner sound is dropped, so there is nothing to name.
  const names = selector === "all" ? namesOfSoundInside(analysis, video) : null;
  const film = trackResource(folder, video, await fetch(video), { name: "video", role: "video", selector, names });
  const sounds: MediaDownloadResource[] = [];
  for (const [index, track] of audio.entries()) {
    const use = { name: `audio_${index}`, role: "audio", selector: "audio", names: namesOfTrack(track) } as const;
    sounds.push(trackResource(folder, track, await fetch(track), use));
  }
  const texts: MediaDownloadResource[] = [];
  for (const track of subtitles.filter(({ external }) => !external)) {
    // The length of texts is the number of the next subtitle. The external ones are added after
    // the loop, so they don't shift it.
    texts.push(subtitleResource(folder, track, await fetch(track), texts.length));
  }
  texts.push(...subtitles.filter(({ external }) => external).map((track) => folder.sidecar(track)));

  const videoExtension = film.fileName.split(".").at(-1)!.toLowerCase();
  // Without merging, the film's own file is the result. That holds for a single MP4 or M4V with no
  // separate sounds, no subtitles to put inside and no breaks in its playlist; a film in "ts" is
  // merged and so ends as MP4.
  const mux =
    sounds.length > 0 ||
    texts.some(({ role }) => role === "muxSubtitle") ||
    !/^(mp4|m4v)$/.test(videoExtension) ||
    (isHlsResource(film) && playlistToSave(film.hlsPlaylistUrl, film.hlsManifest).hasBreaks);
  const outputFileName = `${filmFileName(analysis.title)}.${mux ? "mp4" : videoExtension}`;
  const resources = [film, ...sounds, ...texts];
  // Used below only if the film itself has an estimate; otherwise the sounds alone would pass for
  // the size of the whole. Subtitles are not counted.
  const estimated = [film, ...sounds].reduce((sum, { estimatedBytes }) => sum + estimatedBytes, 0);
  return newTask(request, {
    outputPath: mux ? folder.outputPath(outputFileName) : film.path,
    outputFileName,
    resources,
    mux,
    expectedBytes: film.estimatedBytes > 0 ? estimated : expectedByRate(analysis.durationSeconds ?? 0, video, audio),
    expectedBytesExact: planSizesAreExact(resources),
  });
}

/** 0 when the rate of the video is unknown: the sounds tell little about a film. */
export function expectedByRate(durationSeconds: number, video: MediaTrack, audio: readonly MediaTrack[]): number {
  const videoRate = normaliseBandwidth(video.bandwidth);
  if (videoRate === null) return 0;
  const rates = audio.map(({ bandwidth }) => normaliseBandwidth(bandwidth) ?? usualAudioRate);
  // Ten seconds of a video at 8,000,000 bits per second with one sound of unknown rate give
  // 10,000,000 + 160,000 bytes.
  return [videoRate, ...rates].reduce((sum, rate) => sum + bytesOf(durationSeconds, rate), 0);
}

/**
 * The name is without extension, and is taken apart from the rest because the folder gets it as an
 * argument of its own.
 */
type TrackUse = Pick<MediaDownloadResource, "role" | "selector" | "names"> & { readonly name: string };

/** A track is a playlist of its own, or simply a file. */
function trackResource(
  folder: PlanFolder,
  track: MediaTrack,
  found: FetchedResource,
  { name, ...use }: TrackUse,
): MediaDownloadResource {
  // The use of a video or sound does not depend on the extension found, so the callback ignores
  // it.
  if (isPlaylist(found)) return playlistResource(folder, track, found, "ts", () => ({ name, ...use }));
  const extension = probedFileExtension(found, use.role === "audio" ? "m4a" : "mp4");
  // The answer is neither a playlist nor a file whose type the probe could tell, so the track is
  // refused.
  if (!extension) throw noPlaylist(track, found);
  return folder.resource(name, extension, { ...use, sources: [wholeFile(track.url)] });
}

/** A file beside the film. Only what comes in pieces of MP4 goes into it: nothing reads that alone. */
function subtitleResource(
  folder: PlanFolder,
  track: MediaTrack,
  found: FetchedResource,
  number: number,
): MediaDownloadResource {
  if (isPlaylist(found)) {
    // What becomes of the subtitle depends on the type of its segments, which is known only after
    // the playlist has been summed up; hence a callback and not a fixed use.
    return playlistResource(folder, track, found, "vtt", (extension) =>
      extension === "mp4"
        ? { name: `subtitle_${number}`, role: "muxSubtitle", selector: "text", names: namesOfTrack(track) }
        : { name: sidecarName(track.label), role: "subtitle", selector: "none", names: null },
    );
  }
  // The address promised a playlist and the answer was not one. Without this check it would be
  // planned as a subtitle file.
  if (/\.m3u8$/i.test(URL.parse(track.url)?.pathname ?? "")) throw noPlaylist(track, found);
  return folder.sidecar(track);
}

/**
 * An answer over the limit does not count as a playlist, whatever its text says; noPlaylist can
 * then name the limit as the reason.
 */
function isPlaylist({ text, overLimit }: FetchedResource): boolean {
  return !overLimit && isHls(text);
}

function playlistResource(
  folder: PlanFolder,
  { bandwidth }: MediaTrack,
  { url, text }: FetchedResource,
  fallback: string,
  useOf: (extension: string) => TrackUse,
): MediaDownloadResource {
  const { extension, durationSeconds, segmentCount, hasEnded } = summarizeHlsMediaPlaylist(url, text, fallback);
  // A playlist without an end may still grow, so what is saved now could be a part of it.
  if (!hasEnded) throw UnsupportedMediaSourceException.for("live");
  const { name, ...use } = useOf(extension);
  log(`[MediaDownload] HLS listo: chars=${text.length}, recursos=${segmentCount}, rol=${use.role}`);
  // Without a usable rate, a video or subtitle gets the estimate 0, which buildHlsPlan takes as no
  // estimate at all.
  const rate = normaliseBandwidth(bandwidth) ?? (use.role === "audio" ? usualAudioRate : 0);
  const estimatedBytes = bytesOf(durationSeconds, rate);
  return folder.resource(name, extension, { ...use, hlsPlaylistUrl: url, hlsManifest: text, estimatedBytes });
}

function noPlaylist({ label }: MediaTrack, { overLimit }: FetchedResource): UnsupportedMediaSourceException {
  return overLimit
    ? new UnsupportedMediaSourceException(
        `${label} excede el límite seguro de un manifiesto HLS.`,
        `${label} is beyond the safe size of an HLS manifest.`,
      )
    : new UnsupportedMediaSourceException(
        `${label} no devolvió una lista HLS válida.`,
        `${label} did not give a valid HLS playlist.`,
      );
}

export interface HlsMediaSummary {
  readonly durationSeconds: number;
  /** Of the file that is joined. */
  readonly extension: string;
  /**
   * Segments plus the beginnings they need, as counted below.
   */
  readonly segmentCount: number;
  /** False while more may follow. */
  readonly hasEnded: boolean;
}

export function summarizeHlsMediaPlaylist(address: string, text: string, fallback: string): HlsMediaSummary {
  try {
    const { segments, durationSeconds, hasEnded } = playlistToSave(address, text);
    const { url, beginning } = segments[0]!;
    // With a beginning, its address decides and the fallback is "mp4". Without one, the first
    // segment stands for the whole file: "a.m4s?b.ts" gives "mp4", as the query is not looked at,
    // and "a.php" gives the fallback.
    const extension = beginning ? joinedFileExtension(beginning.url!, "mp4") : joinedFileExtension(url!, fallback);
    // A beginning is counted where it differs from that of the segment before, so a run of
    // segments sharing one adds 1: a single segment with a beginning makes 2. The comparison is by
    // identity, so segments that share a beginning must hold the same object.
    const isNewBeginning = (segment: HlsSegment, place: number) =>
      segment.beginning !== null && segment.beginning !== segments[place - 1]?.beginning;
    const segmentCount = segments.length + segments.filter(isNewBeginning).length;
    return { durationSeconds, extension, segmentCount, hasEnded };
  } catch (error) {
    // Faults in the playlist become the exception that callers know for sources that can't be
    // saved. Other errors pass through unchanged.
    throw error instanceof DownloadFault ? UnsupportedMediaSourceException.for(error.code) : error;
  }
}
