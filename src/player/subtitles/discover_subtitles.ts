import { platform } from "../../platform/index.ts";
import { subtitlesBeside } from "../../shared/subtitles/files/subtitles_beside.ts";
import { preferSubtitlesMatchingVideo } from "./match_video.ts";
import { compareByName, memorySubtitleSourceFromBytes, type TarvixSubtitlesSource } from "./subtitle_source.ts";

const mostFolders = 200;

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
  const found = new Map<TarvixSubtitlesSource, boolean>();
  for (const { file, isOwn } of subtitlesBeside(videoName, await filesBelow(folder))) {
    const path = `${folder}/${file.name}`;
    const bytes = await platform()
      .files.read(path)
      .catch(() => null);
    if (bytes) found.set(memorySubtitleSourceFromBytes(file.name, bytes, path), isOwn);
  }
  return preferSubtitlesMatchingVideo([...found.keys()].sort(compareByName), videoName, (source) => found.get(source)!);
}

/** Named by their paths from there. Links are not followed, and what can't be read is left out. */
async function filesBelow(root: string) {
  const folders = [""];
  const found: { readonly name: string; readonly size: number }[] = [];
  for (let at = 0; at < Math.min(folders.length, mostFolders); at++) {
    const entries = await platform()
      .files.list(root + folders[at])
      .catch(() => []);
    for (const { kind, name, size } of entries) {
      const path = `${folders[at]}/${name}`;
      if (kind === "folder") folders.push(path);
      else if (kind === "file") found.push({ name: path.slice(1), size });
    }
  }
  return found;
}
