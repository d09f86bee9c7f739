/*
 * Plans a file that is fetched whole: one video resource and a sidecar for each chosen subtitle,
 * all named by one `PlanFolder`. Transport streams are muxed into an mp4, other files keep their
 * extension.
 */
import { type NativeMediaDownloadTask, wholeFile } from "../../../shared/downloads/download_task.ts";
import { selectTracks } from "../analysis/media_selection.ts";
import { filmFileName, mediaFileExtension } from "./file_names.ts";
import { PlanFolder } from "./plan_folder.ts";
import { newTask, type PlanRequest } from "./plan_request.ts";

/** Of a plain file. */
export function buildProgressivePlan(request: PlanRequest): NativeMediaDownloadTask {
  const { analysis, selection, workFolder } = request;
  const folder = new PlanFolder(workFolder);
  const name = filmFileName(analysis.title);
  const extension = mediaFileExtension(analysis.source, analysis.mimeType, "mp4");
  const mux = /^(ts|m2ts|mts)$/.test(extension);
  const sources = [wholeFile(analysis.source)];
  const film = folder.resource(name, extension, { role: "video", selector: "all", sources });
  const subtitles = selectTracks(analysis.subtitleTracks, selection.subtitleIds, selection.subtitleLabels);
  // A missing or negative length becomes 0, and then the size isn't called exact; 5000 is.
  const expectedBytes = Math.max(0, analysis.contentLength ?? 0);
  const outputFileName = mux ? `${name}.mp4` : film.fileName;
  // The film has claimed its name by now, so `Uno.ts` and the merged `Uno.mp4` lie side by side.
  return newTask(request, {
    outputPath: mux ? folder.outputPath(outputFileName) : film.path,
    outputFileName,
    resources: [film, ...subtitles.map((subtitle) => folder.sidecar(subtitle))],
    mux,
    expectedBytes,
    expectedBytesExact: expectedBytes >= 1,
  });
}
