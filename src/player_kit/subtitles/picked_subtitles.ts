/*
 * Turns the loosely typed entries that the platform hands over into subtitle sources held in
 * memory. Each entry is checked by itself, so a bad one is skipped without losing the others; the
 * rest are sorted by name and then matched with the video.
 */
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { largestSubtitle } from "../../shared/subtitles/files/subtitle_file_names.ts";
import {
  compareByName,
  memorySubtitleSourceFromBytes,
  type TarvixSubtitlesSource,
} from "../sources/subtitle_source.ts";
import { preferSubtitlesMatchingVideo } from "./match_video.ts";

/** The subtitle files that came with a video, one that belongs to it as the default; what can't be used is left out. */
export function subtitleSourcesFromPickedFiles(
  entries: unknown,
  videoName: string | null,
): readonly TarvixSubtitlesSource[] {
  if (!Array.isArray(entries)) return [];
  const found = new Map<TarvixSubtitlesSource, boolean>();
  for (const entry of entries) {
    if (!isJsonObject(entry) || typeof entry.name !== "string") continue;
    const bytes = bytesOf(entry.bytes);
    if (!bytes || bytes.length === 0 || bytes.length > largestSubtitle) continue;
    const origin = typeof entry.uri === "string" && entry.uri ? entry.uri : null;
    // Only an explicit false marks a file as not the video's own; entries that don't say count as
    // own.
    found.set(memorySubtitleSourceFromBytes(entry.name, bytes, origin), entry.isOwn !== false);
  }
  return preferSubtitlesMatchingVideo([...found.keys()].sort(compareByName), videoName, (source) => found.get(source)!);
}

function bytesOf(value: unknown): Uint8Array | null {
  if (value instanceof Uint8Array) return value;
  // The length is checked before copying, so an oversized array is never converted.
  return Array.isArray(value) && value.length <= largestSubtitle ? Uint8Array.from(value) : null;
}
