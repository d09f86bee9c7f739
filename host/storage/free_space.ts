import { lstat, statfs } from "node:fs/promises";
import { dirname } from "node:path";

/** Bytes that may still be written there, or where the nearest folder that exists is. */
export async function freeSpaceAt(path: string): Promise<number> {
  let folder = path;
  while (!(await lstat(folder).catch(() => null)) && dirname(folder) !== folder) folder = dirname(folder);
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}
