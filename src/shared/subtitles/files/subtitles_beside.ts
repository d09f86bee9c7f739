import { isSubtitleFileName, largestSubtitle } from "./subtitle_file_names.ts";

const mostFiles = 512;
/** In bytes. */
const mostContent = 64 * 1024 * 1024;

/**
 * Which of the files near a video to read as its subtitles: those of its name first, and not all where hundreds of films
 * lie together.
 */
export function subtitlesBeside<File extends { readonly name: string; readonly size: number }>(
  video: string,
  files: readonly File[],
): File[] {
  const stem = video.replace(/\.[^.]*$/, "").toLowerCase();
  const isOwn = ({ name }: File) => name.toLowerCase().startsWith(stem);
  const usable = files.filter(({ name, size }) => isSubtitleFileName(name) && size > 0 && size <= largestSubtitle);
  let left = mostContent;
  return [...usable.filter(isOwn), ...usable.filter((file) => !isOwn(file))]
    .slice(0, mostFiles)
    .filter(({ size }) => (left -= size) >= 0);
}
