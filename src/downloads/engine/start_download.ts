import { rememberPageInFront } from "../../navigation/page_of_origin.ts";
import type { TarvixVideoFormat } from "../../player_kit/sources/source_kinds.ts";
import { subtitleSourcesFromMaps } from "../../player_kit/sources/subtitle_source.ts";
import { find } from "../../services/registry.ts";
import { reasonText } from "../../ui_kit/index.ts";
import type { MediaAnalysis } from "./analysis/media_analysis.ts";
import { MediaSourceAnalyzer } from "./analysis/media_source_analyzer.ts";
import { confirmDownloadNetworkUse } from "./network_notice.tsx";
import { showAnalysisFailure } from "./options/analysis_failure.tsx";
import { showDownloadOptions } from "./options/options_dialog.tsx";

/** For as long as the last stage of the preparation stands there at least. */
const readableMs = 160;

export type MediaDownloadPreparationStage = "analyzing" | "preparingOptions" | "hidden";

export interface MediaDownloadRequest {
  readonly url: string;
  readonly title: string;
  readonly videoFormat: TarvixVideoFormat | null;
  readonly headers: ReadonlyMap<string, string>;
  /** As the option gives them: maps with "label", "file" and perhaps "isDefault". */
  readonly subtitles: readonly unknown[];
  /** Default: false. */
  readonly skipSsl?: boolean;
  readonly onStage: (stage: MediaDownloadPreparationStage) => void;
}

/** Asks the user what is to be downloaded. Answers whether a download was added. */
export async function startMediaDownload(request: MediaDownloadRequest): Promise<boolean> {
  const { onStage } = request;
  const isPageOpen = rememberPageInFront();
  if (!(await confirmDownloadNetworkUse())) {
    onStage("hidden");
    return false;
  }
  const analysis = await analyze(request, isPageOpen);
  if (!analysis) return false;
  onStage("preparingOptions");
  await new Promise((resolve) => setTimeout(resolve, readableMs));
  onStage("hidden");
  return isPageOpen() && (await showDownloadOptions(analysis, request.skipSsl ?? false)) !== null;
}

/** As often as the user wants. Null: given up. */
async function analyze(
  { url, title, videoFormat, headers, subtitles, skipSsl = false, onStage }: MediaDownloadRequest,
  isPageOpen: () => boolean,
): Promise<MediaAnalysis | null> {
  const source = {
    url,
    title,
    videoFormat,
    headers: Object.fromEntries(headers),
    subtitles: subtitleSourcesFromMaps(subtitles, headers),
    skipSsl,
  };
  for (;;) {
    onStage("analyzing");
    try {
      return await new MediaSourceAnalyzer({ gate: find("downloadSourceGate") }).analyzeSource(source);
    } catch (error) {
      onStage("hidden");
      if (!isPageOpen() || !(await showAnalysisFailure(reasonText(error)))) return null;
    }
  }
}
