import { countBencodedValues } from "../../../../src/shared/bencode.ts";
import { type ParsedTorrent, parseTorrent } from "./library.ts";

/** Ten for each of the most files that a torrent may have. The library needs half a kilobyte for every one of them. */
const mostValues = 1_000_000;

/** Reads the content of a .torrent file. Fails for what is none, and for what would fill the memory. */
export async function parseTorrentBytes(bytes: Uint8Array): Promise<ParsedTorrent> {
  if (countBencodedValues(bytes, mostValues) > mostValues) throw new Error("The torrent has too many files.");
  return parseTorrent(bytes);
}
