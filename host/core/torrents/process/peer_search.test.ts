/*
 * Runs `searchWhenAlone` on fake time, with a torrent that has one peer and one web seed, and
 * counts what is asked. One test covers the limit of ten minutes and private torrents, the other a
 * line that is gone and comes back.
 */
import { EventEmitter } from "node:events";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { searchWhenAlone } from "./peer_search.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Counts how often trackers and the network of peers are asked. */
function startTorrent(line: { isGone: boolean; back: Promise<void> }, more: { private?: boolean } = {}) {
  const asked = { trackers: 0, network: 0 };
  const wire = Object.assign(new EventEmitter(), { type: "tcpOutgoing" });
  // The web seed stays when the peer goes, and the torrent must count as alone all the same.
  const wires = [wire, { type: "webSeed" }];
  const discovery = {
    tracker: { update: () => asked.trackers++ },
    dht: more.private ? null : {},
    _dhtAnnounce() {
      // Asking the network for a private torrent would thus fail, not just be counted.
      if (!this.dht) throw new TypeError("no network");
      asked.network++;
    },
  };
  const torrent = Object.assign(new EventEmitter(), { destroyed: false, done: false, wires, discovery, ...more });
  searchWhenAlone(torrent as never, { isGone: async () => line.isGone, back: () => line.back });
  torrent.emit("wire", wire);
  const loseLastPeer = () => {
    // Taken out before the event, because the search that follows it looks at the list.
    wires.shift();
    wire.emit("close");
  };
  return { torrent, asked, wires, wire, loseLastPeer };
}

test.each([[false], [true]])(
  "a torrent without peers looks for others for ten minutes (private: %s)",
  async (isPrivate) => {
    const { asked, loseLastPeer, torrent } = startTorrent(
      { isGone: false, back: Promise.resolve() },
      { private: isPrivate },
    );
    await vi.advanceTimersByTimeAsync(60_000);
    expect(asked).toEqual({ trackers: 0, network: 0 });
    loseLastPeer();
    await vi.advanceTimersByTimeAsync(30 * 60_000);
    // One question every 20 seconds from 0 to 580 makes 30; at 600 the time is up.
    expect(asked).toEqual({ trackers: 30, network: isPrivate ? 0 : 30 });
    // With the line there, a warning gives the search no time at all, so the count stays at 30.
    torrent.emit("warning");
    await vi.advanceTimersByTimeAsync(60_000);
    expect(asked.trackers).toBe(30);
  },
);

test("without a line it waits, and looks as soon as that is back", async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  const line = { isGone: true, back: promise };
  const { asked, wires, wire, loseLastPeer } = startTorrent(line);
  loseLastPeer();
  await vi.advanceTimersByTimeAsync(30 * 60_000);
  // The search hangs on `back()`. Its ten minutes are counted anew from the return of the line, so
  // these thirty don't use them up.
  expect(asked.trackers).toBe(0);
  line.isGone = false;
  resolve();
  await vi.advanceTimersByTimeAsync(0);
  expect(asked.trackers).toBe(1);
  // With a peer in the list again, the loop ends after its pause and asks no second time.
  wires.unshift(wire);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked.trackers).toBe(1);
});
