import { type ChildProcess, fork } from "node:child_process";
import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { copyFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { films } from "./films.ts";
import type { MediaFolder } from "./media_folder.ts";
import { subtitleFile } from "./subtitles.ts";
import type { SeederAnswer } from "./torrent_seeder.ts";

/** The torrent is called after its folder. */
const torrentName = "Paisajes";
const offered = ["bahia", "sierra"] as const;

/** Puts two films and a subtitle into a folder of their own, whole or not at all. */
async function makeFolder(media: MediaFolder): Promise<string> {
  const sources = await Promise.all(offered.map((name) => media.find(`films/${name}.mp4`)));
  const parent = join(dirname(dirname(sources[0]!)), "torrent");
  const folder = join(parent, torrentName);
  if (existsSync(folder)) return folder;
  const unfinishedParent = `${parent}-${process.pid}`;
  const unfinished = join(unfinishedParent, torrentName);
  mkdirSync(unfinished, { recursive: true });
  for (const [index, name] of offered.entries()) {
    await copyFile(sources[index]!, join(unfinished, `${films[name].title}.mp4`));
  }
  writeFileSync(join(unfinished, `${films.bahia.title}.es.srt`), subtitleFile("srt", "es", films.bahia.seconds));
  if (existsSync(parent)) rmSync(unfinishedParent, { recursive: true });
  else renameSync(unfinishedParent, parent);
  return folder;
}

/** A torrent with its tracker and its only peer on this machine, in a process that starts when first asked for. */
export class SampleTorrent {
  #media: MediaFolder;
  #child: ChildProcess | null = null;
  #offer: Promise<SeederAnswer> | null = null;
  #isClosed = false;

  constructor(media: MediaFolder) {
    this.#media = media;
  }

  offer(): Promise<SeederAnswer> {
    this.#offer ??= this.#start();
    return this.#offer;
  }

  close(): void {
    this.#isClosed = true;
    this.#child?.kill();
  }

  async #start(): Promise<SeederAnswer> {
    try {
      const folder = await makeFolder(this.#media);
      if (this.#isClosed) throw new Error("the sample media are closed");
      const child = fork(join(import.meta.dirname, "torrent_seeder.ts"), [folder], { execArgv: [] });
      this.#child = child;
      const { promise, resolve, reject } = Promise.withResolvers<SeederAnswer>();
      child.on("message", (answer: SeederAnswer) => resolve(answer));
      child.on("exit", () => {
        this.#offer = null;
        reject(new Error("the seeder ended early"));
      });
      return await promise;
    } catch (error) {
      this.#offer = null;
      throw error;
    }
  }
}
