/*
 * Rebuilds a download task from the files in its work folder, so that a finished set of parts can
 * be used without asking for its sources again. The folder is listed with its subfolders, the
 * names are sorted into video, audio and subtitles, and their numbers are compared with the tracks
 * that the record selects. If they agree, each file becomes a resource without sources, and the
 * task says whether the parts still have to be merged.
 */
import { platform } from "../../../platform/index.ts";
import type { MediaDownloadResource, NativeMediaDownloadTask } from "../../../shared/downloads/download_task.ts";
import { errorText, log } from "../../../shared/log.ts";
import type { MediaTrack } from "../analysis/media_analysis.ts";
import { selectTracks } from "../analysis/media_selection.ts";
import { filmFileName } from "../plan/file_names.ts";
import { chosenHlsTracks } from "../plan/hls_plan.ts";
import { namesOfTrack } from "../plan/track_names.ts";
import type { MediaDownloadRecord } from "../records/media_download_record.ts";

interface Found {
  /** Relative to the work folder. */
  readonly name: string;
  readonly size: number;
}

/**
 * The plan of a download whose files are all there, made from their names: a file gets its name only when it is whole.
 * Null when something is missing or more than there should be.
 */
export async function rebuildPlanFromArtifacts(
  record: MediaDownloadRecord,
  workFolder: string,
): Promise<NativeMediaDownloadTask | null> {
  const { id, analysis, skipSsl, totalBytes, downloadedBytes } = record;
  try {
    // Sorted as text, so audio_10 comes before audio_2. That does no harm to the names of tracks,
    // which go by the number in the file name and not by position.
    const found = (await filesIn(workFolder)).sort((a, b) => (a.name < b.name ? -1 : 1));
    const named = (form: RegExp) => found.filter(({ name }) => form.test(name));
    // One dot is allowed, so video.mp4 fits and video.mp4.tmp doesn't.
    const videos = named(/^video\.[^./]+$/);
    const audio = named(/^audio_\d+\.[^./]+$/);
    const embedded = named(/^subtitle_\d+\.[^./]+$/);
    // Subtitles kept as files of their own lie in this subfolder. The lookahead leaves out resume
    // data and temporary files, which would upset the count.
    const sidecars = named(/^subtitles\/(?!.*(\.resume\.json|\.tmp)$)/);
    const wanted = chosenTracks(record);
    const [video] = videos;
    // Counts must match exactly: with two audio tracks selected, one or three audio files both
    // give null. Subtitles are counted together, whether they are to be merged or stay separate.
    const isComplete =
      video !== undefined &&
      videos.length === 1 &&
      audio.length === wanted.audio.length &&
      embedded.length + sidecars.length === wanted.subtitles.length;
    const parts = [...videos, ...audio, ...embedded, ...sidecars];
    if (!isComplete || parts.some(({ size }) => size < 1)) return null;

    /** Those of several tracks have the track's number in their names. */
    const namesOf = (name: string, tracks: readonly MediaTrack[]) => {
      // audio_1.m4a gives tracks[1]. A name without a number, like video.mp4, gives NaN and so no
      // track, and the names are null.
      const track = tracks[Number(/_(\d+)\./.exec(name)?.[1])];
      return track ? namesOfTrack(track) : null;
    };
    // Empty sources and null playlist fields leave the file at path as all that a resource offers.
    const use = (
      files: Found[],
      role: MediaDownloadResource["role"],
      selector: string,
      tracks: readonly MediaTrack[] = [],
    ) =>
      files.map(({ name }) => ({
        path: `${workFolder}/${name}`,
        fileName: name,
        role,
        selector,
        sources: [],
        hlsPlaylistUrl: null,
        hlsManifest: null,
        estimatedBytes: 0,
        names: namesOf(name, tracks),
      }));
    // A lone MP4 or M4V file is the film already. Separate audio, subtitles to embed or another
    // container call for merging.
    const mux = audio.length > 0 || embedded.length > 0 || !/\.(mp4|m4v)$/i.test(video.name);
    // Without merging, the output is the video part itself. With it, a title that yields Video.mp4
    // would clash with video.mp4, even if just the case differs, so the path uses merged.mp4 while
    // outputFileName keeps the title.
    const outputFileName = mux ? `${filmFileName(analysis.title)}.mp4` : video.name;
    // Never over one of the parts
    const outputName = mux && outputFileName.toLowerCase() === video.name.toLowerCase() ? "merged.mp4" : outputFileName;
    // Without a recorded total, the sizes on disk are added up: parts of 700 and 50 bytes give
    // 750.
    const expectedBytes = totalBytes >= 1 ? totalBytes : parts.reduce((sum, { size }) => sum + size, 0);
    return {
      taskId: id,
      outputPath: `${workFolder}/${outputName}`,
      outputFileName,
      resources: [
        ...use(videos, "video", wanted.selector),
        ...use(audio, "audio", "audio", wanted.audio),
        ...use(
          embedded,
          "muxSubtitle",
          "text",
          wanted.subtitles.filter(({ external }) => !external),
        ),
        ...use(sidecars, "subtitle", "none"),
      ],
      headers: analysis.headers,
      skipSsl,
      mux,
      expectedBytes,
      expectedBytesExact: true,
      reuseExistingArtifacts: true,
      previousTotalBytes: expectedBytes,
      previousDownloadedBytes: downloadedBytes,
    };
  } catch (error) {
    // An error, such as a folder that can't be listed, ends like an incomplete set: the caller
    // gets null.
    log(`[MediaDownload][${id}] no se pudo reconstruir el plan local: ${errorText(error)}`);
    return null;
  }
}

/**
 * Gives the tracks that the files are measured against. For HLS, the selector and the audio come
 * from chosenHlsTracks; otherwise the selector is "video" when audio is selected separately and
 * "all" when it isn't.
 */
function chosenTracks({ analysis, selection }: MediaDownloadRecord) {
  const subtitles = selectTracks(analysis.subtitleTracks, selection.subtitleIds, selection.subtitleLabels);
  if (analysis.kind === "hls") return { ...chosenHlsTracks(analysis, selection), subtitles };
  const audio = selectTracks(analysis.audioTracks, selection.audioIds, selection.audioLabels);
  return { selector: audio.length > 0 ? "video" : "all", audio, subtitles };
}

/**
 * The prefix grows with each level, so a file in a subfolder gets a name like subtitles/a.vtt,
 * relative to the top folder. The final slash is cut off before listing.
 */
async function filesIn(folder: string, prefix = ""): Promise<Found[]> {
  const entries = await platform().files.list(`${folder}/${prefix}`.replace(/\/$/, ""));
  const found = entries.map(async ({ kind, name, size }): Promise<Found[]> => {
    if (kind === "folder") return filesIn(folder, `${prefix}${name}/`);
    return kind === "file" ? [{ name: prefix + name, size }] : [];
  });
  return (await Promise.all(found)).flat();
}
