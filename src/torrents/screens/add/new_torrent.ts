/*
 * Holds the state of a torrent that is about to be added, as signals the dialog reads. A source is
 * resolved into metadata and a download folder, which selects all files and starts a look at the
 * storage. Choices then change the selection, the folder and the switches, and `confirm` checks
 * the room again before it builds the task. Closing is final: an abort signal stops the lookup,
 * and results that arrive later are dropped.
 */
import { computed, type ReadonlySignal, signal } from "@preact/signals";
import { pickDownloadDirectory, resolveDownloadDirectory } from "../../../player_kit/settings/download_directory.ts";
import { checkTypedFile } from "../../../player_kit/sources/typed_place.ts";
import { find } from "../../../services/registry.ts";
import { formatByteSize } from "../../../shared/file_size_text.ts";
import type { TarvixTorrentMetadata } from "../../../shared/torrent_status.ts";
import { pick } from "../../../ui_kit/index.ts";
import { availableBytes, canFit } from "../../engine/tasks/storage_status.ts";
import type { NewTorrentTask, TorrentStorageStatus } from "../../engine/tasks/torrent_downloads.ts";
import type { TorrentToAdd } from "../../engine/tasks/torrent_downloads_page.ts";
import { torrentFaultText } from "../../engine/torrent_fault_text.ts";
import { pickTorrentFile } from "./pick_torrent_file.ts";

/** What was found under the source, and what of it is to be downloaded. */
interface Found {
  readonly metadata: TarvixTorrentMetadata;
  /**
   * Kept with the metadata so that both appear and vanish together. A change of folder makes a new
   * object, since a signal reports a new value and not a changed field.
   */
  readonly directory: string;
}

/** What the user enters and chooses before a torrent is added. */
export class NewTorrent {
  readonly #source = signal("");
  readonly #found = signal<Found | null>(null);
  /**
   * Holds the `index` of files, not their places in the list.
   */
  readonly #selection = signal<ReadonlySet<number>>(new Set());
  /**
   * Null until a first status arrives; after that a failed load leaves the old one.
   */
  readonly #storage = signal<TorrentStorageStatus | null>(null);
  readonly #isResolving = signal(false);
  readonly #error = signal<string | null>(null);
  #displayName: string;
  /**
   * Number of the newest storage request; answers to older ones are ignored.
   */
  #lastStorageLoad = 0;
  readonly #closed = new AbortController();

  readonly isSequential = signal(false);
  readonly startsNow = signal(true);

  /**
   * With lengths 700, 300 and 50 at indexes 0, 1 and 2, the selection {0, 2} gives 750. Without
   * metadata the sum is 0.
   */
  readonly selectedBytes = computed(() => {
    const selection = this.#selection.value;
    const files = this.#found.value?.metadata.files ?? [];
    return files.reduce((sum, { index, length }) => sum + (selection.has(index) ? length : 0), 0);
  });
  /**
   * An unknown storage counts as enough, so a failed status does not block the user.
   */
  readonly fits = computed(() => {
    const storage = this.#storage.value;
    return storage === null || canFit(storage, this.selectedBytes.value);
  });
  /** As far as is known; `confirm` looks again. */
  readonly canDownload = computed(() => this.#selection.value.size > 0 && this.fits.value);

  constructor({ source, displayName }: TorrentToAdd) {
    this.#source.value = source;
    this.#displayName = displayName;
    // Not awaited, as a constructor cannot wait; failures reach the user through `error`.
    if (source.trim() !== "") void this.resolve();
  }

  get source(): ReadonlySignal<string> {
    return this.#source;
  }
  /** Null until the source was read. */
  get found(): ReadonlySignal<Found | null> {
    return this.#found;
  }
  get selection(): ReadonlySignal<ReadonlySet<number>> {
    return this.#selection;
  }
  get storage(): ReadonlySignal<TorrentStorageStatus | null> {
    return this.#storage;
  }
  get isResolving(): ReadonlySignal<boolean> {
    return this.#isResolving;
  }
  get error(): ReadonlySignal<string | null> {
    return this.#error;
  }

  /**
   * A name that came with the source wins over the one in the metadata. It is empty when neither
   * is there.
   */
  get name(): string {
    return this.#displayName.trim() || (this.#found.value?.metadata.name ?? "");
  }

  /** A name that came with another source goes with it. */
  enterSource(text: string, displayName = ""): void {
    // Clearing `found` is what keeps the old metadata from being added under the new text:
    // `confirm` gives null without it. The old selection may stay, because the next `resolve`
    // replaces it.
    this.#source.value = text;
    this.#displayName = displayName;
    this.#found.value = null;
  }

  /**
   * Needs a new set each time: the same set with changed contents would not notify anyone.
   */
  select(indexes: ReadonlySet<number>): void {
    this.#selection.value = indexes;
  }

  async resolve(): Promise<void> {
    const source = this.#source.peek().trim();
    // One lookup at a time; a second call returns at once and does not queue.
    if (source === "" || this.#isResolving.peek()) return;
    this.#isResolving.value = true;
    this.#error.value = null;
    this.#found.value = null;
    try {
      const metadata = await readMetadata(source, this.#closed.signal);
      const directory = await resolveDownloadDirectory();
      if (this.#isClosed) return;
      // Set before `found`, because `found` brings up the choices and they would otherwise start
      // with the selection of the previous torrent.
      this.#selection.value = new Set(metadata.files.map(({ index }) => index));
      this.#found.value = { metadata, directory };
      // Not awaited: the choices appear at once and the storage figures follow.
      void this.#refreshStorage();
    } catch (error) {
      this.#error.value = torrentFaultText(error);
    } finally {
      // Also runs after the early return above, so the flag cannot stay set.
      this.#isResolving.value = false;
    }
  }

  async chooseLocalFile(): Promise<void> {
    const picked = await pickTorrentFile();
    if (!picked || this.#isClosed) return;
    this.enterSource(picked.source, picked.displayName);
    await this.resolve();
  }

  async chooseDirectory(): Promise<void> {
    const directory = await pickDownloadDirectory(this.#found.peek()?.directory ?? null);
    // Read again after the picker, since the source may have been edited meanwhile; a folder
    // without a found torrent is dropped.
    const found = this.#found.peek();
    if (directory === null || !found || this.#isClosed) return;
    this.#found.value = { ...found, directory };
    await this.#refreshStorage();
  }

  /** Null when there is nothing to add, or no room for it. */
  async confirm(): Promise<NewTorrentTask | null> {
    if (this.#selection.peek().size === 0) return null;
    // Space may have changed since the last look, and `fits` below is computed from this status.
    await this.#refreshStorage();
    const found = this.#found.peek();
    if (!found || this.#isClosed) return null;
    if (!this.fits.peek()) {
      this.#error.value = this.noRoomText();
      return null;
    }
    return {
      source: this.#source.peek().trim(),
      sourceVerified: true,
      displayName: this.name,
      metadata: found.metadata,
      downloadDirectory: found.directory,
      selectedFileIndexes: this.#selection.peek(),
      sequentialDownload: this.isSequential.peek(),
      startNow: this.startsNow.peek(),
    };
  }

  /**
   * Without a status the available amount reads "Unavailable".
   */
  noRoomText(): string {
    const needed = formatByteSize(this.selectedBytes.value);
    const storage = this.#storage.value;
    const available = sizeOrUnavailable(storage && availableBytes(storage));
    return pick(
      `No se puede agregar: se necesitan ${needed} y hay ${available} disponibles.`,
      `Cannot add: ${needed} is required and ${available} is available.`,
    );
  }

  /** Whatever is being looked up is no longer wanted. */
  close(): void {
    this.#closed.abort();
  }

  get #isClosed(): boolean {
    return this.#closed.signal.aborted;
  }

  /** The last status stays when there is no new one. */
  async #refreshStorage(): Promise<void> {
    // If load 1 answers after load 2 was started for another folder, 1 no longer equals 2 and its
    // figures are dropped.
    const load = ++this.#lastStorageLoad;
    try {
      const status = await find("torrentDownloads").torrentStorageStatus(this.#found.peek()?.directory);
      if (load === this.#lastStorageLoad) this.#storage.value = status;
    } catch {
      // The queue looks once more before it takes the torrent
    }
  }
}

/** A typed text that is no torrent is told for what it is. */
async function readMetadata(source: string, signal: AbortSignal): Promise<TarvixTorrentMetadata> {
  try {
    return await find("torrentDownloads").resolveMetadata(source, signal);
  } catch (error) {
    // If this check throws, its error replaces the first one; if it passes, the first is thrown
    // below. Magnet and web addresses skip it, and so does an aborted lookup.
    if (!signal.aborted && !/^(magnet|https?):/i.test(source)) await checkTypedFile(source, localFileLabel());
    throw error;
  }
}

export const localFileLabel = () => pick("Archivo local", "Local file");

/**
 * Null alone means unknown; 0 is formatted as a size.
 */
export function sizeOrUnavailable(bytes: number | null): string {
  return bytes === null ? pick("No disponible", "Unavailable") : formatByteSize(bytes);
}
