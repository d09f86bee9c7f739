/*
 * Opens the folder that holds streamed torrents and background downloads, measures it and frees
 * space in it. Sizes and last use come from each entry's journal or the platform, with the file
 * system as fallback. Pruning deletes by age until a budget is met, while emptying deletes
 * whatever the caller's check doesn't protect. Both name a download by its path below the root,
 * such as background_jobs/a, so the check must understand that form.
 */
import { channelNames, platform } from "../../platform/index.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";

const rootName = "tarvix_torrents_v3";
const legacyName = "tarvix_torrents_v2";
export const jobsName = "background_jobs";

let directory: Promise<string> | null = null;

/** Where the native engine keeps what it streamed. */
export function torrentCacheDirectory(): Promise<string> {
  directory ??= openCacheDirectory();
  // A failed opening is forgotten so that the next call tries again; the caller still gets the
  // rejection, because the original promise is returned.
  directory.catch(() => (directory = null));
  return directory;
}

async function openCacheDirectory(): Promise<string> {
  const { directories, files } = platform();
  const legacy = `${directories.cache}/${legacyName}`;
  try {
    if (await files.status(legacy)) {
      await files.remove(legacy);
      log("Removed legacy torrent cache with non-transactional fast-resume data");
    }
  } catch (error) {
    // A leftover old folder only costs space, so failing to remove it doesn't keep the cache from
    // opening.
    log(`Unable to remove legacy torrent cache: ${errorText(error)}`);
  }
  const root = `${directories.cache}/${rootName}`;
  await files.createFolder(root);
  return root;
}

/** Null when there is none that can be read. */
async function readTorrentCacheJournal(folder: string): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const journal: unknown = JSON.parse(await platform().files.readText(`${folder}/tarvix_cache.json`));
    return isJsonObject(journal) ? journal : null;
  } catch {
    return null;
  }
}

/** Bytes. */
async function torrentCacheEntrySize(folder: string): Promise<number> {
  try {
    const size = await platform().channel(channelNames.player).invoke("getAllocatedPathSize", { path: folder });
    if (typeof size === "number") return size;
  } catch (error) {
    log(`Unable to read allocated storage size: ${errorText(error)}`);
  }
  const journal = await readTorrentCacheJournal(folder);
  const retained = journal?.retained_bytes;
  // A journal's zero counts only after a clean shutdown; without that mark, the files are added up
  // instead.
  if (typeof retained === "number" && (retained > 0 || (retained === 0 && journal?.clean_shutdown === true))) {
    return Math.trunc(retained);
  }
  return lengthOfFiles(folder);
}

async function lengthOfFiles(folder: string): Promise<number> {
  let size = 0;
  for (const entry of await platform().files.list(folder)) {
    if (entry.kind === "file") size += entry.size;
    else if (entry.kind === "folder") size += await lengthOfFiles(`${folder}/${entry.name}`);
  }
  return size;
}

async function foldersIn(folder: string): Promise<string[]> {
  const { files } = platform();
  if (!(await files.status(folder))) return [];
  return (await files.list(folder)).filter(({ kind }) => kind === "folder").map(({ name }) => name);
}

async function jobKeysIn(root: string): Promise<string[]> {
  return (await foldersIn(`${root}/${jobsName}`)).map((name) => `${jobsName}/${name}`);
}

/** Bytes of everything that was streamed or is being downloaded. */
export async function torrentCacheSize(root: string): Promise<number> {
  // The jobs folder is measured here as one entry, and loose files directly in the root aren't
  // counted.
  const sizes = (await foldersIn(root)).map((name) => torrentCacheEntrySize(`${root}/${name}`));
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}

interface CacheEntry {
  readonly key: string;
  readonly size: number;
  readonly lastAccessMs: number;
}

/**
 * Deletes what was used longest ago, until the rest fits into the budget, and answers its size. `isNeeded` protects
 * the torrent that runs and downloads that go on later, by their path below the root.
 */
export async function pruneTorrentCache(
  root: string,
  maxTotalCacheBytes: number,
  isNeeded: (key: string) => boolean,
): Promise<number> {
  if (maxTotalCacheBytes < 0) throw new RangeError("maxTotalCacheBytes: Cannot be negative");
  const { files } = platform();
  // Jobs stand in for their common folder, so that each is weighed and deleted alone instead of
  // all going together.
  const keys = [...(await foldersIn(root)).filter((name) => name !== jobsName), ...(await jobKeysIn(root))];
  const entries = await Promise.all(
    keys.map(async (key): Promise<CacheEntry> => {
      const path = `${root}/${key}`;
      const lastAccess = (await readTorrentCacheJournal(path))?.last_access_ms;
      // Without a journal time the folder's modification time decides, and without either 0 puts
      // the entry first in line for deletion.
      const lastAccessMs =
        typeof lastAccess === "number" ? Math.trunc(lastAccess) : ((await files.status(path))?.modifiedMs ?? 0);
      return { key, size: await torrentCacheEntrySize(path), lastAccessMs };
    }),
  );
  let total = entries.reduce((sum, { size }) => sum + size, 0);
  for (const { key, size } of entries.sort((a, b) => a.lastAccessMs - b.lastAccessMs)) {
    // With a budget of 100 and sizes 60, 50 and 30 from the oldest on, 140 drops to 80 and the
    // loop ends. Protected entries and failed deletions stay in the total, so the answer can
    // exceed the budget.
    if (total <= maxTotalCacheBytes) break;
    if (isNeeded(key)) continue;
    try {
      await files.remove(`${root}/${key}`);
      total = Math.max(0, total - size);
      log(`Pruned torrent cache ${key} (${Math.floor(size / 1_048_576)} MiB).`);
    } catch (error) {
      log(`Unable to prune torrent cache ${key}: ${errorText(error)}`);
    }
  }
  return total;
}

/** Deletes all that nobody needs, and answers the bytes that it took. */
export async function emptyTorrentCache(isNeeded: (key: string) => boolean): Promise<number> {
  const root = await torrentCacheDirectory();
  const { files } = platform();
  const before = await torrentCacheSize(root);
  // Takes loose files in the root too, which pruning passes over.
  const others = (await files.list(root)).map(({ name }) => name).filter((name) => name !== jobsName);
  // Unlike in pruning, a failed deletion rejects the call and leaves the remaining entries in
  // place.
  for (const key of [...others, ...(await jobKeysIn(root))]) if (!isNeeded(key)) await files.remove(`${root}/${key}`);
  // Measured anew rather than summed; the floor of 0 covers a cache that grew meanwhile.
  return Math.max(0, before - (await torrentCacheSize(root)));
}
