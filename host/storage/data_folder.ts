import { accessSync, constants, mkdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { isLocked, takeLock } from "./process_lock.ts";
import { isUnfinished } from "./replace_file.ts";

export interface TakenFolder {
  /** Tells others where this host is. */
  announce(origin: string): void;
  release(): void;
}

/** What was watched is nobody's business on this machine. Fails with a sentence for the user. */
export function makeDataFolder(dataFolder: string): void {
  try {
    mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
    accessSync(dataFolder, constants.W_OK);
  } catch {
    throw new Error(`Lumora can't write in ${dataFolder}. Choose another folder: npm start -- --data FOLDER`);
  }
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

/** Removes what an earlier host could not finish writing. The folder must be taken, and nobody writing in it yet. */
export async function removeUnfinished(dataFolder: string): Promise<void> {
  const left = (await readdir(dataFolder, { withFileTypes: true })).map(async (entry) => {
    const inside = entry.isDirectory() && !crowded.includes(entry.name);
    const recursive = entry.name !== "versions";
    const names = inside ? await readdir(join(dataFolder, entry.name), { recursive }) : [];
    return [entry.name, ...names.map((name) => join(entry.name, name))].filter(isUnfinished);
  });
  for (const name of (await Promise.all(left)).flat()) {
    await rm(join(dataFolder, name), { recursive: true, force: true });
  }
}

/** Whoever keeps many files there looks after them. */
const crowded = ["pictures", "sample", "unseen_browser", "window"];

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
