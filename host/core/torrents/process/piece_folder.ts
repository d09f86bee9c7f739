import { mkdir, open, readdir, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";

/** Single pieces, one file each, so that any of them can go without the others. */
export class PieceFolder {
  readonly #path: string;
  /** Bytes by piece, the one that was used last at the end. */
  readonly #sizes = new Map<number, number>();
  readonly #removals = new Map<number, Promise<void>>();
  readonly #writes = new Set<Promise<void>>();
  #bytes = 0;

  constructor(path: string) {
    this.#path = path;
  }

  get bytes(): number {
    return this.#bytes;
  }

  /** What an earlier process left here, not yet checked. */
  async open(): Promise<number[]> {
    await mkdir(this.#path, { recursive: true });
    const names = await readdir(this.#path);
    return names.filter((name) => /^\d+$/.test(name)).map(Number);
  }

  /** For one that was found and checked. */
  add(index: number, size: number): void {
    this.#bytes += size - (this.#sizes.get(index) ?? 0);
    this.#sizes.delete(index);
    this.#sizes.set(index, size);
  }

  has(index: number): boolean {
    return this.#sizes.has(index);
  }

  async write(index: number, bytes: Uint8Array): Promise<void> {
    const writing = this.#write(index, bytes);
    this.#writes.add(writing);
    await writing.finally(() => this.#writes.delete(writing));
  }

  async #write(index: number, bytes: Uint8Array): Promise<void> {
    await this.#removals.get(index);
    await writeFile(join(this.#path, `${index}`), bytes);
    this.add(index, bytes.length);
  }

  async read(index: number, offset: number, length: number): Promise<Uint8Array> {
    const size = this.#sizes.get(index);
    if (size !== undefined) this.add(index, size);
    const file = await open(join(this.#path, `${index}`));
    try {
      const bytes = Buffer.allocUnsafe(length);
      const { bytesRead } = await file.read(bytes, 0, length, offset);
      if (bytesRead !== length) throw new Error("A kept piece is damaged.");
      return bytes;
    } finally {
      await file.close();
    }
  }

  /** Null when there is no such file. */
  async readFound(index: number): Promise<Uint8Array | null> {
    const size = await stat(join(this.#path, `${index}`)).then(
      (status) => status.size,
      () => null,
    );
    return size === null ? null : this.read(index, 0, size).catch(() => null);
  }

  async remove(index: number): Promise<void> {
    this.#bytes -= this.#sizes.get(index) ?? 0;
    this.#sizes.delete(index);
    const removal = rm(join(this.#path, `${index}`), { force: true });
    this.#removals.set(index, removal);
    await removal.finally(() => this.#removals.delete(index));
  }

  /** Ends when what was being written or removed is. */
  async settled(): Promise<void> {
    await Promise.allSettled([...this.#writes, ...this.#removals.values()]);
  }

  /** From the one whose last use is longest ago. */
  oldestFirst(): number[] {
    return [...this.#sizes.keys()];
  }

  async delete(): Promise<void> {
    this.#sizes.clear();
    this.#bytes = 0;
    await rm(this.#path, { recursive: true, force: true });
  }
}
