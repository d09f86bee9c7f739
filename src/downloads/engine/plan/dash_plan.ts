import type { NativeMediaDownloadTask } from "../../../shared/downloads/download_task.ts";
import { bytesOf } from "../analysis/bit_rates.ts";
import type { DashDocument } from "../analysis/dash/dash_document.ts";
import { dashTrackKind, readDashDocument } from "../analysis/dash/dash_document.ts";
import { dashTrackSegments } from "../analysis/dash/dash_segments.ts";
import { selectTracks, selectVideoTrack } from "../analysis/media_selection.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { filmFileName } from "./file_names.ts";
import { PlanFolder } from "./plan_folder.ts";
import { newTask, type PlanRequest, planSizesAreExact } from "./plan_request.ts";

export function buildDashPlan(request: PlanRequest): NativeMediaDownloadTask {
  const { analysis, selection, workFolder } = request;
  if (!analysis.manifest) {
    throw new UnsupportedMediaSourceException("No se conservó el manifiesto DASH.", "The DASH manifest was not kept.");
  }
  const document = readDashDocument(analysis.manifest, analysis.source);
  checkIsWhole(document);
  const video = selectVideoTrack(analysis.videoTracks, selection.videoId, selection.videoLabel);
  const audio = selectTracks(analysis.audioTracks, selection.audioIds, selection.audioLabels);
  const subtitles = selectTracks(analysis.subtitleTracks, selection.subtitleIds, selection.subtitleLabels);

  const folder = new PlanFolder(workFolder);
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
    folder.resource(name, "mp4", { role, selector, sources: dashTrackSegments(analysis, document, track) }),
  );
  resources.push(...subtitles.filter(({ external }) => external).map((subtitle) => folder.sidecar(subtitle)));

  const outputFileName = `${filmFileName(analysis.title)}.mp4`;
  const isExact = planSizesAreExact(resources);
  const ranges = resources.flatMap(({ sources }) => sources.map(({ rangeLength }) => rangeLength ?? 0));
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
function checkIsWhole({ root, sets }: DashDocument): void {
  if (root.attributes.type?.trim().toLowerCase() === "dynamic") throw UnsupportedMediaSourceException.for("live");
  const withVideo = sets.filter(({ element, representations }) => {
    const about = { ...representations[0]!.attributes, ...element.attributes };
    return dashTrackKind(about.contentType, about.mimeType, about.codecs) === "video";
  });
  if (new Set(withVideo.map(({ period }) => period)).size > 1) {
    throw new UnsupportedMediaSourceException(
      "Este DASH está dividido en varias partes y no se puede guardar como un solo video.",
      "This DASH stream is divided into several parts and can't be saved as one video.",
    );
  }
}
