/*
 * Turns a DASH analysis and the user's selection into a download task whose tracks are merged into
 * one MP4. buildDashPlan reads the manifest text kept in the analysis again through readWholeDash,
 * which refuses live streams and films in several parts, and then takes the segments of the chosen
 * tracks from it. Subtitles from outside the manifest become files beside the film.
 */
import type { DashManifest } from "../../../shared/dash/read_dash.ts";
import type { NativeMediaDownloadTask } from "../../../shared/downloads/download_task.ts";
import { bytesOf } from "../analysis/bit_rates.ts";
import { readDashManifest } from "../analysis/dash/dash_manifest.ts";
import { dashTrackSegments } from "../analysis/dash/dash_track_segments.ts";
import { selectTracks, selectVideoTrack } from "../analysis/media_selection.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { filmFileName } from "./file_names.ts";
import { PlanFolder } from "./plan_folder.ts";
import { newTask, type PlanRequest, planSizesAreExact } from "./plan_request.ts";
import { namesOfSoundInside, namesOfTrack } from "./track_names.ts";

export function buildDashPlan(request: PlanRequest): NativeMediaDownloadTask {
  const { analysis, selection, workFolder } = request;
  if (!analysis.manifest) {
    throw new UnsupportedMediaSourceException("No se conservó el manifiesto DASH.", "The DASH manifest was not kept.");
  }
  const manifest = readWholeDash(analysis.manifest, analysis.source);
  // Labels are passed along with the ids so that a choice made on an earlier analysis can still be
  // matched when its ids have changed.
  const video = selectVideoTrack(analysis.videoTracks, selection.videoId, selection.videoLabel);
  const audio = selectTracks(analysis.audioTracks, selection.audioIds, selection.audioLabels);
  const subtitles = selectTracks(analysis.subtitleTracks, selection.subtitleIds, selection.subtitleLabels);

  const folder = new PlanFolder(workFolder);
  // Subtitles are numbered after the external ones are filtered out, so their names run from
  // subtitle_0 without gaps.
  const resources = [
    // Without sounds of its own, the video holds the sound
    {
      name: "video",
      role: "video",
      selector: analysis.audioTracks.length > 0 ? "video" : "all",
      track: video,
    } as const,
    ...audio.map((track, index) => ({ name: `audio_${index}`, role: "audio", selector: "audio", track }) as const),
    ...subtitles
      .filter(({ external }) => !external)
      .map((track, index) => ({ name: `subtitle_${index}`, role: "muxSubtitle", selector: "text", track }) as const),
  ].map(({ name, role, selector, track }) =>
    folder.resource(name, "mp4", {
      role,
      selector,
      sources: dashTrackSegments(manifest, track),
      names: role === "video" ? namesOfSoundInside(analysis, track) : namesOfTrack(track),
    }),
  );
  // External subtitles have no segments in the manifest, so they skip the mapping above and come
  // last.
  resources.push(...subtitles.filter(({ external }) => external).map((subtitle) => folder.sidecar(subtitle)));

  // The path is asked for after the resources have taken their names. For the title "video" the
  // first resource already has video.mp4, so the path becomes "video 2.mp4" while outputFileName
  // stays "video.mp4".
  const outputFileName = `${filmFileName(analysis.title)}.mp4`;
  const isExact = planSizesAreExact(resources);
  const ranges = resources.flatMap(({ sources }) => sources.map(({ rangeLength }) => rangeLength ?? 0));
  // The estimate for when the sizes are not exact. A video and one sound of 800,000 bits per
  // second over 100 seconds give 10,000,000 bytes each, 20,000,000 together. An unknown length or
  // rate adds 0.
  const rates = [video, ...audio].map(({ bandwidth }) => bytesOf(analysis.durationSeconds ?? 0, bandwidth ?? 0));
  return newTask(request, {
    outputPath: folder.outputPath(outputFileName),
    outputFileName,
    resources,
    mux: true,
    expectedBytes: (isExact ? ranges : rates).reduce((sum, bytes) => sum + bytes, 0),
    expectedBytesExact: isExact,
  });
}

/** Refuses what would be saved as a whole film and is only a part of one. */
export function readWholeDash(text: string, address: string): DashManifest {
  const manifest = readDashManifest(text, address);
  if (manifest.isLive) throw UnsupportedMediaSourceException.for("live");
  // Counts just the periods that hold a video, so one without pictures does not make the film a
  // divided one.
  if (manifest.periods.filter(({ sets }) => sets.some(({ kind }) => kind === "video")).length > 1) {
    throw new UnsupportedMediaSourceException(
      "Este DASH está dividido en varias partes y no se puede guardar como un solo video.",
      "This DASH stream is divided into several parts and can't be saved as one video.",
    );
  }
  return manifest;
}
