/*
 * Drives the watcher with plain event emitters in place of a torrent and its connections. Piece 4
 * has two senders, so its forger is known only after verification; piece 5 has one, who is
 * reported as soon as it fails.
 */
import { EventEmitter } from "node:events";
import { expect, test } from "vitest";
import { watchForgedBlocks } from "./forged_blocks.ts";
import type { LibraryTorrent } from "./library.ts";

test("whoever sent the wrong bytes of a failed piece is found, and nobody else", async () => {
  const torrent = Object.assign(new EventEmitter(), { destroyed: false, bitfield: { get: () => false } });
  const forgers: string[] = [];
  const right = { read: async () => Buffer.from("right") };
  watchForgedBlocks(torrent as unknown as LibraryTorrent, right, ({ remoteAddress }) => forgers.push(remoteAddress!));
  const connect = (remoteAddress: string) => {
    const wire = Object.assign(new EventEmitter(), { remoteAddress });
    torrent.emit("wire", wire);
    return (index: number, offset: number, text: string) => wire.emit("piece", index, offset, Buffer.from(text));
  };
  const [honest, forger, lone] = [connect("::ffff:10.0.0.1"), connect("10.0.0.2"), connect("10.0.0.3")];
  const fail = (index: number) => torrent.emit("warning", new Error(`Piece ${index} failed verification`));

  honest(4, 0, "right");
  forger(4, 16384, "wrong");
  fail(4);
  expect(forgers).toEqual([]);
  // Somebody else may send in one go what came in parts before
  honest(4, 0, "right and right");
  // The watcher reads the right bytes asynchronously, so the result is polled for. Only blocks
  // from the failed round are compared, so the longer resend can't accuse the honest peer.
  torrent.emit("verified", 4);
  await expect.poll(() => forgers).toEqual(["10.0.0.2"]);

  lone(5, 0, "wrong");
  fail(5);
  expect(forgers).toEqual(["10.0.0.2", "10.0.0.3"]);
});
