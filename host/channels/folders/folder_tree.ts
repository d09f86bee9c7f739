import { lstatSync, type Stats } from "node:fs";
import { lstat, readdir, readFile } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { setImmediate } from "node:timers/promises";
import type { SubtitleFile } from "../../../src/shared/channels/folders.ts";
import { subtitlesBeside } from "../../../src/shared/subtitles/files/subtitles_beside.ts";
import { isHiddenName } from "./media_names.ts";

/** A film may lie among everything that its user ever downloaded. */
const mostFoldersOfFilm = 200;

export interface FoundFile {
  readonly path: string;
  readonly name: string;
  readonly size: number;
  readonly modifiedMs: number;
}

/**
 * Every file below a folder, the nearest first. Links and hidden folders are not followed, and what can't be read is left
 * out. `mostFolders`: how many to look into at most, the folder itself among them.
 */
export async function* filesBelow(folder: string, mostFolders = 100_000): AsyncGenerator<FoundFile> {
  const folders = [folder];
  for (let at = 0; at < Math.min(folders.length, mostFolders); at++) {
    const parent = folders[at]!;
    const entries = await readdir(parent, { withFileTypes: true }).catch(() => []);
    const names = entries.filter((entry) => entry.isFile()).map(({ name }) => name);
    const statuses = await statusesOf(names.map((name) => join(parent, name)));
    for (const [index, name] of names.entries()) {
      const status = statuses[index];
      if (status) yield { path: join(parent, name), name, size: status.size, modifiedMs: Math.round(status.mtimeMs) };
    }
    for (const entry of entries) {
      if (entry.isDirectory() && !isHiddenName(entry.name)) folders.push(join(parent, entry.name));
    }
  }
}

/** Above it a disk isn't one that answers at once. Milliseconds. */
const slowAnswerMs = 2;
const longestTurnMs = 8;

/** A quick disk has answered before one could wait for it, which makes thousands of files a matter of moments. */
async function statusesOf(paths: readonly string[]): Promise<(Stats | null)[]> {
  const statuses: (Stats | null)[] = [];
  let turn = performance.now();
  for (let last = turn; statuses.length < paths.length; ) {
    statuses.push(statusNow(paths[statuses.length]!));
    const now = performance.now();
    if (now - last > slowAnswerMs) break;
    last = now;
    if (now - turn < longestTurnMs) continue;
    await setImmediate();
    turn = last = performance.now();
  }
  const others = paths.slice(statuses.length).map((path) => lstat(path).catch(() => null));
  return [...statuses, ...(await Promise.all(others))];
}

function statusNow(path: string): Stats | null {
  try {
    return lstatSync(path);
  } catch {
    return null;
  }
}

/** The bytes that a file or folder takes on the disk, which for a file with holes is less than its length. */
export async function allocatedSize(path: string): Promise<number> {
  const status = await lstat(path).catch(() => null);
  if (!status) return 0;
  let size = status.isFile() ? status.blocks * 512 : 0;
  // Windows doesn't tell the blocks.
  if (process.platform === "win32" && status.isFile()) size = status.size;
  if (!status.isDirectory()) return size;
  for (const name of await readdir(path).catch(() => [])) size += await allocatedSize(join(path, name));
  return size;
}

/** The subtitles of a video in a folder and those in it, named by their paths from there. `placeOf`: what the page calls a path. */
export async function readSubtitles(
  folder: string,
  video: string,
  placeOf: (path: string) => string,
): Promise<SubtitleFile[]> {
  const files = await Array.fromAsync(filesBelow(folder, mostFoldersOfFilm), (file) => {
    return { ...file, name: relative(folder, file.path).replaceAll(sep, "/") };
  });
  const found: SubtitleFile[] = [];
  for (const { file, isOwn } of subtitlesBeside(video, files)) {
    const bytes = await readFile(file.path).catch(() => null);
    if (bytes) found.push({ name: file.name, bytes: new Uint8Array(bytes), uri: placeOf(file.path), isOwn });
  }
  return found;
}
