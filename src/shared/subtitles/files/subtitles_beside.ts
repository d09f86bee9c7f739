import { isVideoFileName } from "../../video_file_name.ts";
import { fileStem, namedLike } from "./named_like.ts";
import { isSubtitleFileName, largestSubtitle } from "./subtitle_file_names.ts";

const mostFiles = 512;
/** In bytes. All of it is read before the film begins, whichever is chosen. */
const mostContent = 10 * 1024 * 1024;

/** A file near a video, named by its path from the folder in which both lie. */
interface NearFile {
  readonly name: string;
  readonly size: number;
}

interface SubtitleBeside<File extends NearFile> {
  readonly file: File;
  /** Named like the video, or no other video lies there that it could belong to. */
  readonly isOwn: boolean;
}

/**
 * Which of the files near a video to read as its subtitles: those of its name first, then the short ones, and not all
 * where hundreds of films or long texts lie together. Those named like another video are left out.
 */
export function subtitlesBeside<File extends NearFile>(video: string, files: readonly File[]): SubtitleBeside<File>[] {
  const own = fileStem(video);
  const others = files.filter(({ name }) => isVideoFileName(name) && fileStem(name) !== own);
  const stems = new Set([own, ...others.map(({ name }) => fileStem(name))]);
  const foldersOfOthers = new Set(others.filter(({ name }) => !isSample(name)).map(({ name }) => foldersOf(name)[0]));
  // In the name of a file, "#" doesn't begin the end of an address
  const isSubtitle = (name: string) => isSubtitleFileName(name.slice(name.lastIndexOf(".")));
  const found = files
    .filter(({ name, size }) => isSubtitle(name) && size > 0 && size <= largestSubtitle)
    .map((file) => {
      const named = namedLike(file.name, stems);
      const isAlone = !foldersOf(file.name).some((folder) => foldersOfOthers.has(folder));
      return { file, named, isOwn: named === own || (named === null && isAlone) };
    });
  const namedOwn = found.filter(({ named }) => named === own);
  const unnamed = found.filter(({ named }) => named === null).sort((a, b) => a.file.size - b.file.size);
  let left = mostContent;
  return [...namedOwn, ...unnamed]
    .slice(0, mostFiles)
    .filter(({ file }) => (left -= file.size) >= 0)
    .map(({ file, isOwn }) => ({ file, isOwn }));
}

/** All in which a file lies, the nearest first. */
function foldersOf(name: string): string[] {
  const parts = name.split("/").slice(0, -1);
  return Array.from({ length: parts.length + 1 }, (_, above) => parts.slice(0, parts.length - above).join("/"));
}

function isSample(name: string): boolean {
  return /\bsample\b/i.test(name);
}
