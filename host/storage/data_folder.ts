import {
  accessSync,
  chmodSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { readdir, rm } from "node:fs/promises";
import { join, resolve } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { defaultDataFolder } from "../settings.ts";
import { isLocked, takeLock } from "./process_lock.ts";
import { isUnfinished } from "./replace_file.ts";

export interface TakenFolder {
  /** Tells others where this host is. */
  announce(origin: string): void;
  release(): void;
}

/**
 * What was watched is nobody's business on this machine. A folder with things of others is left as it is, since much in
 * a data folder is swept. Fails with a sentence for the user.
 */
export function makeDataFolder(dataFolder: string): void {
  let isOurs: boolean;
  try {
    mkdirSync(dataFolder, { recursive: true, mode: 0o700 });
    accessSync(dataFolder, constants.W_OK);
    const isInUse = isMarked(dataFolder);
    isOurs = isInUse || isEmpty(dataFolder) || dataFolder === resolve(defaultDataFolder());
    if (isOurs && !isInUse) closeToOthers(dataFolder);
    if (isOurs) mark(dataFolder);
  } catch {
    throw new Error(`Lumora can't write in ${dataFolder}. Choose another folder: npm start -- --data FOLDER`);
  }
  if (isOurs) return;
  const inside = join(dataFolder, "Lumora");
  throw new Error(`${dataFolder} holds other things, so give Lumora a folder in it: npm start -- --data "${inside}"`);
}

/** One that was made by hand is open. */
function closeToOthers(dataFolder: string): void {
  try {
    chmodSync(dataFolder, 0o700);
  } catch {
    // It is another user's, or on a drive without such rights.
  }
}

/** Settings may wait there, with the copies that editors make of them. */
function isEmpty(dataFolder: string): boolean {
  return readdirSync(dataFolder).every((name) => /settings\.json|\.DS_Store/.test(name));
}

/** The lock is the mark. Some remove it by hand, or have copied a folder in use without it. */
function isMarked(dataFolder: string): boolean {
  return [lockPath(dataFolder), join(dataFolder, "host", "secret")].some((path) => existsSync(path));
}

/** At once, since the next start may find a folder that this one has only begun to fill. */
function mark(dataFolder: string): void {
  mkdirSync(join(dataFolder, "host"), { recursive: true, mode: 0o700 });
  if (!existsSync(lockPath(dataFolder))) writeFileSync(lockPath(dataFolder), "", { flag: "a" });
}

/** Takes the folder for this process, since two hosts would spoil each other's files. */
export function takeDataFolder(dataFolder: string): TakenFolder {
  mark(dataFolder);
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

/**
 * Removes what an earlier host could not finish writing. The folder must be taken, and nobody writing in it yet. It may
 * have been chosen when it already held things of its user's.
 */
export async function removeUnfinished(dataFolder: string): Promise<void> {
  const left = (await readdir(dataFolder, { withFileTypes: true })).map(async (entry) => {
    if (!entry.isDirectory()) return ownFiles.test(entry.name) ? [entry] : [];
    if (!sweptFolders.includes(entry.name)) return [];
    const recursive = entry.name !== "versions";
    // With their types, links are not followed
    return readdir(join(dataFolder, entry.name), { recursive, withFileTypes: true });
  });
  for (const { parentPath, name } of (await Promise.all(left)).flat()) {
    if (isUnfinished(name)) await rm(join(parentPath, name), { recursive: true, force: true });
  }
}

const ownFiles = /^(preferences|granted_places|push_topics|renderer)\.json\./;

/** Whoever keeps many files elsewhere looks after them. */
const sweptFolders = ["cache", "host", "support", "temporary", "versions"];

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
