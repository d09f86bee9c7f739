import { fileStem, namedLike } from "./named_like.ts";
import { isSubtitleFileName, largestSubtitle, mostSubtitles } from "./subtitle_file_names.ts";
import { ownersOfSubtitles } from "./subtitle_owners.ts";

const mostFiles = 512;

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
 * Which of the files near a video to read as its subtitles: that of its name first, then the short ones, and not all where
 * hundreds of films or long texts lie together. Those named like another video are left out.
 */
export function subtitlesBeside<File extends NearFile>(video: string, files: readonly File[]): SubtitleBeside<File>[] {
  const own = fileStem(video);
  const owners = ownersOfSubtitles(
    video,
    files.map(({ name }) => name),
  );
  const stems = new Set([own]);
  const rankOf = ({ name }: File) => (fileStem(name) === own ? 0 : namedLike(name, stems) !== null ? 1 : 2);
  let left = mostSubtitles;
  return files
    .filter(({ name, size }) => isSubtitleFileName(name) && size > 0 && size <= largestSubtitle)
    .filter(({ name }) => owners.get(name) !== "otherVideo")
    .sort((a, b) => rankOf(a) - rankOf(b) || a.size - b.size)
    .slice(0, mostFiles)
    .filter(({ size }) => {
      const fits = size <= left;
      if (fits) left -= size;
      return fits;
    })
    .map((file) => ({ file, isOwn: owners.get(file.name) === "video" }));
}
