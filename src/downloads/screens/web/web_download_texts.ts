/*
 * Turns a download record into the short texts and the progress value of its tile. The status line
 * joins the state, the amounts and the speed, and leaves out whatever isn't known yet.
 */
import { formatByteSize } from "../../../shared/file_size_text.ts";
import { pick } from "../../../ui_kit/index.ts";
import { keptTextNow } from "../../engine/kept_texts.ts";
import {
  byteFraction,
  downloadStatusText,
  isActiveDownload,
  type MediaDownloadRecord,
  resourceFraction,
  webDownloadFraction,
} from "../../engine/records/media_download_record.ts";

// Lines break after a dot, never before one: "\u00a0· "

/** "1080p · 2 pistas de audio · 1 subtítulo". */
export function tracksLine({ selection }: MediaDownloadRecord): string {
  const audio = selection.audioLabels.length;
  const subtitles = selection.subtitleLabels.length;
  const parts = [
    keptTextNow(selection.videoLabel),
    audio === 1 ? pick("1 pista de audio", "1 audio track") : `${audio} ${pick("pistas de audio", "audio tracks")}`,
    subtitles === 1 ? pick("1 subtítulo", "1 subtitle") : `${subtitles} ${pick("subtítulos", "subtitles")}`,
  ];
  // The video label stays unless it is empty, the others only if their count is above 0. Counts
  // are one place behind the parts, hence index - 1: with 2 audio tracks and no subtitles the
  // third part looks at 0 and goes.
  return parts.filter((text, index) => (index === 0 ? text : [audio, subtitles][index - 1]! > 0)).join("\u00a0· ");
}

/** 0 to 1; null while it goes on without a known end. */
export function downloadProgress(record: MediaDownloadRecord): number | null {
  if (record.state === "completed") return 1;
  if (record.state === "muxing") return record.processingProgress;
  // Without a known fraction, an active download gives null and one that stands still gives 0.
  return webDownloadFraction(record) ?? (isActiveDownload(record) ? null : 0);
}

export function statusLine(record: MediaDownloadRecord): string {
  const status = downloadStatusText(record);
  // Bytes and speed are left out here, as the progress is that of the processing.
  if (record.state === "muxing") {
    return record.processingProgress === null ? status : `${status}\u00a0· ${percent(record.processingProgress)}`;
  }
  const speed = record.speedBytes >= 1 ? [`${formatByteSize(record.speedBytes)}/s`] : [];
  return [status, ...amounts(record), ...speed].join("\u00a0· ");
}

function amounts(record: MediaDownloadRecord): string[] {
  const { downloadedBytes, totalBytes, completedResources, totalResources } = record;
  const size = formatByteSize(downloadedBytes);
  // A known size in bytes goes before the count of resources, which serves only when there is no
  // size, such as "3/12 resources" followed by the bytes so far.
  if (totalBytes >= 1) {
    return [percent(byteFraction(record)), `${size} / ${formatByteSize(totalBytes)}`];
  }
  if (totalResources >= 1) {
    const resources = `${completedResources}/${totalResources} ${pick("recursos", "resources")}`;
    return [percent(resourceFraction(record)), resources, size];
  }
  return downloadedBytes >= 1 ? [size] : [];
}

/**
 * Rounds to whole numbers: 0.256 gives "26%", and 0.996 already "100%".
 */
function percent(value: number): string {
  return `${(value * 100).toFixed(0)}%`;
}
