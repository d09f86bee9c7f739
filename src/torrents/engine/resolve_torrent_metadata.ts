/*
 * Asks the registered native engine for a torrent's name and files and passes on the files flagged
 * as video. That list may be empty, and a kept file's `index` stays as reported, whatever its
 * position after filtering.
 */
import { find } from "../../services/registry.ts";
import type { NativeTorrentEngine } from "./native_torrent_engine.ts";

export interface TorrentFile {
  readonly index: number;
  readonly name: string;
  /** Bytes. */
  readonly length: number;
}

export interface TorrentMetadata {
  readonly name: string;
  /** Those that can be played. */
  readonly videoFiles: readonly TorrentFile[];
}

declare module "../../services/registry.ts" {
  interface Services {
    nativeTorrentEngine: NativeTorrentEngine;
  }
}

/** Reads what a torrent holds, without loading it. */
export async function resolveTorrentMetadata(link: string): Promise<TorrentMetadata> {
  const { name, files } = await find("nativeTorrentEngine").resolveTorrentMetadata(link);
  return { name, videoFiles: files.filter(({ isVideo }) => isVideo) };
}
