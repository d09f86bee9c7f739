import { cleanFileName, withoutDeviceName } from "../../../shared/clean_file_name.ts";

const longestName = 100;
/** Of the 255 that file systems take; some go to the endings. */
const longestNameBytes = 200;

/** A name for a file, without its extension. */
export function sanitizeFileName(text: string): string {
  let cut = cleanFileName(text).slice(0, longestName);
  while (new TextEncoder().encode(cut).length > longestNameBytes || /[\ud800-\udbff]$/.test(cut))
    cut = cut.slice(0, -1);
  return withoutDeviceName(cut.trimEnd()) || "Video";
}

/** Of a film's file, without its extension: the title of a link often has one already. */
export function filmFileName(title: string): string {
  return sanitizeFileName(title.trim().replace(/(?<=.)\.(mp4|m4v|mkv|webm|mov|avi|m?ts|m3u8?|mpd)$/i, ""));
}

/** Without the dot: of the address, else of the content type. */
export function mediaFileExtension(address: string, contentType: string | null, fallback: string): string {
  const path = URL.parse(address)?.pathname ?? address;
  const extension = /\.([a-z0-9]{1,5})$/.exec(path.split("/").at(-1)!.toLowerCase())?.[1];
  // Files that end in "tmp" are unfinished ones
  if (extension && extension !== "php" && extension !== "tmp") return extension;
  const type = (contentType ?? "").toLowerCase();
  if (type.includes("webvtt") || type.includes("text/vtt")) return "vtt";
  if (type.includes("subrip")) return "srt";
  if (type.includes("webm")) return "webm";
  if (type.includes("mpeg")) return type.startsWith("audio") ? "mp3" : "mp4";
  return type.includes("mp4") ? "mp4" : fallback;
}

const segmentExtensions = new Set("ts m2ts mts mp4 m4v m4a aac ac3 ec3 eac3 vtt srt".split(" "));
const sameAs: Readonly<Record<string, string>> = { m4s: "mp4", cmfv: "mp4", cmfa: "mp4", webvtt: "vtt" };

/** Of a file that is joined from segments such as this one. */
export function joinedFileExtension(segmentAddress: string, fallback: string): string {
  const path = URL.parse(segmentAddress)?.pathname ?? segmentAddress;
  const own = /\.(\w+)$/.exec(path.toLowerCase())?.[1] ?? "";
  const extension = sameAs[own] ?? own;
  return segmentExtensions.has(extension) ? extension : fallback;
}
