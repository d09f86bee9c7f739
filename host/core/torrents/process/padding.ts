/*
 * Wraps `wire.request` so that the peer is asked only for the span from the first to the last real
 * file in a block, and puts zeros around the answer.
 */
import type { Wire } from "./library.ts";
import { filesIn, type TorrentContents } from "./torrent_contents.ts";

/** Leaves the padding at either end out of all requests: it is known to be zeros. */
export function skipPadding(wire: Wire, torrent: { readonly contents: TorrentContents | null }): void {
  const ask = wire.request;
  wire.request = function askForContent(index, offset, length, done) {
    const contents = torrent.contents!;
    const start = index * contents.pieceLength + offset;
    const files = filesIn(contents, start, start + length).filter(({ isPadding }) => !isPadding);
    const [first, last] = [files[0], files.at(-1)];
    // Nothing but padding: answered without the peer, yet only after the call has returned.
    if (!first || !last) return queueMicrotask(() => done(null, new Uint8Array(length)));
    // For a block of 400 bytes at 0 and a file from 100 to 300, `before` is 100 and `asked` is
    // 200.
    const before = Math.max(0, first.offset - start);
    const asked = Math.min(length, last.offset + last.length - start) - before;
    if (asked === length) return ask.call(this, index, offset, length, done);
    ask.call(this, index, offset + before, asked, (error, content) => {
      if (!content) return done(error);
      const bytes = new Uint8Array(length);
      bytes.set(content, before);
      done(null, bytes);
    });
  };
}
