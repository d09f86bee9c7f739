import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { largestSubtitle } from "../../shared/subtitles/files/subtitle_file_names.ts";
import { preferSubtitlesMatchingVideo } from "./match_video.ts";
import { compareByName, memorySubtitleSourceFromBytes, type TarvixSubtitlesSource } from "./subtitle_source.ts";

/** The subtitle files that came with a video, the one that belongs to it as the default; what can't be used is left out. */
export function subtitleSourcesFromPickedFiles(
  entries: unknown,
  videoName: string | null,
): readonly TarvixSubtitlesSource[] {
  if (!Array.isArray(entries)) return [];
  const sources = entries.flatMap((entry) => {
    if (!isJsonObject(entry) || typeof entry.name !== "string") return [];
    const bytes = bytesOf(entry.bytes);
    if (!bytes || bytes.length === 0 || bytes.length > largestSubtitle) return [];
    const origin = typeof entry.uri === "string" && entry.uri ? entry.uri : null;
    return [memorySubtitleSourceFromBytes(entry.name, bytes, origin)];
  });
  return preferSubtitlesMatchingVideo(sources.sort(compareByName), videoName);
}

function bytesOf(value: unknown): Uint8Array | null {
  if (value instanceof Uint8Array) return value;
  return Array.isArray(value) && value.length <= largestSubtitle ? Uint8Array.from(value) : null;
}
