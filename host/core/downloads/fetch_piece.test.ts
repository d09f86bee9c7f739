/*
 * Checks that a trickle of single bytes doesn't keep `fetchPiece` waiting for ever: a real server
 * sends them while only the timeouts run on a fake clock.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setImmediate } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { OriginConnections } from "../../media/relay/origin_request.ts";
import { listen } from "../../media/testing/served_media.ts";
import { fetchPiece, sizeOf } from "./fetch_piece.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-piece-"));
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
});
afterEach(async () => {
  vi.useRealTimers();
  await rm(folder, { recursive: true });
});

test("a server that sends a byte now and then counts as silent", async () => {
  let write = () => {};
  await using server = await listen((_, response) => {
    write = () => void response.write("\0");
    write();
  });
  const path = join(folder, "piece");
  const connections = new OriginConnections();
  const file = { path, version: null, mayBeText: false, setVersion: () => {}, onBytes: () => {} };
  const fetched = fetchPiece({ url: server.origin, start: null, length: null }, file, { headers: {}, connections });
  const ended = expect(fetched).rejects.toThrow("nothing came for a while");
  // The clock moves on only once the byte before is in the file, so the server can't be called
  // silent for lack of real time. After 30 steps of 1000 ms the stall limit of 30,000 ms is
  // reached with far fewer than the 1024 bytes that would restart it.
  for (let second = 1; second <= 30; second++) {
    while (sizeOf(path) < second) await setImmediate();
    write();
    vi.advanceTimersByTime(1000);
  }
  await ended;
  connections.close();
});
