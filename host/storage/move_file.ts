import { rename } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";

/** Windows refuses to move or replace a file that another program reads, as virus scanners do with each new one. */
const waitsMs = process.platform === "win32" ? [5, 10, 20, 50, 100, 200, 500, 1000] : [];

/** Replaces what is there. */
export async function moveFile(from: string, to: string): Promise<void> {
  for (const ms of waitsMs) {
    try {
      return await rename(from, to);
    } catch (error) {
      if (!/^(EPERM|EACCES|EBUSY)$/.test((error as NodeJS.ErrnoException).code ?? "")) throw error;
    }
    await wait(ms);
  }
  await rename(from, to);
}
