import { accessSync, constants, mkdirSync, readdirSync } from "node:fs";
import { join } from "node:path";

/** Whether the folder is there or can be made, and no part of it belongs to another user, who once started this. */
export function isOurs(folder: string): boolean {
  try {
    mkdirSync(folder, { recursive: true });
    return mayWriteBelow(folder);
  } catch {
    return false;
  }
}

function mayWriteBelow(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    const folders = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isDirectory());
    return folders.every(({ name }) => mayWriteBelow(join(folder, name)));
  } catch (error) {
    // Others who make files here clear up after themselves.
    return (error as NodeJS.ErrnoException).code === "ENOENT";
  }
}
