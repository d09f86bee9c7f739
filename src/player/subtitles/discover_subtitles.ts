import { platform } from "../../platform/index.ts";
import { isSubtitleFileName } from "../sources/source_kinds.ts";
import { preferSubtitlesMatchingVideo } from "./match_video.ts";
import { largestSubtitle } from "./picked_subtitles.ts";
import { compareByName, memorySubtitleSourceFromBytes, type TarvixSubtitlesSource } from "./subtitle_source.ts";

/** A film may lie among thousands of others, whose subtitles are not for it. */
const mostFolders = 200;
const mostFiles = 512;
const mostBytes = 64 * 1024 * 1024;

/** None for what is no file that the application may look at. */
export async function discoverSubtitlesBesideFile(path: string): Promise<readonly TarvixSubtitlesSource[]> {
  const status = await platform()
    .files.status(path)
    .catch(() => null);
  const end = Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\"));
  return status?.kind === "file" ? discoverSubtitlesInDirectory(path.slice(0, end), path.slice(end + 1)) : [];
}

/** The subtitle files in a folder and those in it, the one that belongs to the video as the default. */
export async function discoverSubtitlesInDirectory(
  folder: string,
  videoName: string,
): Promise<readonly TarvixSubtitlesSource[]> {
  const { files } = platform();
  const sources: TarvixSubtitlesSource[] = [];
  let left = mostBytes;
  for await (const { path, size } of subtitleFilesBelow(folder)) {
    if (size > left || sources.length === mostFiles) break;
    const bytes = await files.read(path).catch(() => null);
    if (!bytes) continue;
    left -= size;
    sources.push(memorySubtitleSourceFromBytes(path.slice(folder.length + 1), bytes, path));
  }
  return preferSubtitlesMatchingVideo(sources.sort(compareByName), videoName);
}

/** The nearest ones first. */
async function* subtitleFilesBelow(root: string): AsyncGenerator<{ path: string; size: number }> {
  const folders = [root];
  for (let at = 0; at < folders.length && at < mostFolders; at++) {
    const entries = await platform()
      .files.list(folders[at]!)
      .catch(() => []);
    for (const { kind, name, size } of entries) {
      const path = `${folders[at]}/${name}`;
      if (kind === "folder") folders.push(path);
      else if (kind === "file" && isSubtitleFileName(name) && size > 0 && size <= largestSubtitle) yield { path, size };
    }
  }
}
