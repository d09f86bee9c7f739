import { createHash } from "node:crypto";
import { constants } from "node:fs";
import { readFile, rm, stat } from "node:fs/promises";
import { uptime } from "node:os";
import { basename, dirname, join } from "node:path";
import { replaceFile } from "../../../storage/replace_file.ts";
import { RarelyOpenFile } from "./rarely_open_file.ts";

interface NotedFile {
  readonly path: string;
  /** Of all pieces of the torrent: another torrent's notes say nothing. */
  readonly hashes: readonly string[];
}

/** Everything that was there before is in the notes. */
const checkedMark = "checked";
const sameBootMs = 10_000;

/**
 * Notes beside an unfinished file which of its pieces are there, so that the next process needn't check them. Each piece
 * is noted after it was written: a file that changed after its last note was changed by somebody else, or had a piece on
 * its way when the process died, and is checked whole. So is every file after the device stopped, which may have lost
 * what wasn't on the disk yet.
 */
export class PieceNotes {
  readonly #file: RarelyOpenFile;

  private constructor(file: RarelyOpenFile) {
    this.#file = file;
  }

  /** `known`: the pieces that are there; null when that has to be found out. */
  static async open(file: NotedFile): Promise<{ notes: PieceNotes; known: readonly number[] | null }> {
    const path = join(dirname(file.path), `.tarvix_${digestOf(basename(file.path))}.pieces`);
    const torrent = digestOf(file.hashes.join());
    const known = await readNotes(path, { file: file.path, torrent });
    await replaceFile(
      path,
      [`${torrent} ${bootTimeMs()}`, ...(known ? [checkedMark, ...known] : []), ""].join("\n"),
      false,
    );
    const flags = constants.O_WRONLY | constants.O_APPEND | (constants.O_NOFOLLOW ?? 0);
    return { notes: new PieceNotes(new RarelyOpenFile(path, flags)), known };
  }

  async add(index: number): Promise<void> {
    await this.#file.use((handle) => handle.write(`${index}\n`));
  }

  /** To be called when the pieces were not known at first, and have been found out. */
  async endCheck(): Promise<void> {
    await this.#file.use((handle) => handle.write(`${checkedMark}\n`));
  }

  close(): Promise<void> {
    return this.#file.close();
  }

  /** For a file that is finished. */
  delete(): Promise<void> {
    return rm(this.#file.path, { force: true });
  }
}

async function readNotes(path: string, { file, torrent }: { file: string; torrent: string }): Promise<number[] | null> {
  try {
    const [noted, data] = [await stat(path), await stat(file)];
    const [header = "", ...lines] = (await readFile(path, "utf8")).split("\n").slice(0, -1);
    const [notedTorrent, bootTime] = header.split(" ");
    const isSameBoot = Math.abs(Number(bootTime) - bootTimeMs()) < sameBootMs;
    const isCurrent = notedTorrent === torrent && isSameBoot && data.mtimeMs <= noted.mtimeMs;
    return isCurrent && lines.includes(checkedMark) ? lines.filter((line) => line !== checkedMark).map(Number) : null;
  } catch {
    return null;
  }
}

function digestOf(text: string): string {
  return createHash("sha1").update(text).digest("hex");
}

function bootTimeMs(): number {
  return Math.round(Date.now() - uptime() * 1000);
}
