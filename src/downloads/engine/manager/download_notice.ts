/*
 * Sums up the list of downloads for the platform's standing notice and sends it over the player
 * channel. noticeOf works from the records alone, while updateWebDownloadService sends its answer
 * and logs a failure instead of passing it on.
 */
import { channelNames, platform } from "../../../platform/index.ts";
import type { DownloadNoticeCalls } from "../../../shared/channels/player.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { errorText, log } from "../../../shared/log.ts";
import {
  downloadStatusText,
  isActiveDownload,
  type MediaDownloadRecord,
  webDownloadFraction,
} from "../records/media_download_record.ts";

const mostLines = 5;

/** Tells the platform what its standing notice has to say. Never fails. */
export async function updateWebDownloadService(records: readonly MediaDownloadRecord[]): Promise<void> {
  try {
    await platform().channel(channelNames.player).invoke("updateWebDownloadService", noticeOf(records));
  } catch (error) {
    log(`No se pudo actualizar la notificación de descargas web: ${errorText(error)}`);
  }
}

export function noticeOf(
  records: readonly MediaDownloadRecord[],
): DownloadNoticeCalls["updateWebDownloadService"]["args"] {
  const active = records.filter(isActiveDownload);
  const fractions = active.map(webDownloadFraction);
  // One active download without a known fraction is enough to make the whole bar indeterminate.
  const indeterminate = fractions.includes(null);
  // Dividing by at least 1 gives 0 instead of NaN when nothing is active. The mean is sent in
  // thousandths: 0.25 and 0.5 give 0.375, sent as 375.
  const mean = fractions.reduce<number>((sum, fraction) => sum + (fraction ?? 0), 0) / (active.length || 1);
  return {
    active: active.length,
    completed: records.filter(({ state }) => state === "completed").length,
    speed: `${formatByteSize(active.reduce((sum, { speedBytes }) => sum + speedBytes, 0))}/s`,
    lines: active.slice(0, mostLines).map(lineOf),
    progress: indeterminate ? 0 : Math.round(mean * 1000),
    indeterminate,
  };
}

function lineOf(record: MediaDownloadRecord): string {
  const fraction = webDownloadFraction(record);
  return `${fraction === null ? downloadStatusText(record) : `${(fraction * 100).toFixed(1)}%`} · ${record.analysis.title}`;
}
