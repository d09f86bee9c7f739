/*
 * Finds the first record, cancelled ones passed over, that has the wanted video. Both sides are
 * reduced to the same normalized texts: one equal full address is enough, while addresses equal
 * only without their query need equal titles too.
 */
import type { MediaAnalysis } from "../analysis/media_analysis.ts";
import type { MediaTrackSelection } from "../analysis/media_selection.ts";
import type { MediaDownloadRecord } from "./media_download_record.ts";

/** The download that has the same video already: by its address, or by its title and an address with other passes. */
export function findDuplicate(
  records: readonly MediaDownloadRecord[],
  analysis: MediaAnalysis,
  selection: MediaTrackSelection,
): MediaDownloadRecord | null {
  const wanted = identityOf(analysis, selection);
  const isSame = (record: MediaDownloadRecord) => {
    const there = identityOf(record.analysis, record.selection);
    // Two empty texts are no match; otherwise records without an address would be taken for each
    // other.
    const shares = (key: "source" | "video" | "plainSource" | "plainVideo") =>
      wanted[key] !== "" && wanted[key] === there[key];
    const hasSameTitle = wanted.title !== "" && wanted.title === there.title;
    return shares("source") || shares("video") || (hasSameTitle && (shares("plainSource") || shares("plainVideo")));
  };
  return records.find((record) => record.state !== "cancelled" && isSame(record)) ?? null;
}

function identityOf({ source, title, videoTracks }: MediaAnalysis, { videoId }: MediaTrackSelection) {
  const track = videoTracks.find(({ id }) => id === videoId)?.url.trim() ?? "";
  // Films in pieces may share a folder
  const video = track === "" || track.endsWith("/") ? source.trim() : track;
  return {
    source: source.trim(),
    video,
    plainSource: withoutQuery(source.trim()),
    plainVideo: withoutQuery(video),
    title: title.trim().toLowerCase().replace(/\s+/g, " "),
  };
}

function withoutQuery(address: string): string {
  const url = URL.parse(address);
  return url?.host ? `${url.protocol}//${url.host}${url.pathname || "/"}` : address;
}
