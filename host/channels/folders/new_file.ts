import type { Stats } from "node:fs";
import { lstat, readFile } from "node:fs/promises";
import { extname } from "node:path";
import { replaceFile } from "../../storage/replace_file.ts";

/** Replaces no other file: "Film (2).srt". Answers where it lies; an equal file that is there already is that place. */
export async function saveNewFile(path: string, content: Uint8Array): Promise<string> {
  const holdsContent = async (name: string, { size }: Stats) =>
    size === content.length && (await readFile(name)).equals(content);
  const name = await firstName(path, holdsContent);
  await replaceFile(name, content);
  return name;
}

/** The first name that is free, or whose file fits. */
async function firstName(path: string, fits: (name: string, status: Stats) => Promise<boolean>): Promise<string> {
  const extension = extname(path);
  const stem = path.slice(0, path.length - extension.length);
  for (let count = 2, name = path; ; name = `${stem} (${count++})${extension}`) {
    const status = await lstat(name).catch(() => null);
    if (!status || (status.isFile() && (await fits(name, status)))) return name;
  }
}
