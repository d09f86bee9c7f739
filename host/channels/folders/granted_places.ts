import { randomBytes } from "node:crypto";
import { lstat, realpath } from "node:fs/promises";
import { join, sep } from "node:path";
import type { GrantUse } from "../../../src/shared/channels/folders.ts";
import type { StateFile } from "../../storage/state_file.ts";
import { checkBelow, forbidden, type PathUse, pathBelow } from "../allowed_paths.ts";

export interface Grant {
  readonly id: string;
  readonly path: string;
  readonly use: GrantUse;
}

const uses: readonly unknown[] = ["downloads", "media", "file"] satisfies GrantUse[];
const prefix = "content://lumora/";

/** What the user let the application use, under names that say nothing of where it lies. */
export class GrantedPlaces {
  readonly #file: StateFile;
  #grants: readonly Grant[];

  constructor(file: StateFile, log: (line: string) => void) {
    this.#file = file;
    const stored = file.read(log);
    this.#grants = Array.isArray(stored) ? stored.filter(isGrant) : [];
  }

  /** The one that was chosen last at the end. */
  list(use: GrantUse): readonly { readonly path: string; readonly uri: string }[] {
    return this.#grants.filter((grant) => grant.use === use).map((grant) => ({ path: grant.path, uri: nameOf(grant) }));
  }

  /** The path must exist and be one that the user chose. */
  async add(path: string, use: GrantUse): Promise<string> {
    const real = await realpath(path);
    const known = this.#grants.find((other) => other.path === real && other.use === use);
    const grant = known ?? { id: randomBytes(12).toString("hex"), path: real, use };
    this.#grants = [...this.#grants.filter((other) => other !== known), grant];
    await this.#file.write(this.#grants);
    return nameOf(grant);
  }

  async remove(path: string, use: GrantUse): Promise<void> {
    this.#grants = this.#grants.filter((grant) => grant.path !== path || grant.use !== use);
    await this.#file.write(this.#grants);
  }

  async resolve(uri: unknown, { lastMayBeLink, notRoot }: PathUse = {}): Promise<string> {
    const { grant, path } = this.#locate(uri);
    if (notRoot && path === grant.path) throw forbidden();
    await checkBelow(grant.path, path, lastMayBeLink);
    return path;
  }

  /** Whether a real path is, or lies below, something that the user chose. */
  async includes(path: string): Promise<boolean> {
    const grant = this.#grants.find((other) => pathBelow(other.path, path) !== null);
    return (
      grant !== undefined &&
      checkBelow(grant.path, path).then(
        () => true,
        () => false,
      )
    );
  }

  /** A folder that is still there and still granted. */
  async isUsable(uri: unknown): Promise<boolean> {
    const path = await this.resolve(uri).catch(() => null);
    return path !== null && (await lstat(path).catch(() => null))?.isDirectory() === true;
  }

  /** The name of something that lies below what the name stands for. */
  nameBelow(uri: string, path: string): string {
    const { grant } = this.#locate(uri);
    const inside = pathBelow(grant.path, path);
    if (inside === null) throw forbidden();
    return inside === "" ? nameOf(grant) : `${nameOf(grant)}/${inside.split(sep).map(encodeURIComponent).join("/")}`;
  }

  /** The folder of the download that a document belongs to: the first one below what was granted. */
  topFolderOf(uri: string): string {
    const { grant, path } = this.#locate(uri);
    const [folder, ...rest] = (pathBelow(grant.path, path) ?? "").split(sep);
    return rest.length > 0 ? join(grant.path, folder!) : grant.path;
  }

  #locate(uri: unknown): { grant: Grant; path: string } {
    if (typeof uri !== "string" || !uri.startsWith(prefix)) throw forbidden();
    const [id, ...names] = uri.slice(prefix.length).split("/");
    const grant = this.#grants.find((other) => other.id === id);
    if (!grant) throw forbidden();
    const parts = names.map(decodeName);
    const isName = (part: string | null) => part && !/^\.{1,2}$|[/\0]/.test(part) && !part.includes(sep);
    if (!parts.every(isName)) throw forbidden();
    return { grant, path: join(grant.path, ...(parts as string[])) };
  }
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
