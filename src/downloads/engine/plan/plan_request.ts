/*
 * Gives plan builders their common input and the fields that a task starts with when no earlier
 * artifacts are reused. A builder works out the planned part itself and hands it to `newTask`.
 */
import type { MediaDownloadResource, NativeMediaDownloadTask } from "../../../shared/downloads/download_task.ts";
import type { MediaAnalysis } from "../analysis/media_analysis.ts";
import type { MediaTrackSelection } from "../analysis/media_selection.ts";

export interface PlanRequest {
  /** The id of the download's record. */
  readonly taskId: string;
  readonly analysis: MediaAnalysis;
  readonly selection: MediaTrackSelection;
  /** Of this download alone. */
  readonly workFolder: string;
  readonly skipSsl: boolean;
}

type Planned = Pick<
  NativeMediaDownloadTask,
  "outputPath" | "outputFileName" | "resources" | "mux" | "expectedBytes" | "expectedBytesExact"
>;

/** Of a download that begins from nothing. */
export function newTask({ taskId, analysis, skipSsl }: PlanRequest, planned: Planned): NativeMediaDownloadTask {
  // The type of `planned` names none of the keys above, so the spread fills in the rest and
  // overrides nothing.
  return {
    taskId,
    headers: analysis.headers,
    skipSsl,
    reuseExistingArtifacts: false,
    previousTotalBytes: 0,
    previousDownloadedBytes: 0,
    ...planned,
  };
}

export function planSizesAreExact(resources: readonly MediaDownloadResource[]): boolean {
  // `every` is true for an empty list, so a resource without sources is refused by its length. A
  // plan with no resources still counts as exact.
  return resources.every(
    ({ hlsManifest, sources }) =>
      !hlsManifest && sources.length > 0 && sources.every(({ rangeLength }) => (rangeLength ?? 0) >= 1),
  );
}
