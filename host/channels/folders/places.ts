import { randomBytes } from "node:crypto";
import { lstat, realpath } from "node:fs/promises";
import { dirname, isAbsolute, join, resolve, sep } from "node:path";
import type { GrantUse } from "../../../src/shared/channels/folders.ts";
import { isSubtitleFileName } from "../../../src/shared/subtitles/files/subtitle_file_names.ts";
import type { StateFile } from "../../storage/state_file.ts";
import { checkBelow, forbidden, type PathUse, pathBelow } from "../allowed_paths.ts";

export interface Grant {
  readonly id: string;
  readonly path: string;
  /** "written": a folder for downloads that the application made itself, also when the settings name another by now. */
  readonly use: GrantUse | "written";
}

const uses: readonly unknown[] = ["downloads", "media", "file", "written"] satisfies Grant["use"][];
const prefix = "content://lumora/";

/**
 * Where on the disk everything lies that the page may use: its own folders, and what the user let it use. The latter also
 * has names, "content://", that say nothing of its place.
 */
export class Places {
  readonly #file: StateFile;
  /** Real paths. */
  readonly #ownFolders: readonly string[];
  #grants: readonly Grant[];
  readonly #numbers = new Map<number, string>();
  #lastNumber = 0;

  constructor(file: StateFile, grants: readonly Grant[], ownFolders: readonly string[]) {
    this.#file = file;
    this.#grants = grants;
    this.#ownFolders = ownFolders;
  }

  /** The real path behind a path or name from the page. Refuses what the page may not use. */
  async resolve(place: unknown, { lastMayBeLink, notRoot }: PathUse = {}): Promise<string> {
    const { root, path } = this.#locate(place);
    if (notRoot && (path === root || this.#ownFolders.includes(path))) throw forbidden();
    await checkBelow(root, path, lastMayBeLink);
    return path;
  }

  /** Whether a real path is one that the page may use. */
  async includes(path: string): Promise<boolean> {
    return this.resolve(path).then(
      (real) => real === path.replaceAll("/", sep),
      () => false,
    );
  }

  /** The one that was chosen last at the end. */
  list(use: GrantUse): readonly { readonly path: string; readonly uri: string }[] {
    return this.#grants.filter((grant) => grant.use === use).map((grant) => ({ path: grant.path, uri: nameOf(grant) }));
  }

  /** The path must exist and be one that the user chose, or the application's own. */
  async add(path: string, use: Grant["use"]): Promise<string> {
    const real = await realpath(path);
    const known = this.#grants.find((other) => other.path === real && other.use === use);
    const grant = known ?? { id: randomBytes(12).toString("hex"), path: real, use };
    if (known?.use === "written") return nameOf(known);
    this.#grants = [...this.#grants.filter((other) => other !== known), grant];
    await this.#file.write(this.#grants);
    return nameOf(grant);
  }

  async remove(path: string, use: GrantUse): Promise<void> {
    this.#grants = this.#grants.filter((grant) => grant.path !== path || grant.use !== use);
    await this.#file.write(this.#grants);
  }

  /** Whether the application made this folder itself. */
  isForDownloadsOnly(path: string): boolean {
    return this.#grants.some((grant) => grant.use === "written" && grant.path === path);
  }

  /** A folder that is still there and still granted. */
  async isUsable(uri: string): Promise<boolean> {
    if (!uri.startsWith(prefix)) return false;
    const path = await this.resolve(uri).catch(() => null);
    return path !== null && (await lstat(path).catch(() => null))?.isDirectory() === true;
  }

  /** What the page calls a file, in the way in which it called another one near it. */
  nameBeside(place: string, path: string): string {
    const grant = place.startsWith(prefix) ? this.#grantOf(place) : null;
    const inside = grant && pathBelow(grant.path, path);
    if (!grant || inside === null) return path;
    return inside === "" ? nameOf(grant) : `${nameOf(grant)}/${inside.split(sep).map(encodeURIComponent).join("/")}`;
  }

  /** The folder of the download that a document belongs to: the first one below what was granted. */
  topFolderOf(uri: string): string {
    const { root, path } = this.#locate(uri);
    const [folder, ...rest] = (pathBelow(root, path) ?? "").split(sep);
    return rest.length > 0 ? join(root, folder!) : root;
  }

  /** A number under which other parts of the host know what has such a name, until it is given back. */
  async lend(uri: string): Promise<number> {
    const path = await this.resolve(uri);
    if (!uri.startsWith(prefix)) throw forbidden();
    this.#numbers.set(++this.#lastNumber, path);
    return this.#lastNumber;
  }

  takeBack(number: number): void {
    this.#numbers.delete(number);
  }

  /** Null for a number that was never given out, or was given back. */
  pathOf(number: number): string | null {
    return this.#numbers.get(number) ?? null;
  }

  #locate(place: unknown): { root: string; path: string } {
    if (typeof place !== "string" || place.includes("\0")) throw forbidden();
    if (place.startsWith("content://")) {
      const { path } = this.#grantOf(place);
      const parts = place.slice(prefix.length).split("/").slice(1).map(decodeName);
      const isName = (part: string | null) => part && !/^\.{1,2}$|[/\0]/.test(part) && !part.includes(sep);
      if (!parts.every(isName)) throw forbidden();
      return { root: path, path: join(path, ...(parts as string[])) };
    }
    if (!isAbsolute(place)) throw forbidden();
    const path = resolve(place);
    const roots = [...this.#ownFolders, ...this.#grants.map((grant) => grant.path)];
    const root = roots.find((other) => pathBelow(other, path) !== null) ?? this.#folderOfSubtitle(path);
    if (root === null) throw forbidden();
    return { root, path };
  }

  /** Who opens a film also opens the subtitles beside it. */
  #folderOfSubtitle(path: string): string | null {
    const folder = dirname(path);
    const isOfFilm = (grant: Grant) => grant.use === "file" && dirname(grant.path) === folder;
    return isSubtitleFileName(path) && this.#grants.some(isOfFilm) ? folder : null;
  }

  #grantOf(name: string): Grant {
    const id = name.startsWith(prefix) ? name.slice(prefix.length).split("/")[0] : null;
    const grant = this.#grants.find((other) => other.id === id);
    if (!grant) throw forbidden();
    return grant;
  }
}

export function readGrants(file: StateFile, log: (line: string) => void): readonly Grant[] {
  const stored = file.read(log);
  return Array.isArray(stored) ? stored.filter(isGrant) : [];
}

function nameOf({ id }: Grant): string {
  return prefix + id;
}

function decodeName(text: string): string | null {
  try {
    return decodeURIComponent(text);
  } catch {
    return null;
  }
}

function isGrant(data: unknown): data is Grant {
  const { id, path, use } = (data ?? {}) as Record<string, unknown>;
  return typeof id === "string" && id !== "" && typeof path === "string" && uses.includes(use);
}
