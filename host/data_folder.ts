import { mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import { setTimeout as wait } from "node:timers/promises";

export class DataFolderInUseError extends Error {
  constructor(dataFolder: string) {
    super(`Another Lumora uses ${dataFolder}.`);
    this.name = "DataFolderInUseError";
  }
}

export interface TakenFolder {
  /** Tells others where this host is. */
  announce(origin: string): void;
  release(): void;
}

/**
 * Takes the folder for this process, since two hosts would spoil each other's files. The lock is a database's, which
 * the system lifts when the process dies in whatever way.
 */
export function takeDataFolder(dataFolder: string): TakenFolder {
  mkdirSync(join(dataFolder, "host"), { recursive: true, mode: 0o700 });
  const lock = new DatabaseSync(join(dataFolder, "host", "lock"));
  try {
    lock.exec("PRAGMA busy_timeout = 0; BEGIN EXCLUSIVE");
  } catch (error) {
    lock.close();
    if ((error as { errcode?: number }).errcode === sqliteBusy) throw new DataFolderInUseError(dataFolder);
    throw error;
  }
  const note = notePath(dataFolder);
  rmSync(note, { force: true });
  return {
    announce: (origin) => writeFileSync(note, JSON.stringify({ origin }), { mode: 0o600 }),
    release() {
      rmSync(note, { force: true });
      lock.close();
    },
  };
}

/** The address of the host that uses the folder; null when there is none, or none that gets ready in time. */
export async function runningHost(dataFolder: string, patienceMs = 10_000): Promise<string | null> {
  const until = Date.now() + patienceMs;
  while (isTaken(dataFolder)) {
    const origin = announcedOrigin(dataFolder);
    if (origin || Date.now() > until) return origin;
    await wait(50);
  }
  return null;
}

const sqliteBusy = 5;

function isTaken(dataFolder: string): boolean {
  try {
    const lock = new DatabaseSync(join(dataFolder, "host", "lock"), { readOnly: true });
    try {
      lock.exec("PRAGMA busy_timeout = 0; SELECT * FROM sqlite_schema");
      return false;
    } catch (error) {
      return (error as { errcode?: number }).errcode === sqliteBusy;
    } finally {
      lock.close();
    }
  } catch {
    return false;
  }
}

function announcedOrigin(dataFolder: string): string | null {
  try {
    const { origin } = JSON.parse(readFileSync(notePath(dataFolder), "utf8"));
    return typeof origin === "string" ? origin : null;
  } catch {
    return null;
  }
}

function notePath(dataFolder: string): string {
  return join(dataFolder, "host", "running.json");
}
