import { lstat } from "node:fs/promises";
import { isAbsolute, join, relative, resolve, sep } from "node:path";
import { withoutDeviceName } from "../../src/shared/clean_file_name.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";

export function forbidden(): PlatformError {
  return new PlatformError("forbidden", "This path is outside the folders that the application may use");
}

/** The path below a root, or null when it isn't there. "" is the root itself. */
export function pathBelow(root: string, path: string): string | null {
  const inside = relative(root, path);
  return inside === ".." || inside.startsWith(`..${sep}`) || isAbsolute(inside) ? null : inside;
}

/**
 * Refuses a path that leads out of its root, also through a link. `lastMayBeLink`: the link itself is meant, as when
 * it is listed or deleted.
 */
export async function checkBelow(root: string, path: string, lastMayBeLink = false): Promise<void> {
  const inside = pathBelow(root, path);
  if (inside === null) throw forbidden();
  const parts = inside === "" ? [] : inside.split(sep);
  let at = root;
  for (const [index, part] of parts.entries()) {
    at = join(at, part);
    if (lastMayBeLink && index === parts.length - 1) return;
    const status = await lstat(at).catch(() => null);
    if (!status) return;
    if (status.isSymbolicLink()) throw forbidden();
  }
}

/** The folders and the name in a relative path from outside, without what leads elsewhere or the system doesn't take. */
export function partsOfOutsideName(name: string, system = process.platform): string[] {
  return (
    name
      .split(/[/\\]/)
      // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
      .map((part) => part.replace(/[\u0000-\u001f\u007f<>:"|?*]/g, "").trim())
      .map((part) => (system === "win32" ? withoutDeviceName(part.replace(/(?<![. ])[. ]+$/, "")) : part))
      .filter((part) => part !== "" && !/^\.+$/.test(part))
  );
}

/** Cleans a relative name from outside and gives the path below the folder. */
export function pathOfOutsideName(folder: string, name: string): string {
  const parts = partsOfOutsideName(name);
  const path = resolve(folder, ...parts);
  if (parts.length === 0 || !pathBelow(folder, path)) throw forbidden();
  return path;
}

export interface PathUse {
  /** The link itself is meant, not what it leads to. */
  readonly lastMayBeLink?: boolean;
  /** The path is going to be moved or deleted, which the roots never are. */
  readonly notRoot?: boolean;
}

/** Turns a path from the page into one that the host may touch. */
export type ResolvePath = (path: unknown, use?: PathUse) => Promise<string>;
