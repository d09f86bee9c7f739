import { measureBencoded } from "../../../../src/shared/bencode.ts";
import { type ParsedTorrent, parseTorrent } from "./library.ts";

/** Ten for each of the most files that a torrent may have. The library needs half a kilobyte for every one of them. */
const mostValues = 1_000_000;
/** In bytes; no file system takes a longer one. */
const longestName = 1024;
/** The library writes the name of the torrent before the path of every file. */
const mostNameBytes = 4 * 1024 * 1024;

/** Reads the content of a .torrent file. Fails for what is none, and for what would fill the memory. */
export async function parseTorrentBytes(bytes: Uint8Array): Promise<ParsedTorrent> {
  const sizes = measureBencoded(bytes, mostValues);
  if (sizes.values > mostValues) throw new Error("The torrent has too many files.");
  if (sizes.longestName > longestName && sizes.longestName * sizes.values > mostNameBytes)
    throw new Error("The torrent is damaged.");
  return parseTorrent(bytes);
}
