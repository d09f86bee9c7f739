import { crc32 } from "node:zlib";
import type { LibraryTorrent, Wire } from "./library.ts";

interface Block {
  readonly bytes: Uint8Array;
  readonly sender: string;
}

interface Suspect {
  readonly offset: number;
  readonly checksum: number;
  readonly sender: string;
}

/**
 * Finds who sent the wrong bytes of pieces that failed their check, and reports the address. The library would ask the
 * same peers for ever.
 */
export function watchForgedBlocks(torrent: LibraryTorrent, onForger: (address: string) => void): void {
  /** By piece and offset, for pieces that are on their way. */
  const arriving = new Map<number, Map<number, Block>>();
  const suspects = new Map<number, Suspect[]>();

  torrent.on("wire", (wire: Wire) => {
    const sender = addressOf(wire);
    wire.on("piece", (index: number, offset: number, bytes: Uint8Array) => {
      if (torrent.destroyed || torrent.bitfield.get(index)) return;
      const blocks = arriving.get(index) ?? new Map<number, Block>();
      arriving.set(index, blocks);
      // The library takes the first of two.
      if (!blocks.has(offset)) blocks.set(offset, { bytes, sender });
    });
  });
  torrent.on("warning", (warning: Error) => {
    const failed = /^Piece (\d+) failed verification$/.exec(warning.message);
    if (!failed) return;
    const index = Number(failed[1]);
    const blocks = [...(arriving.get(index) ?? [])];
    arriving.delete(index);
    const senders = new Set(blocks.map(([, { sender }]) => sender));
    if (senders.size === 1) return onForger([...senders][0]!);
    const found = blocks.map(([offset, { bytes, sender }]) => ({ offset, checksum: crc32(bytes), sender }));
    suspects.set(index, [...(suspects.get(index) ?? []), ...found]);
  });
  torrent.on("verified", (index: number) => {
    const blocks = arriving.get(index);
    arriving.delete(index);
    for (const { offset, checksum, sender } of suspects.get(index) ?? []) {
      const right = blocks?.get(offset);
      if (right && crc32(right.bytes) !== checksum) onForger(sender);
    }
    suspects.delete(index);
  });
}

/** Without the form that IPv4 addresses take on IPv6 sockets. */
export function addressOf({ remoteAddress = "" }: Wire): string {
  return remoteAddress.replace(/^::ffff:/, "");
}
