import { lstat, readdir, readFile } from "node:fs/promises";
import { dirname, join, parse } from "node:path";
import { isSubtitleName } from "./media_names.ts";

export interface FoundFile {
  readonly path: string;
  readonly name: string;
  readonly size: number;
  readonly modifiedMs: number;
}

/** All subtitles beside a medium together, in bytes. They go to the page in one message, which holds up both sides. */
const mostSubtitleBytes = 10 * 1024 * 1024;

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

/** The subtitle files in the folder of a medium: of too much text its own come first, then the short ones. */
export async function readSubtitlesBeside(medium: string, nameOf: (path: string) => string | null) {
  const files = await Array.fromAsync(filesBelow(dirname(medium), 0));
  const title = parse(medium).name;
  const isOwn = ({ name }: FoundFile) => Number(name.startsWith(title));
  const found: { name: string; bytes: Uint8Array; uri: string | null }[] = [];
  let left = mostSubtitleBytes;
  for (const file of files.sort((a, b) => isOwn(b) - isOwn(a) || a.size - b.size)) {
    if (!isSubtitleName(file.name) || file.size === 0 || file.size > left) continue;
    const bytes = await readFile(file.path).catch(() => null);
    if (!bytes) continue;
    left -= bytes.length;
    found.push({ name: file.name, bytes: new Uint8Array(bytes), uri: nameOf(file.path) });
  }
  return found;
}
