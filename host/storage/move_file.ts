import { rename } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";

/** Windows refuses to move or replace a file that another program reads, as virus scanners do with each new one. */
const patienceMs = process.platform === "win32" ? 3000 : 0;

/** Replaces what is there. */
export async function moveFile(from: string, to: string): Promise<void> {
  for (const until = performance.now() + patienceMs; ; ) {
    try {
      return await rename(from, to);
    } catch (error) {
      const isInUse = /^(EPERM|EACCES|EBUSY)$/.test((error as NodeJS.ErrnoException).code ?? "");
      if (!isInUse || performance.now() >= until) throw error;
    }
    // Often, since a file may be free for a moment only
    await wait(5);
  }
}
