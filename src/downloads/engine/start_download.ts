import type { TarvixVideoFormat } from "../../player/sources/source_kinds.ts";
import { pick, showSnackBar } from "../../ui_kit/index.ts";

export type MediaDownloadPreparationStage = "analyzing" | "preparingOptions" | "hidden";

export interface MediaDownloadRequest {
  readonly url: string;
  readonly title: string;
  readonly videoFormat: TarvixVideoFormat | null;
  readonly headers: ReadonlyMap<string, string>;
  /** As the option gives them: maps with "label", "file" and perhaps "isDefault". */
  readonly subtitles: readonly unknown[];
  readonly onStage: (stage: MediaDownloadPreparationStage) => void;
}

/** Answers whether a download was added. */
export async function startMediaDownload(_request: MediaDownloadRequest): Promise<boolean> {
  sayUnavailable();
  return false;
}

function sayUnavailable(): void {
  showSnackBar({ text: pick("Las descargas todavía no están disponibles.", "Downloads are not available yet.") });
}
