import { createHash } from "node:crypto";
import { mkdir, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { replaceFile } from "../storage/replace_file.ts";
import { ConverterDied, ConverterProcess } from "./converter/converter_process.ts";

const width = 480;
const limitMs = 15_000;
/** Whoever looks through a library asks again soon. */
const keptMs = 20_000;

/** Pictures from the films on this device, made one at a time and kept on the disk. */
export class FilmStills {
  readonly #folder: string;
  #process: ConverterProcess | null = null;
  #end: NodeJS.Timeout | undefined;
  #last: Promise<unknown> = Promise.resolve();

  constructor(folder: string) {
    this.#folder = folder;
  }

  /** A JPEG; null for a film that gives none. The path is a real one that may be read. */
  async still(path: string): Promise<Uint8Array | null> {
    const { size, mtimeMs } = await stat(path);
    const key = createHash("sha256").update(`${path}\n${size}\n${mtimeMs}`).digest("hex");
    const kept = join(this.#folder, `${key}.jpg`);
    const known = await readFile(kept).catch(() => null);
    // An empty file stands for a film without a picture
    if (known) return known.length > 0 ? new Uint8Array(known) : null;
    const made = this.#last.then(() => this.#make(path));
    this.#last = made;
    const picture = await made;
    await mkdir(this.#folder, { recursive: true });
    await replaceFile(kept, picture ?? new Uint8Array(), false);
    return picture;
  }

  async close(): Promise<void> {
    clearTimeout(this.#end);
    await this.#process?.close();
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
