import { open, rm } from "node:fs/promises";
import { dirname } from "node:path";
import { moveFile } from "./move_file.ts";

let begun = 0;

/** A name beside the path, for what takes its place when it is complete. */
export function unfinishedName(path: string): string {
  return `${path}.${process.pid}-${++begun}.new`;
}

/** Whether a process that died in the middle left this behind, once that process is gone. */
export function isUnfinished(name: string): boolean {
  return /\.\d+-\d+\.new$/.test(name);
}

/** Replaces a file in one step: after a crash there is the old content or the new one, never a part. */
export async function replaceFile(path: string, content: string | Uint8Array, flush = true): Promise<void> {
  const unfinished = unfinishedName(path);
  try {
    const file = await open(unfinished, "wx", 0o600);
    try {
      await file.writeFile(content);
      if (flush) await file.sync();
    } finally {
      await file.close();
    }
    await moveFile(unfinished, path);
  } catch (error) {
    await rm(unfinished, { force: true });
    throw error;
  }
  if (flush) await syncFolder(dirname(path));
}

/** The new name itself is on the disk only after this; Windows has no such call. */
async function syncFolder(path: string): Promise<void> {
  if (process.platform === "win32") return;
  const folder = await open(path);
  await folder.sync().finally(() => folder.close());
}
