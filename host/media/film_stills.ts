import { createHash } from "node:crypto";
import { stat } from "node:fs/promises";
import { PictureCache } from "../storage/picture_cache.ts";
import { ConverterDied, ConverterProcess } from "./converter/converter_process.ts";

const width = 480;
const limitMs = 15_000;
/** Whoever looks through a library asks again soon. */
const keptMs = 20_000;
const cacheLimitBytes = 128 * 1024 * 1024;
/** Stands for the picture of a film that gives none. */
const none = new Uint8Array([0]);

/** Pictures from the films on this device, made one at a time and kept on the disk. */
export class FilmStills {
  readonly #cache: PictureCache;
  #process: ConverterProcess | null = null;
  #end: NodeJS.Timeout | undefined;
  #last: Promise<unknown> = Promise.resolve();

  constructor(folder: string) {
    this.#cache = new PictureCache(folder, cacheLimitBytes);
  }

  /** A JPEG; null for a film that gives none. The path is a real one that may be read. */
  async still(path: string): Promise<Uint8Array | null> {
    const { size, mtimeMs } = await stat(path);
    const key = createHash("sha256").update(`${path}\n${size}\n${mtimeMs}`).digest("hex");
    const name = `${key}.jpg`;
    const kept = await this.#cache.read(name);
    if (kept) return kept.length > none.length ? new Uint8Array(kept) : null;
    const made = this.#last.then(() => this.#make(path));
    this.#last = made;
    const picture = await made;
    this.#cache.write(name, picture ?? none);
    return picture;
  }

  async close(): Promise<void> {
    clearTimeout(this.#end);
    await Promise.all([this.#process?.close(), this.#cache.close()]);
  }

  async #make(path: string): Promise<Uint8Array | null> {
    clearTimeout(this.#end);
    if (!this.#process?.alive) this.#process = new ConverterProcess();
    const process = this.#process;
    try {
      return await process.call("still", { path, width }, limitMs);
    } catch (error) {
      // What ends its reader would do it again
      if (error instanceof ConverterDied) this.#process = null;
      return null;
    } finally {
      this.#end = setTimeout(() => void process.close(), keptMs).unref();
    }
  }
}
