/*
 * Builds a folder of films with one subtitle and has a forked seeder process offer it as a
 * torrent. `offer` runs `makeFolder` in this process, then sends the folder to the child and waits
 * for the message that names the same folder. Offers are remembered by edition name, so callers
 * who ask at the same time share one promise. When the child exits, that memory is emptied and the
 * next offer forks a new one, unless `close` was called.
 */
import { type ChildProcess, fork } from "node:child_process";
import { existsSync, mkdirSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { copyFile } from "node:fs/promises";
import { join } from "node:path";
import { type Edition, editionOf, sceneFor } from "./edition.ts";
import { films } from "./films.ts";
import type { MediaFolder } from "./media_folder.ts";
import { cuesOf, subtitleFile } from "./subtitles.ts";
import type { SeederAnswer, SeederRequest } from "./torrent_seeder.ts";

type Content = {
  /** The torrent is called after its folder. */
  name: string;
  films: { name: string; path: string }[];
  /**
   * `name` has no extension: `makeFolder` adds ".srt" here and ".mp4" to the films.
   */
  subtitle: { name: string; text: string };
};

const landscapes = ["bahia", "sierra"] as const;

/** A title's torrent has all films of its saga, as such torrents do. */
function contentOf(edition: Edition | null): Content {
  if (!edition) {
    return {
      name: "Paisajes",
      films: landscapes.map((name) => ({ name: films[name].title, path: `films/${name}.mp4` })),
      subtitle: {
        name: `${films.bahia.title}.es`,
        text: subtitleFile("srt", cuesOf("es", films.bahia.seconds, null)),
      },
    };
  }
  const { title, language } = edition;
  // Drops the characters that Windows forbids in file names: "A: B?" becomes "A B".
  const fileName = (text: string) => text.replace(/[<>:"/\\|?*]/g, "");
  const saga = title.kind === "movie" ? title.collection : null;
  return {
    name: fileName((saga?.name ?? title.title)[language]),
    films: (saga?.films ?? [title]).map((film) => ({
      name: fileName(film.title[language]),
      path: `${editionOf(film, language).name}/films/${sceneFor(film)}.mp4`,
    })),
    subtitle: {
      name: `${fileName(title.title[language])}.${language}`,
      text: subtitleFile("srt", cuesOf(language, films[sceneFor(title)].seconds, edition)),
    },
  };
}

/** Puts films and a subtitle into a folder of their own, whole or not at all. */
async function makeFolder(media: MediaFolder, edition: Edition | null): Promise<string> {
  const content = contentOf(edition);
  // Finds every source before a folder is made, so a failed lookup leaves nothing behind.
  const sources = await Promise.all(content.films.map(({ path }) => media.find(path)));
  const parent = media.placeOf(edition ? `${edition.name}/torrent` : "torrent");
  const folder = join(parent, content.name);
  // The folder gets its final place only by the rename below, so finding it there means that it is
  // whole.
  if (existsSync(folder)) return folder;
  // The process id keeps two processes from writing into the same unfinished folder.
  const unfinishedParent = `${parent}-${process.pid}`;
  const unfinished = join(unfinishedParent, content.name);
  mkdirSync(unfinished, { recursive: true });
  for (const [index, { name }] of content.films.entries()) {
    await copyFile(sources[index]!, join(unfinished, `${name}.mp4`));
  }
  writeFileSync(join(unfinished, `${content.subtitle.name}.srt`), content.subtitle.text);
  // Another process may have finished while the files were copied; then its folder stays and this
  // copy goes.
  if (existsSync(parent)) rmSync(unfinishedParent, { recursive: true });
  else renameSync(unfinishedParent, parent);
  return folder;
}

/** Torrents with their tracker and their only peer on this machine, in a process that starts when first asked for. */
export class SampleTorrents {
  #media: MediaFolder;
  #child: ChildProcess | null = null;
  #offers = new Map<string, Promise<SeederAnswer>>();
  #isClosed = false;

  constructor(media: MediaFolder) {
    this.#media = media;
  }

  offer(edition: Edition | null): Promise<SeederAnswer> {
    const key = edition?.name ?? "";
    const known = this.#offers.get(key);
    if (known) return known;
    const offer = this.#make(edition);
    this.#offers.set(key, offer);
    // A failed offer is forgotten so that the next call tries again; the caller still sees the
    // failure through `offer` itself.
    offer.catch(() => this.#offers.delete(key));
    return offer;
  }

  close(): void {
    this.#isClosed = true;
    this.#child?.kill();
  }

  async #make(edition: Edition | null): Promise<SeederAnswer> {
    const request: SeederRequest = { folder: await makeFolder(this.#media, edition) };
    // Copying may outlast `close`; without this check a child would start that nobody kills.
    if (this.#isClosed) throw new Error("the sample media are closed");
    const child = this.#child ?? this.#start();
    const { promise, resolve, reject } = Promise.withResolvers<SeederAnswer>();
    // All offers listen to the same child, so each picks its own answer by the folder.
    child.on("message", (answer: SeederAnswer) => {
      if (answer.folder === request.folder) resolve(answer);
    });
    child.on("exit", () => reject(new Error("the seeder ended early")));
    child.send(request);
    return promise;
  }

  #start(): ChildProcess {
    // Without the empty `execArgv` the child would inherit this process's Node flags.
    const child = fork(join(import.meta.dirname, "torrent_seeder.ts"), { execArgv: [] });
    // Each offer leaves two listeners on the child, which would soon exceed Node's default limit
    // and cause warnings.
    child.setMaxListeners(0);
    child.on("exit", () => {
      this.#child = null;
      this.#offers.clear();
    });
    this.#child = child;
    return child;
  }
}
