/*
 * Measures what the players occupy on the disk, publishes it as signals and deletes it on request.
 * Setting a folder starts a refresh, whose measurements run side by side; each publishes its
 * result only if the folder is still the one it began with. Clearing pauses the players and stops
 * the torrent queue before it deletes anything, then measures again. The torrent and web download
 * services are looked up at each use, and an absent one counts as nothing to measure or clear.
 */
import { type ReadonlySignal, signal } from "@preact/signals";
import { findOrNull } from "../../../services/registry.ts";
import { errorText, log } from "../../../shared/log.ts";
import { readableStoragePath } from "../download_directory.ts";
import { pauseAllControllers } from "./open_players.ts";
import {
  clearManagedDownloads,
  clearPlayerCache,
  freeDiskSpace,
  managedDownloadsSize,
  playerCacheSize,
} from "./player_storage.ts";

/** What the players have on the disk. Sizes in bytes; null: unknown. */
export class StoredData {
  readonly #folder = signal<string | null>(null);
  readonly #folderLabel = signal("");
  readonly #freeBytes = signal<number | null>(null);
  readonly #cacheBytes = signal<number | null>(null);
  readonly #downloadsBytes = signal<number | null>(null);
  readonly #isClearing = signal(false);

  /** Of the complete downloads. */
  readonly folder: ReadonlySignal<string | null> = this.#folder;
  /** As the user knows it; empty without a folder. */
  readonly folderLabel: ReadonlySignal<string> = this.#folderLabel;
  /** Where that folder lies. */
  readonly freeBytes: ReadonlySignal<number | null> = this.#freeBytes;
  /** Of torrents and players together. */
  readonly cacheBytes: ReadonlySignal<number | null> = this.#cacheBytes;
  readonly downloadsBytes: ReadonlySignal<number | null> = this.#downloadsBytes;
  readonly isClearing: ReadonlySignal<boolean> = this.#isClearing;

  async useFolder(folder: string | null): Promise<void> {
    // Set before the first await, so that measurements still running for the previous folder
    // notice the change and drop their results.
    this.#folder.value = folder;
    this.#folderLabel.value = folder === null ? "" : await readableStoragePath(folder);
    await this.refresh();
  }

  async refresh(): Promise<void> {
    await Promise.all([this.refreshFreeSpace(), this.refreshSizes()]);
  }

  async refreshFreeSpace(): Promise<void> {
    const folder = this.#folder.peek();
    if (folder === null) return;
    const freeBytes = await freeDiskSpace(folder);
    if (folder === this.#folder.peek()) this.#freeBytes.value = freeBytes;
  }

  async refreshSizes(): Promise<void> {
    const folder = this.#folder.peek();
    // Each measurement turns its own failure into null, so one that fails doesn't discard the
    // other two.
    const [torrents, players, downloads] = await Promise.all([
      measureStorageUsage("torrent cache", async () => findOrNull("torrentStorage")?.torrentCacheSize() ?? 0),
      measureStorageUsage("player cache", playerCacheSize),
      measureStorageUsage("complete downloads", async () => (folder === null ? 0 : managedDownloadsSize(folder))),
    ]);
    if (folder !== this.#folder.peek()) return;
    // Unknown only when both failed: null and 500 give 500, null and null give null.
    this.#cacheBytes.value = torrents === null && players === null ? null : (torrents ?? 0) + (players ?? 0);
    this.#downloadsBytes.value = downloads;
  }

  /** Deletes all of it and answers what became free. What fails ends it, and what was deleted before stays so. */
  async clear(): Promise<number> {
    const folder = this.#folder.peek();
    // No await lies between this check and setting the flag, so two calls can't both get past it.
    if (this.#isClearing.peek() || folder === null) return 0;
    this.#isClearing.value = true;
    try {
      await pauseAllControllers();
      const torrents = findOrNull("torrentStorage");
      await torrents?.clearTorrentTasks(folder);
      // The elements are awaited one after another, so a failure keeps the later deletions from
      // starting.
      const freed = [
        (await torrents?.clearTorrentCache()) ?? 0,
        await clearPlayerCache(),
        await clearManagedDownloads(folder),
      ];
      // Has to follow the deletion, since it forgets the downloads whose folder is gone.
      await findOrNull("webDownloadStorage")?.forgetRemovedDownloads();
      await this.refresh();
      return freed.reduce((sum, size) => sum + size, 0);
    } finally {
      this.#isClearing.value = false;
    }
  }
}

async function measureStorageUsage(label: string, measure: () => Promise<number>): Promise<number | null> {
  try {
    // The await matters: a bare return would let a rejection pass by the catch below.
    return await measure();
  } catch (error) {
    log(`Unable to calculate ${label} storage usage: ${errorText(error)}`);
    return null;
  }
}
