/*
 * Makes the work folder and hands the request to the plan builder for its kind of source, after
 * refusing protected ones. It also puts right the expected size of stored HLS plans:
 * correctedHlsExpectedBytes scales the stored estimates to normalised rates, and turns to rate
 * times length when that corrects nothing.
 */
import { type HttpClient, platform } from "../../../platform/index.ts";
import type { NativeMediaDownloadTask } from "../../../shared/downloads/download_task.ts";
import { normaliseBandwidth } from "../analysis/bit_rates.ts";
import { createLimitedFetch } from "../analysis/fetch_limited.ts";
import type { MediaAnalysis } from "../analysis/media_analysis.ts";
import type { MediaTrackSelection } from "../analysis/media_selection.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";
import { buildHlsPlan, chosenHlsTracks, expectedByRate } from "./hls_plan.ts";
import type { PlanRequest } from "./plan_request.ts";
import { buildProgressivePlan } from "./progressive_plan.ts";

/** Turns what the user chose into what the native core has to do. */
export class MediaDownloadPlanner {
  readonly #http: HttpClient;

  /**
   * The default is evaluated on construction, so the platform must be set before a planner is made
   * without a client.
   */
  constructor(http: HttpClient = platform().createHttpClient()) {
    this.#http = http;
  }

  async buildDownloadPlan(request: PlanRequest): Promise<NativeMediaDownloadTask> {
    const { analysis, workFolder } = request;
    await platform().files.createFolder(workFolder);
    if (analysis.protected) {
      // A reason found by the analysis is given as it stands in both languages.
      const reason = analysis.protectionReason;
      throw new UnsupportedMediaSourceException(
        reason ?? "La fuente está protegida.",
        reason ?? "The source is protected.",
      );
    }
    if (analysis.kind === "progressive") return buildProgressivePlan(request);
    if (analysis.kind === "dash") {
      // Its parser is loaded only when it is needed
      const { buildDashPlan } = await import("./dash_plan.ts");
      return buildDashPlan(request);
    }
    return buildHlsPlan(
      request,
      createLimitedFetch(this.#http, { connectTimeoutMs: 15_000, receiveTimeoutMs: 30_000 }),
    );
  }
}

/** What a stored plan should expect, when its manifest declared rates that no film could need. */
export function correctedHlsExpectedBytes(
  task: NativeMediaDownloadTask,
  analysis: MediaAnalysis,
  selection: MediaTrackSelection,
): number {
  // Exact sizes do not come from declared rates, so they are left alone.
  if (task.expectedBytesExact || analysis.kind !== "hls") return task.expectedBytes;
  const { video, audio } = chosenHlsTracks(analysis, selection);
  // Pairs the audio resources with the chosen sounds by position. This relies on the plan holding
  // its sounds in the order in which chosenHlsTracks gives them, as buildHlsPlan does.
  const waiting = audio.values();
  let isCorrected = false;
  let sum = 0;
  for (const { role, estimatedBytes } of task.resources) {
    if (role !== "video" && role !== "audio") continue;
    const declared = (role === "video" ? video : waiting.next().value)?.bandwidth ?? 0;
    const rate = normaliseBandwidth(declared);
    // Must come after the iterator has moved on: a sound without an estimate still uses up its
    // track, and the next ones stay paired.
    if (estimatedBytes <= 0) continue;
    const isWrong = rate !== null && rate !== declared;
    // An estimate of 5000 bytes made from 8,000,000,000 bits per second, normalised to 8,000,000,
    // becomes 5.
    sum += isWrong ? Math.round((estimatedBytes * rate) / declared) : estimatedBytes;
    isCorrected ||= isWrong;
  }
  if (isCorrected && sum > 0) return sum;
  // Reached when no estimate could be scaled. If the video's rate was out of range, the size is
  // worked out afresh from the length; otherwise the stored one stands.
  const rate = normaliseBandwidth(video.bandwidth);
  const byRate =
    rate !== null && rate !== video.bandwidth ? expectedByRate(analysis.durationSeconds ?? 0, video, audio) : 0;
  return byRate > 0 && (analysis.durationSeconds ?? 0) > 0 ? byRate : task.expectedBytes;
}

/** Where the plan of a download is kept. */
export function planFilePath(workFolder: string): string {
  return `${workFolder}/.download-plan.json`;
}
