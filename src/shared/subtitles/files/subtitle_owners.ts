import { isVideoFileName } from "../../video_file_name.ts";
import { fileStem, namedLike } from "./named_like.ts";
import { isSubtitleFileName } from "./subtitle_file_names.ts";

/** By its name, or because there is no other video, a subtitle belongs to this one. "unknown": it may be that of any. */
export type SubtitleOwner = "video" | "otherVideo" | "unknown";

/** To which video each subtitle among these files belongs. All are named by their paths from one folder. */
export function ownersOfSubtitles(video: string, names: readonly string[]): ReadonlyMap<string, SubtitleOwner> {
  const own = fileStem(video);
  const others = names.filter((name) => isVideoFileName(name) && fileStem(name) !== own);
  const stems = new Set([own, ...others.map(fileStem)]);
  const foldersOfOthers = new Set(others.filter((name) => !isSample(name)).map((name) => foldersOf(name)[0]));
  const ownerOf = (name: string): SubtitleOwner => {
    const named = namedLike(name, stems);
    if (named !== null) return named === own ? "video" : "otherVideo";
    return foldersOf(name).some((folder) => foldersOfOthers.has(folder)) ? "unknown" : "video";
  };
  return new Map(names.filter(isSubtitleFileName).map((name) => [name, ownerOf(name)]));
}

/** All in which a file lies, the nearest first. */
function foldersOf(name: string): string[] {
  const parts = name.split("/").slice(0, -1);
  return Array.from({ length: parts.length + 1 }, (_, above) => parts.slice(0, parts.length - above).join("/"));
}

function isSample(name: string): boolean {
  return /\bsample\b/i.test(name);
}
