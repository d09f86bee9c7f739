/*
 * Measures streaming and downloading a torrent whose only seeder here runs on the same machine.
 * Each round times the first bytes, a jump to 80 % of the film, a plain HTTP download and a
 * torrent download, then reads the engine's memory. Times are reported as medians, memory as the
 * last round against the first. The module has two roles: run forks it again as a child process,
 * which then serves the film over HTTP.
 */
import { type ChildProcess, fork } from "node:child_process";
import { createHash, randomFillSync } from "node:crypto";
import { once } from "node:events";
import { createReadStream } from "node:fs";
import { mkdir, mkdtemp, open, readFile, rm } from "node:fs/promises";
import { createServer, get, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createTorrents } from "../host/core/torrents/index.ts";
import { Seeder } from "../host/core/torrents/testing/seeder.ts";
import { TorrentPage } from "../host/core/torrents/testing/torrent_page.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const fileBytes = 1024 ** 3;
const chunkBytes = 16 * 1024 ** 2;
const rounds = 3;
const allowedStartMs = 2000;
const allowedSeekMs = 1500;

/** A film of 1 GB from one peer on this machine, against the same file by plain HTTP with a checksum over it. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  const seeder = new Seeder();
  let server: ChildProcess | null = null;
  const torrents = createTorrents({
    peers: "thisMachine",
    resolvePath: async (path) => path,
    pathOfHandle: () => null,
    log: console.error,
  });
  try {
    const film = join(folder, "seed", "film.mp4");
    await makeFilm(film);
    const { path: torrent } = await seeder.offer(film, folder);
    // In the child import.meta.main is true, so the block at the end starts the server. Its first
    // message is the address.
    server = fork(import.meta.filename, [film]);
    const [address] = (await once(server, "message")) as [string];
    const page = new TorrentPage(torrents, folder);

    const starts: number[] = [];
    const seeks: number[] = [];
    const downloads: number[] = [];
    const overHttp: number[] = [];
    const memory: number[] = [];
    for (let round = 0; round < rounds; round++) {
      // This time includes setting up the stream. For the seek below the stream is already open,
      // and only the request is timed.
      starts.push(await timeOf(async () => firstBytes(await page.stream(torrent, { clearCacheOnStop: true }), 0)));
      await page.stopStream();
      const url = await page.stream(torrent, { clearCacheOnStop: true });
      seeks.push(await timeOf(() => firstBytes(url, Math.floor(fileBytes * 0.8))));
      await page.stopStream();

      overHttp.push(await timeOf(() => downloadOverHttp(address)));
      downloads.push(await timeOf(() => page.download(torrent, [0], { jobId: `${round}` })));
      memory.push(await residentMemory(torrents.pid!));
      // The next round must not find the finished file, or its download would have nothing left to
      // fetch.
      await rm(join(folder, "downloads"), { recursive: true });
    }
    const [http, download] = [median(overHttp), median(downloads)];
    return [
      {
        name: "1 GB by torrent against HTTP with SHA-1",
        ratio: download / http,
        limit: 3,
        detail: `${(download / 1000).toFixed(1)} s and ${(http / 1000).toFixed(1)} s`,
      },
      againstAllowedTime("first bytes of a torrent", median(starts), allowedStartMs),
      againstAllowedTime("seek to 80 % of a torrent", median(seeks), allowedSeekMs),
      {
        name: "torrent engine's memory after 3 GB against 1 GB",
        ratio: memory.at(-1)! / memory[0]!,
        limit: 1.25,
        detail: memory.map((bytes) => `${(bytes / 1024 ** 2).toFixed(0)} MB`).join(", "),
      },
    ];
  } finally {
    // Engine and seeder are closed before their folder is deleted. The server is still null if
    // something failed before the fork.
    await torrents.close();
    seeder.close();
    server?.kill();
    await rm(folder, { recursive: true, force: true });
  }
}

async function makeFilm(path: string): Promise<void> {
  await mkdir(join(path, ".."), { recursive: true });
  const file = await open(path, "w");
  const chunk = new Uint8Array(chunkBytes);
  // Writes 64 chunks of 16 MB, each filled with new random bytes. fileBytes has to stay a multiple
  // of chunkBytes, or the file would come out longer.
  for (let written = 0; written < fileBytes; written += chunkBytes) await file.write(randomFillSync(chunk));
  await file.close();
}

async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

async function firstBytes(url: string, from: number): Promise<void> {
  const response = await fetch(url, { headers: { range: `bytes=${from}-${from + 1024 ** 2 - 1}` } });
  // Waits for a whole megabyte, not for the first byte. An answer that ignores the range and sends
  // the full file fails here as well.
  if ((await response.arrayBuffer()).byteLength !== 1024 ** 2) throw new Error("The stream broke off");
}

async function downloadOverHttp(address: string): Promise<void> {
  const response = await new Promise<IncomingMessage>((answered, failed) => get(address, answered).on("error", failed));
  const hash = createHash("sha1");
  for await (const chunk of response) hash.update(chunk);
  // Nobody reads the checksum; computing it is part of the work that the torrent download is
  // compared with.
  hash.digest();
}

/** Linux alone tells it of another process. */
async function residentMemory(pid: number): Promise<number> {
  // The second field counts resident memory in pages. The factor assumes pages of 4096 bytes, so
  // 25,600 of them are 100 MB.
  const [, resident] = (await readFile(`/proc/${pid}/statm`, "utf8")).split(" ");
  return Number(resident) * 4096;
}

/** A plain server for one file, in a process of its own like the peer. */
if (import.meta.main) {
  // The channel to the parent closes when the parent ends, and the server then doesn't stay
  // behind.
  process.on("disconnect", () => process.exit());
  const server = createServer((_, response) => {
    createReadStream(process.argv[2]!, { highWaterMark: 1024 ** 2 }).pipe(response);
  });
  // Port 0 lets the system choose a free one, so the address can be sent only once the server
  // listens.
  await once(server.listen(0, "127.0.0.1"), "listening");
  process.send?.(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
}
