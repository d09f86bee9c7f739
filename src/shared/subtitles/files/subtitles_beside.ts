import { isSubtitleFileName, largestSubtitle } from "./subtitle_file_names.ts";

const mostFiles = 512;
/** In bytes. All of it is read before the film begins, whichever is chosen. */
const mostContent = 10 * 1024 * 1024;

/**
 * Which of the files near a video to read as its subtitles: those of its name first, then the short ones, and not all
 * where hundreds of films or long texts lie together.
 */
export function subtitlesBeside<File extends { readonly name: string; readonly size: number }>(
  video: string,
  files: readonly File[],
): File[] {
  const stem = video.replace(/\.[^.]*$/, "").toLowerCase();
  const isOwn = ({ name }: File) => name.toLowerCase().startsWith(stem);
  // In the name of a file, "#" doesn't begin the end of an address
  const isSubtitle = (name: string) => isSubtitleFileName(name.slice(name.lastIndexOf(".")));
  const usable = files.filter(({ name, size }) => isSubtitle(name) && size > 0 && size <= largestSubtitle);
  let left = mostContent;
  const others = usable.filter((file) => !isOwn(file)).sort((a, b) => a.size - b.size);
  return [...usable.filter(isOwn), ...others].slice(0, mostFiles).filter(({ size }) => (left -= size) >= 0);
}
