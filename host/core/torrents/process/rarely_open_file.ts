import { type FileHandle, open } from "node:fs/promises";

/** A torrent may have more files than a process may open. */
const mostOpen = 512;

/** From the one whose last use is longest ago. */
const openFiles = new Set<RarelyOpenFile>();

/** A file that is opened again whenever it is needed, and closed when others need the room. It must be there. */
export class RarelyOpenFile {
  /** To be changed when the file is renamed. */
  path: string;
  readonly #flags: number;
  #handle: Promise<FileHandle> | null = null;
  #users = 0;

  constructor(path: string, flags: number) {
    this.path = path;
    this.#flags = flags;
  }

  async use<T>(action: (handle: FileHandle) => Promise<T>): Promise<T> {
    this.#users++;
    openFiles.delete(this);
    openFiles.add(this);
    try {
      const opening = (this.#handle ??= open(this.path, this.#flags));
      makeRoom();
      return await action(await opening.catch((error) => this.#fail(opening, error)));
    } finally {
      this.#users--;
    }
  }

  get isInUse(): boolean {
    return this.#users > 0;
  }

  async close(): Promise<void> {
    const handle = this.#handle;
    this.#handle = null;
    openFiles.delete(this);
    await (await handle?.catch(() => null))?.close();
  }

  #fail(opening: Promise<FileHandle>, error: NodeJS.ErrnoException): never {
    if (this.#handle === opening) this.#handle = null;
    throw error.code === "ENOENT" ? new VanishedFile() : error;
  }
}

export class VanishedFile extends Error {
  constructor() {
    super("The file or its folder was removed.");
  }
}

function makeRoom(): void {
  let tooMany = openFiles.size - mostOpen;
  for (const file of openFiles) {
    if (tooMany <= 0) return;
    if (file.isInUse) continue;
    tooMany--;
    file.close().catch(() => {});
  }
}
