import { channelNames, platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";
import { makeDownloadFolder } from "./download_place.ts";

/** A document in a folder that the user granted, open for writing. */
export interface SafDownloadTarget {
  readonly fd: number;
  readonly documentUri: string;
  readonly treeUri: string;
}

/** Where downloads may go. */
export interface DownloadDirectories {
  publicDownloadDirectory(): Promise<string>;
  resolveDownloadDirectory(requested: string | null): Promise<string>;
  /** Whether a folder needs the platform's own way to write into it. */
  isSafStoragePath(path: string): boolean;
  /** Null without access. */
  prepareSafDownloadTarget(
    directory: string,
    folderName: string,
    targetFileName: string | null,
  ): Promise<SafDownloadTarget | null>;
}

export interface CompleteDownloadTarget {
  readonly enabled: boolean;
  readonly target: SafDownloadTarget | null;
  readonly root: string | null;
  /** The plain folder that takes the file; empty when there is none. */
  readonly folder: string;
  readonly error: unknown;
}

/** Finds the place for the whole copy of a file that is streamed, which plays without one too. */
export async function prepareCompleteDownloadTarget(
  directories: DownloadDirectories,
  folderName: string,
  wanted: { readonly downloadComplete: boolean; readonly downloadDirectory: string | null },
): Promise<CompleteDownloadTarget> {
  const none = { enabled: false, target: null, root: null, folder: "", error: null };
  if (!wanted.downloadComplete) return none;
  let root = wanted.downloadDirectory;
  try {
    root ??= await directories.publicDownloadDirectory();
    const resolved = await directories.resolveDownloadDirectory(root);
    if (!directories.isSafStoragePath(resolved)) {
      const folder = `${resolved}/${folderName}`;
      await makeDownloadFolder(folder);
      return { ...none, enabled: true, root: resolved, folder };
    }
    const target = await directories.prepareSafDownloadTarget(resolved, folderName, null);
    root = resolved;
    if (!target) throw new Error("The folder gave no document to write into.");
    return { ...none, enabled: true, target, root };
  } catch (error) {
    log(`Unable to prepare the whole copy of a torrent: ${errorText(error)}`);
    return { ...none, root, error };
  }
}

/** The name that a file carries while its content is still coming. */
export function partialDownloadName(name: string): string {
  if (name.trim() === "") return "torrent_incompleted.part";
  const dot = name.lastIndexOf(".");
  return dot >= 1 && dot < name.length - 1
    ? `${name.slice(0, dot)}_incompleted${name.slice(dot)}`
    : `${name}_incompleted`;
}

/** Answers where the document is after it got the name. */
export async function finalizeSafDownload(documentUri: string, fileName: string): Promise<string> {
  const answer = await platform()
    .channel(channelNames.player)
    .invoke("finalizeSafDownloadTarget", { documentUri, fileName });
  return answer || documentUri;
}

/** The document that receives a stream's whole copy, and what is put beside it. */
export class SafCopy {
  readonly #root: string;
  readonly #folderName: string;
  readonly #isCurrent: () => boolean;
  #target: SafDownloadTarget;
  #exposedName: string | null = null;
  #rename: Promise<void> | null = null;
  #copies: Promise<void> = Promise.resolve();

  constructor(target: SafDownloadTarget, place: { root: string; folderName: string }, isCurrent: () => boolean) {
    this.#target = target;
    this.#root = place.root;
    this.#folderName = place.folderName;
    this.#isCurrent = isCurrent;
  }

  /** Shows under which name the file is arriving. */
  exposeName(fileName: string): void {
    const name = partialDownloadName(fileName);
    if (fileName.trim() === "" || name === this.#exposedName || this.#rename) return;
    this.#exposedName = name;
    this.#rename = this.#renameTo(name).finally(() => (this.#rename = null));
  }

  async #renameTo(name: string): Promise<void> {
    try {
      const documentUri = await finalizeSafDownload(this.#target.documentUri, name);
      this.#target = { ...this.#target, documentUri };
      log(`SAF torrent partial renamed to ${name}`);
    } catch (error) {
      log(`Unable to expose SAF torrent partial name: ${errorText(error)}`);
      if (this.#isCurrent()) this.#exposedName = null;
    }
  }

  addSubtitle(relativePath: string, sourcePath: string): void {
    const args = { directory: this.#root, folderName: this.#folderName, relativePath, sourcePath };
    this.#copies = this.#copies.then(async () => {
      try {
        await platform().channel(channelNames.player).invoke("copyFileToSafDirectory", args);
      } catch (error) {
        log(`Unable to copy torrent subtitle to SAF: ${errorText(error)}`);
      }
    });
  }

  /** Ends when nothing is being renamed or copied. */
  async settled(): Promise<void> {
    await this.#rename;
    await this.#copies;
  }

  finish(fileName: string): Promise<string> {
    return finalizeSafDownload(this.#target.documentUri, fileName);
  }
}
