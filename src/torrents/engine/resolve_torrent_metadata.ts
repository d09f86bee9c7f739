import { pick } from "../../ui_kit/index.ts";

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

/** Reads what a torrent holds, without loading it. */
export async function resolveTorrentMetadata(_link: string): Promise<TorrentMetadata> {
  throw new Error(pick("los torrents todavía no están disponibles", "torrents are not available yet"));
}
