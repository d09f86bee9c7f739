import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { writeFile } from "node:fs/promises";
import { join, resolve } from "node:path";
import type { SeederAnswer } from "../../../../sample/media/torrent_seeder.ts";

export interface Seeded {
  readonly magnet: string;
  /** The .torrent file. */
  readonly path: string;
  /** The seeder's own address. */
  readonly peer: string;
}

/** A tracker and a peer on this machine, in a process of their own. */
export class Seeder {
  readonly #child: ChildProcess;

  constructor() {
    this.#child = fork(resolve(import.meta.dirname, "../../../../sample/media/torrent_seeder.ts"), { execArgv: [] });
  }

  get pid(): number {
    return this.#child.pid!;
  }

  /** Offers a folder or a file; the .torrent file is put into `torrentFolder`. */
  async offer(folder: string, torrentFolder: string): Promise<Seeded> {
    const { magnet, torrent, peer } = await new Promise<SeederAnswer>((answered) => {
      const listen = (answer: SeederAnswer) => {
        if (answer.folder !== folder) return;
        this.#child.off("message", listen);
        answered(answer);
      };
      this.#child.on("message", listen);
      this.#child.send({ folder });
    });
    const path = join(torrentFolder, `${magnet.slice(20, 60)}.torrent`);
    await writeFile(path, Buffer.from(torrent, "base64"));
    return { magnet, path, peer };
  }

  /** Limits what all peers get together, in bytes a second; -1: no limit. Answers the bytes that they got so far. */
  async limitSpeed(speed: number): Promise<number> {
    const answer = once(this.#child, "message");
    this.#child.send({ speed });
    const [{ sentBytes }] = await answer;
    return sentBytes;
  }

  close(): void {
    this.#child.kill();
  }
}
