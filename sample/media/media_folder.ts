import { type ChildProcess, fork } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimesSync } from "node:fs";
import { availableParallelism } from "node:os";
import { join } from "node:path";

export type MakerRequest = { path: string };
export type MakerAnswer = { path: string; error: string | null };

type Waiting = { promise: Promise<void>; settle(error: string | null): void; tries: number };

const maker = join(import.meta.dirname, "maker", "main.ts");

const sample = join(import.meta.dirname, "..");
/** Everything that decides what the films look like. */
const recipeSources = [
  "art",
  "catalogue",
  "media/maker",
  ...["adaptive_lists", "edition", "films", "subtitles", "time_marks"].map((name) => `media/${name}.ts`),
];

/** Another one makes all films anew. */
function recipeVersion(): string {
  const hash = createHash("sha1");
  for (const source of recipeSources) {
    const files = source.endsWith(".ts")
      ? [source]
      : readdirSync(join(sample, source), { recursive: true, encoding: "utf8" }).map((name) => join(source, name));
    for (const file of files.sort()) {
      if (file.endsWith(".ts")) hash.update(file).update(readFileSync(join(sample, file)));
    }
  }
  return hash.digest("hex").slice(0, 12);
}

/** Removes the films of older versions, unless another server may still show them. */
function removeUnused(folder: string): void {
  const day = 86_400_000;
  for (const name of readdirSync(folder)) {
    const path = join(folder, name);
    const isOld = /^[0-9a-f]{12}$/.test(name) && Date.now() - statSync(path).mtimeMs > day;
    if (isOld) rmSync(path, { recursive: true, force: true });
  }
}

/** The sample's media on disk. A process of their own makes what is missing. */
export class MediaFolder {
  #folder: string;
  #makeAhead: boolean;
  #child: ChildProcess | null = null;
  #waiting = new Map<string, Waiting>();
  #isClosed = false;

  /** `makeAhead`: begins with all films at once, and not only when they are asked for. */
  constructor(dataDir: string, makeAhead: boolean) {
    const all = join(dataDir, "media");
    this.#folder = join(all, recipeVersion());
    this.#makeAhead = makeAhead;
    mkdirSync(this.#folder, { recursive: true });
    utimesSync(this.#folder, new Date(), new Date());
    removeUnused(all);
    if (makeAhead) this.#start();
  }

  placeOf(path: string): string {
    return join(this.#folder, path);
  }

  /** The place of a film or a folder, once it is whole. */
  async find(path: string): Promise<string> {
    const place = this.placeOf(path);
    if (existsSync(place)) return place;
    const known = this.#waiting.get(path);
    if (known) await known.promise;
    else await this.#ask(path);
    return place;
  }

  /** Begins with what somebody is likely to want soon, unless nothing is made ahead. */
  expect(path: string): void {
    if (!this.#makeAhead) return;
    this.find(path).catch((error) => {
      if (!this.#isClosed) console.error(`sample media: ${path}:`, error);
    });
  }

  close(): void {
    this.#isClosed = true;
    this.#child?.kill();
    for (const { settle } of this.#waiting.values()) settle("the sample media are closed");
  }

  async #ask(path: string): Promise<void> {
    if (this.#isClosed) throw new Error("the sample media are closed");
    const { promise, resolve, reject } = Promise.withResolvers<void>();
    const settle = (error: string | null) => {
      this.#waiting.delete(path);
      if (error === null) resolve();
      else reject(new Error(error));
    };
    this.#waiting.set(path, { promise, settle, tries: 1 });
    this.#send(path);
    await promise;
  }

  #send(path: string): void {
    const request: MakerRequest = { path };
    const child = this.#child ?? this.#start();
    child.send(request, () => {}); // a maker that has just ended: its exit asks again
  }

  #start(): ChildProcess {
    mkdirSync(this.#folder, { recursive: true });
    const env = {
      ...process.env,
      UV_THREADPOOL_SIZE: `${availableParallelism()}`, // pictures are drawn side by side
      MALLOC_ARENA_MAX: "2", // a third less memory
    };
    const child = fork(maker, this.#makeAhead ? ["ahead"] : [], { cwd: this.#folder, execArgv: [], env });
    this.#child = child;
    child.on("message", ({ path, error }: MakerAnswer) => this.#waiting.get(path)?.settle(error));
    child.on("exit", () => {
      this.#child = null;
      if (this.#isClosed) return;
      for (const [path, waiting] of this.#waiting) {
        if (waiting.tries++ < 2) this.#send(path);
        else waiting.settle(`making ${path} ended early`);
      }
    });
    return child;
  }
}
