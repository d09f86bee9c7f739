import { mkdir, readdir, readFile, rm, stat, utimes } from "node:fs/promises";
import { join } from "node:path";
import { errorText } from "../../../../src/shared/log.ts";
import { replaceFile } from "../../../storage/replace_file.ts";
import { type EngineScript, readOffer, readScript } from "./signed_script.ts";

/** Older scripts that stay beside the newest, for when that one turns out not to start. */
const spares = 2;
const rejectedFile = "rejected.json";
/** A script may have failed only because its site was away. */
const rejectedForMs = 60 * 60_000;

/** The engine scripts of one channel on disk, each in one file with the signed document that vouches for it. */
export class KeptScripts {
  readonly #folder: string;
  readonly #channel: string;
  readonly #publicKey: string;
  readonly #log: (line: string) => void;

  constructor(folder: string, channel: string, publicKey: string, log: (line: string) => void) {
    this.#folder = folder;
    this.#channel = channel;
    this.#publicKey = publicKey;
    this.#log = log;
  }

  /** Newest first. A file that does not stand up to its signature any more is left out. */
  async read(): Promise<EngineScript[]> {
    const scripts: EngineScript[] = [];
    for (const name of await this.#names()) {
      try {
        const { document, code } = JSON.parse(await readFile(join(this.#folder, name), "utf8"));
        scripts.push(readScript(readOffer(document, this.#publicKey, this.#channel), Buffer.from(code)));
      } catch (error) {
        this.#log(`The kept engine script ${name} is not used: ${errorText(error)}`);
      }
    }
    return scripts;
  }

  async keep(document: string, { offer, code }: EngineScript): Promise<void> {
    await mkdir(this.#folder, { recursive: true });
    const name = fileNameOf(offer.id);
    await replaceFile(join(this.#folder, name), JSON.stringify({ document, code }));
    const rejected = [...(await this.#everRejected())].map((id) => fileNameOf(id));
    const others = (await this.#names()).filter((other) => other !== name);
    others.sort((a, b) => rejected.indexOf(a) - rejected.indexOf(b));
    for (const other of others.slice(spares)) await rm(join(this.#folder, other), { force: true });
  }

  /** The script is offered again: it counts as the newest, and has another chance. */
  async renew(id: bigint): Promise<void> {
    const now = new Date();
    await utimes(join(this.#folder, fileNameOf(id)), now, now);
    const rejected = await this.#everRejected();
    if (rejected.delete(String(id))) await this.#storeRejected(rejected);
  }

  /** Those not to be tried now: ids as decimal text, the one rejected last at the end. */
  async rejected(): Promise<Set<string>> {
    const { mtimeMs } = await stat(join(this.#folder, rejectedFile)).catch(() => ({ mtimeMs: 0 }));
    // A clock that was set back must not make it longer
    return Math.abs(Date.now() - mtimeMs) < rejectedForMs ? this.#everRejected() : new Set();
  }

  async reject(id: bigint): Promise<void> {
    const rejected = await this.#everRejected();
    rejected.delete(String(id));
    await this.#storeRejected(rejected.add(String(id)));
  }

  async #storeRejected(ids: ReadonlySet<string>): Promise<void> {
    await mkdir(this.#folder, { recursive: true });
    await replaceFile(join(this.#folder, rejectedFile), JSON.stringify([...ids]));
  }

  async #everRejected(): Promise<Set<string>> {
    try {
      return new Set(JSON.parse(await readFile(join(this.#folder, rejectedFile), "utf8")));
    } catch {
      return new Set();
    }
  }

  async #names(): Promise<string[]> {
    const names = await readdir(this.#folder).catch(() => []);
    const dated = names
      .filter((name) => /^script_\d+\.json$/.test(name))
      .map(async (name) => ({ name, time: (await stat(join(this.#folder, name))).mtimeMs }));
    return (await Promise.all(dated)).sort((a, b) => b.time - a.time).map(({ name }) => name);
  }
}

function fileNameOf(id: bigint | string): string {
  return `script_${id}.json`;
}
