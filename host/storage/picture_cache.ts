import { mkdir, readdir, readFile, rm, stat, utimes } from "node:fs/promises";
import { join } from "node:path";
import { isUnfinished, replaceFile } from "./replace_file.ts";

/** What all callers name their pictures, finished or not. Whatever else lies in the folder is its user's. */
const ownName = /^[0-9a-f]{64}(\.jpg)?(\.\d+-\d+\.new)?$/;

/** A folder of pictures within a size; those used longest ago go first. */
export class PictureCache {
  readonly #folder: string;
  readonly #limitBytes: number;
  /** Sizes by name, the one used longest ago first. */
  readonly #sizes = new Map<string, number>();
  readonly #opened: Promise<void>;
  readonly #used = new Set<string>();
  /** On their way to the disk. */
  readonly #writing = new Map<string, { bytes: Uint8Array; done: Promise<void> }>();
  #total = 0;

  constructor(folder: string, limitBytes: number) {
    this.#folder = folder;
    this.#limitBytes = limitBytes;
    this.#opened = this.#open();
  }

  /** `name` is 64 hex digits, with or without ".jpg". */
  async read(name: string): Promise<Uint8Array | null> {
    await this.#opened;
    const writing = this.#writing.get(name);
    if (writing) return writing.bytes;
    const size = this.#sizes.get(name);
    if (size === undefined) return null;
    try {
      const bytes = await readFile(join(this.#folder, name));
      if (this.#sizes.delete(name)) this.#sizes.set(name, size);
      this.#used.add(name);
      return bytes;
    } catch {
      // Somebody emptied the folder.
      this.#forget(name);
      return null;
    }
  }

  /** Goes on by itself; a picture that can't be kept is fetched again one day. */
  write(name: string, bytes: Uint8Array): void {
    const done = this.#write(name, bytes)
      .catch(() => {})
      .finally(() => this.#writing.delete(name));
    this.#writing.set(name, { bytes, done });
  }

  /** Writes down which pictures were used, for the next start. */
  async close(): Promise<void> {
    await this.#opened;
    await Promise.all([...this.#writing.values()].map(({ done }) => done));
    const now = Date.now() / 1000;
    const used = [...this.#sizes.keys()].filter((name) => this.#used.has(name));
    // The order within this run lies in the last moments before now.
    await Promise.allSettled(
      used.map((name, index) => {
        const time = now - (used.length - index) / 1000;
        return utimes(join(this.#folder, name), time, time);
      }),
    );
  }

  async #open(): Promise<void> {
    try {
      await mkdir(this.#folder, { recursive: true });
      const names = (await readdir(this.#folder)).filter((name) => ownName.test(name));
      const found = await Promise.all(
        names.map(async (name) => {
          const { size, mtimeMs } = await stat(join(this.#folder, name));
          return { name, size, mtimeMs };
        }),
      );
      found.sort((a, b) => a.mtimeMs - b.mtimeMs);
      for (const { name, size } of found) {
        // Left over from a run that was cut short.
        if (size === 0 || isUnfinished(name)) await rm(join(this.#folder, name), { force: true });
        else this.#remember(name, size);
      }
      await this.#makeRoom();
    } catch {
      // Without a usable folder every picture is fetched.
    }
  }

  async #write(name: string, bytes: Uint8Array): Promise<void> {
    await this.#opened;
    if (bytes.length > this.#limitBytes / 8) return;
    // The user may have cleared the storage since the last one
    await mkdir(this.#folder).catch(() => {});
    await replaceFile(join(this.#folder, name), bytes, false);
    this.#forget(name);
    this.#remember(name, bytes.length);
    await this.#makeRoom();
  }

  async #makeRoom(): Promise<void> {
    while (this.#total > this.#limitBytes) {
      const oldest = this.#sizes.keys().next().value!;
      this.#forget(oldest);
      await rm(join(this.#folder, oldest), { force: true });
    }
  }

  #remember(name: string, size: number): void {
    this.#sizes.set(name, size);
    this.#total += size;
  }

  #forget(name: string): void {
    this.#total -= this.#sizes.get(name) ?? 0;
    this.#sizes.delete(name);
  }
}
