import { readdir, readFile, rm } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { isJsonObject } from "../../../../src/shared/json/ordered_json.ts";
import { replaceFile } from "../../../storage/replace_file.ts";
import { PieceFolder } from "./piece_folder.ts";

const journalName = "tarvix_cache.json";

/** The folder that keeps what was streamed of one torrent, and its journal, which the application reads. */
export class StreamCache {
  readonly folder: string;
  readonly pieces: PieceFolder;

  constructor(folder: string) {
    this.folder = folder;
    this.pieces = new PieceFolder(join(folder, "pieces"));
  }

  /** A folder for the subtitle file with this number. */
  subtitleFolder(fileIndex: number): string {
    return join(this.folder, "subtitles", `${fileIndex}`);
  }

  /** Everything is written down when this ends. `trim` lets go of what came last and is too much. */
  async leave(trim: () => void): Promise<void> {
    await this.pieces.settled();
    trim();
    await this.pieces.settled();
    await this.writeJournal(true);
  }

  async writeJournal(cleanShutdown = false): Promise<void> {
    const journal = { retained_bytes: this.pieces.bytes, clean_shutdown: cleanShutdown, last_access_ms: Date.now() };
    await replaceFile(join(this.folder, journalName), JSON.stringify(journal), false);
  }

  /** Deletes what was streamed longest ago of other torrents, until all together keep to the limit. */
  async makeRoom(maxTotalBytes: number): Promise<void> {
    const root = dirname(this.folder);
    const others: { path: string; bytes: number; lastAccess: number }[] = [];
    for (const entry of await readdir(root, { withFileTypes: true })) {
      if (!entry.isDirectory() || entry.name === basename(this.folder)) continue;
      const path = join(root, entry.name);
      const journal = await readJournal(path);
      // Without one it is no such folder.
      if (journal) others.push({ path, ...journal });
    }
    let total = this.pieces.bytes + others.reduce((sum, { bytes }) => sum + bytes, 0);
    for (const { path, bytes } of others.sort((a, b) => a.lastAccess - b.lastAccess)) {
      if (total <= maxTotalBytes) return;
      await rm(path, { recursive: true, force: true });
      total -= bytes;
    }
  }

  delete(): Promise<void> {
    return rm(this.folder, { recursive: true, force: true });
  }
}

async function readJournal(folder: string): Promise<{ bytes: number; lastAccess: number } | null> {
  try {
    const journal: unknown = JSON.parse(await readFile(join(folder, journalName), "utf8"));
    if (!isJsonObject(journal)) return null;
    return { bytes: Number(journal.retained_bytes) || 0, lastAccess: Number(journal.last_access_ms) || 0 };
  } catch {
    return null;
  }
}
