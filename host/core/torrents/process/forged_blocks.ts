import { crc32 } from "node:zlib";
import type { LibraryTorrent, Wire } from "./library.ts";

interface Block {
  readonly offset: number;
  readonly bytes: Uint8Array;
  readonly sender: Wire;
}

interface Suspect {
  readonly offset: number;
  readonly length: number;
  readonly checksum: number;
  readonly sender: Wire;
}

interface RightPieces {
  read(index: number, offset: number, length: number): Promise<Uint8Array>;
}

/**
 * Finds who sent the wrong bytes of pieces that failed their check, and reports the connection. The library would ask
 * the same peers for ever.
 */
export function watchForgedBlocks(
  torrent: LibraryTorrent,
  pieces: RightPieces,
  onForger: (sender: Wire) => void,
): void {
  /** By piece and offset, for pieces that are on their way. */
  const arriving = new Map<number, Map<number, Block>>();
  const suspects = new Map<number, Suspect[]>();

  torrent.on("wire", (sender: Wire) => {
    sender.on("piece", (index: number, offset: number, bytes: Uint8Array) => {
      if (torrent.destroyed || torrent.bitfield.get(index)) return;
      const blocks = arriving.get(index) ?? new Map<number, Block>();
      arriving.set(index, blocks);
      // The library takes the first of two.
      if (!blocks.has(offset)) blocks.set(offset, { offset, bytes, sender });
    });
  });
  torrent.on("warning", (warning: Error) => {
    const failed = /^Piece (\d+) failed verification$/.exec(warning.message);
    if (!failed) return;
    const index = Number(failed[1]);
    const blocks = [...(arriving.get(index)?.values() ?? [])];
    arriving.delete(index);
    const senders = new Set(blocks.map(({ sender }) => sender));
    if (senders.size === 1) return onForger([...senders][0]!);
    const found = blocks.map(({ offset, bytes, sender }) => {
      return { offset, length: bytes.length, checksum: crc32(bytes), sender };
    });
    suspects.set(index, [...(suspects.get(index) ?? []), ...found]);
  });
  torrent.on("verified", async (index: number) => {
    arriving.delete(index);
    const found = suspects.get(index) ?? [];
    suspects.delete(index);
    for (const { offset, length, checksum, sender } of found) {
      const right = await pieces.read(index, offset, length).catch(() => null);
      if (right && crc32(right) !== checksum) onForger(sender);
    }
  });
}
