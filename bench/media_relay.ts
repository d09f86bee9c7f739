/*
 * Measures the media service in two ways: speed and memory while it relays a long file, and the
 * wait for a film to start or to seek. For the relay, `measureLongDownload` runs this module again
 * as a separate program, and the block at the end then serves one address. Starts and seeks are
 * timed in the process of `run` itself, over HTTP as well.
 */
import { mkdtemp, rm } from "node:fs/promises";
import http, { type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createMediaService } from "../host/media/index.ts";
import { makeTestMedia } from "../host/media/testing/test_media.ts";
import { measureLongDownload, serveFromHere } from "./long_download.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const rounds = 5;
const chromium = ["avc1.640028", "mp4a.40.2", "opus"];

/** From the request to play until pictures and sound of the place are there, as a share of the time allowed. */
async function measureStart(name: string, url: string, allowed: { startMs: number; seekMs: number }) {
  const media = createMediaService({ allowFile: () => true, log: () => {} });
  const server = await listen((request, response) => void media.handle(request, response));
  const starts: number[] = [];
  const seeks: number[] = [];
  try {
    for (let round = 0; round < rounds; round++) {
      const started = performance.now();
      // Registering and preparing happen after the clock has started, so the start includes them
      // and the seek doesn't.
      const { token } = media.registerFor("bench", { kind: "file", url });
      const { path, durationMs } = await media.prepare(token, { canPlay: chromium });
      const streamFrom = async (fromMs: number) => {
        const answer = await fetch(`${server.address}${path}?from=${Math.round(fromMs)}&audio=0`);
        const reader = answer.body!.getReader();
        // The first piece of the body counts as the arrival. A body that ends without one is an
        // error, so an empty answer can't pass for a fast one.
        if (!answer.ok || (await reader.read()).done) throw new Error(`Nothing came: ${answer.status}`);
        return reader;
      };
      const first = await streamFrom(0);
      starts.push(performance.now() - started);
      const sought = performance.now();
      // For a film of 30 seconds this asks for 21,000 ms onwards, while the first stream is still
      // open, as neither is cancelled until both times are taken.
      const second = await streamFrom(durationMs * 0.7);
      seeks.push(performance.now() - sought);
      await Promise.all([first.cancel(), second.cancel()]);
      // Each round registers the film again under this owner, so what the last one registered is
      // released first.
      await media.releaseOwner("bench");
    }
  } finally {
    await media.close();
    server.close();
  }
  return [
    againstAllowedTime(`start of a ${name}`, median(starts), allowed.startMs),
    againstAllowedTime(`seek in a ${name}`, median(seeks), allowed.seekMs),
  ];
}

export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  try {
    // `as const` keeps the codec name a literal type but makes the list read-only, so both calls
    // below spread it into a new one.
    const film = { seconds: 30, size: "1920x1080", audio: [{ codec: "ac3", language: "eng" }] as const };
    const mkv = await makeTestMedia({
      ...film,
      audio: [...film.audio],
      path: join(folder, "a.mkv"),
      video: { codec: "libx264" },
    });
    const hevc = await makeTestMedia({
      ...film,
      audio: [...film.audio],
      path: join(folder, "b.mkv"),
      video: { codec: "libx265" },
    });
    return [
      ...(await measureLongDownload("media relay", folder, {
        program: import.meta.filename,
        // The relay is given the plain server's address, not the file's path. With `passesOn` the
        // yardstick fetches from that server too, so both sides have one extra hop.
        subject: (_, address) => address,
        passesOn: true,
      })),
      ...(await measureStart("remuxed MKV", mkv, { startMs: 1000, seekMs: 1000 })),
      ...(await measureStart("transcoded 1080p HEVC", hevc, { startMs: 2000, seekMs: 1000 })),
    ];
  } finally {
    await rm(folder, { recursive: true });
  }
}

async function listen(answer: RequestListener) {
  const server = http.createServer(answer);
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    address,
    close: () => {
      // `close` alone stops new connections but waits for those still busy, such as a stream
      // nobody finished reading.
      server.closeAllConnections();
      server.close();
    },
  };
}

// Holds in the process forked for the relay, not when another module imports `run`.
if (import.meta.main) {
  const media = createMediaService({ allowFile: () => false, log: () => {} });
  const server = await listen((request, response) => void media.handle(request, response));
  // The parent takes the first message as the address and starts to download, so the server must
  // listen and the source be registered before this call.
  serveFromHere(server.address + media.register({ kind: "network", url: process.argv[2]! }).path);
}
