import { lstat, readdir, readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { SubtitleFile } from "../../../src/shared/channels/folders.ts";
import { subtitlesBeside } from "../../../src/shared/subtitles/files/subtitles_beside.ts";

export interface FoundFile {
  readonly path: string;
  readonly name: string;
  readonly size: number;
  readonly modifiedMs: number;
}

/** Every file below a folder; links are not followed, and what can't be read is left out. */
export async function* filesBelow(folder: string, maxDepth = 12): AsyncGenerator<FoundFile> {
  for (const entry of await readdir(folder, { withFileTypes: true }).catch(() => [])) {
    const path = join(folder, entry.name);
    if (entry.isDirectory() && maxDepth > 0) yield* filesBelow(path, maxDepth - 1);
    if (!entry.isFile()) continue;
    const status = await lstat(path).catch(() => null);
    if (status) yield { path, name: entry.name, size: status.size, modifiedMs: Math.round(status.mtimeMs) };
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

/** The subtitle files in the folder of a medium. */
export async function readSubtitlesBeside(medium: string, nameOf: (path: string) => string | null) {
  const files = await Array.fromAsync(filesBelow(dirname(medium), 0));
  const found: SubtitleFile[] = [];
  for (const file of subtitlesBeside(basename(medium), files)) {
    const bytes = await readFile(file.path).catch(() => null);
    if (bytes) found.push({ name: file.name, bytes: new Uint8Array(bytes), uri: nameOf(file.path) });
  }
  return found;
}
