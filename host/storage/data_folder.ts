import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { isLocked, takeLock } from "./process_lock.ts";

export interface TakenFolder {
  /** Tells others where this host is. */
  announce(origin: string): void;
  release(): void;
}

/** Takes the folder for this process, since two hosts would spoil each other's files. */
export function takeDataFolder(dataFolder: string): TakenFolder {
  mkdirSync(join(dataFolder, "host"), { recursive: true, mode: 0o700 });
  const unlock = takeLock(lockPath(dataFolder));
  if (!unlock) throw new Error(`Another Lumora uses ${dataFolder}.`);
  const note = notePath(dataFolder);
  rmSync(note, { force: true });
  return {
    announce: (origin) => writeFileSync(note, JSON.stringify({ origin }), { mode: 0o600 }),
    release() {
      rmSync(note, { force: true });
      unlock();
    },
  };
}

/** The address of the host that uses the folder; null when there is none, or none that gets ready in time. */
export async function runningHost(dataFolder: string, patienceMs = 10_000): Promise<string | null> {
  const until = Date.now() + patienceMs;
  while (isLocked(lockPath(dataFolder))) {
    const origin = announcedOrigin(dataFolder);
    if (origin || Date.now() > until) return origin;
    await wait(50);
  }
  return null;
}

function announcedOrigin(dataFolder: string): string | null {
  try {
    const { origin } = JSON.parse(readFileSync(notePath(dataFolder), "utf8"));
    return typeof origin === "string" ? origin : null;
  } catch {
    return null;
  }
}

function lockPath(dataFolder: string): string {
  return join(dataFolder, "host", "lock");
}

function notePath(dataFolder: string): string {
  return join(dataFolder, "host", "running.json");
}
