import { readFileSync, renameSync } from "node:fs";
import { replaceFile } from "./replace_file.ts";

/** One JSON value in a file of its own, read at the start and written in the order of the calls. */
export class StateFile {
  readonly #path: string;
  #waiting: { content: string; written: Promise<void> } | null = null;
  #last: Promise<void> = Promise.resolve();

  constructor(path: string) {
    this.#path = path;
  }

  /** Null when there is none. One that can't be read is kept under another name, so that nothing overwrites it. */
  read(log: (line: string) => void): unknown {
    try {
      return JSON.parse(readFileSync(this.#path, "utf8"));
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === "ENOENT") return null;
      if (code !== "EISDIR" && !(error instanceof SyntaxError)) throw error;
      const aside = `${this.#path}.unreadable-${Date.now()}`;
      renameSync(this.#path, aside);
      log(`${this.#path} could not be read. It is kept as ${aside}.`);
      return null;
    }
  }

  /** Ends when this value, or a later one, is on the disk. */
  write(value: unknown): Promise<void> {
    const content = JSON.stringify(value, null, 1);
    if (this.#waiting) {
      this.#waiting.content = content;
      return this.#waiting.written;
    }
    const waiting = { content, written: Promise.resolve() };
    waiting.written = this.#last
      .catch(() => {})
      .then(() => {
        this.#waiting = null;
        return replaceFile(this.#path, waiting.content);
      });
    this.#waiting = waiting;
    this.#last = waiting.written;
    return waiting.written;
  }

  async close(): Promise<void> {
    await this.#last.catch(() => {});
  }
}
