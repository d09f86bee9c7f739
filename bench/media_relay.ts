import { type ChildProcess, fork } from "node:child_process";
import { createReadStream } from "node:fs";
import { mkdtemp, open, rm } from "node:fs/promises";
import http, { type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { createMediaService } from "../host/media/index.ts";
import { makeTestMedia } from "../host/media/testing/test_media.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const FILE_BYTES = 512 * 1024 * 1024;
const ROUNDS = 5;
const CHROMIUM = ["avc1.640028", "mp4a.40.2", "opus"];

/** Each server has a process of its own, as the outside world and the host have. */
async function startServer(kind: "static" | "relay", subject: string) {
  const child = fork(import.meta.filename, [kind, subject], { stdio: ["ignore", "inherit", "inherit", "ipc"] });
  return { child, address: await answerOf<string>(child) };
}

function answerOf<T>(child: ChildProcess): Promise<T> {
  return new Promise((resolve) => child.once("message", (message) => resolve(message as T)));
}

async function memoryOf(child: ChildProcess): Promise<number> {
  child.send("memory");
  return answerOf<number>(child);
}

function download(address: string): Promise<number> {
  const started = performance.now();
  return new Promise((resolve, reject) => {
    http
      .get(address, (response) => {
        let bytes = 0;
        response.on("data", (piece: Buffer) => {
          bytes += piece.length;
        });
        response.on("end", () => {
          if (bytes === FILE_BYTES) resolve(performance.now() - started);
          else reject(new Error(`${bytes} bytes came of ${FILE_BYTES}`));
        });
      })
      .on("error", reject);
  });
}

async function measureRelay(folder: string): Promise<Measurement[]> {
  const file = join(folder, "large");
  const handle = await open(file, "w");
  await handle.truncate(FILE_BYTES);
  await handle.close();
  const origin = await startServer("static", file);
  const relay = await startServer("relay", origin.address);
  try {
    const [direct, relayed, memory]: number[][] = [[], [], []];
    for (let round = 0; round <= ROUNDS; round++) {
      const times = [await download(origin.address), await download(relay.address)] as const;
      // The first round warms both up
      if (round > 0) {
        direct!.push(times[0]);
        relayed!.push(times[1]);
      }
      memory!.push(await memoryOf(relay.child));
    }
    const speed = (ms: number) => `${Math.round(FILE_BYTES / 1e6 / (ms / 1000))} MB/s`;
    const megabytes = (bytes: number) => `${Math.round(bytes / 1e6)} MB`;
    const [first, last] = [memory![0]!, memory!.at(-1)!];
    return [
      {
        name: "media relay: time for a file, against a plain static server",
        ratio: median(relayed!) / median(direct!),
        limit: 1 / 0.7,
        detail: `${speed(median(relayed!))} against ${speed(median(direct!))}`,
      },
      {
        name: "media relay: memory after 3 GB, against after 0.5 GB",
        ratio: last / first,
        limit: 1.5,
        detail: `${megabytes(last)} against ${megabytes(first)}`,
      },
    ];
  } finally {
    relay.child.kill();
    origin.child.kill();
  }
}

/** From the request to play until pictures and sound of the place are there, as a share of the time allowed. */
async function measureStart(name: string, url: string, allowed: { startMs: number; seekMs: number }) {
  const media = createMediaService({ allowFile: () => true, log: () => {} });
  const server = await listen((request, response) => void media.handle(request, response));
  const starts: number[] = [];
  const seeks: number[] = [];
  try {
    for (let round = 0; round < ROUNDS; round++) {
      const started = performance.now();
      const { token } = media.registerFor("bench", { kind: "file", url });
      const { path, durationMs } = await media.prepare(token, { canPlay: CHROMIUM });
      const streamFrom = async (fromMs: number) => {
        const answer = await fetch(`${server.address}${path}?from=${Math.round(fromMs)}&audio=0`);
        const reader = answer.body!.getReader();
        if (!answer.ok || (await reader.read()).done) throw new Error(`Nothing came: ${answer.status}`);
        return reader;
      };
      const first = await streamFrom(0);
      starts.push(performance.now() - started);
      const sought = performance.now();
      const second = await streamFrom(durationMs * 0.7);
      seeks.push(performance.now() - sought);
      await Promise.all([first.cancel(), second.cancel()]);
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
      ...(await measureRelay(folder)),
      ...(await measureStart("remuxed MKV", mkv, { startMs: 1000, seekMs: 1000 })),
      ...(await measureStart("transcoded 1080p HEVC", hevc, { startMs: 2000, seekMs: 1000 })),
    ];
  } finally {
    await rm(folder, { recursive: true });
  }
}

async function listen(answer: RequestListener) {
  const server = http.createServer(answer);
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    address,
    close: () => {
      server.closeAllConnections();
      server.close();
    },
  };
}

/** One of the two servers, in the process that `startServer` begins. */
async function serve(kind: string, subject: string): Promise<void> {
  process.on("message", () => process.send?.(process.memoryUsage.rss()));
  process.on("disconnect", () => process.exit());
  if (kind === "static") {
    const server = await listen((_, response) => {
      response.writeHead(200, { "content-length": FILE_BYTES });
      createReadStream(subject).pipe(response);
    });
    process.send?.(server.address);
    return;
  }
  const media = createMediaService({ allowFile: () => false, log: () => {} });
  const server = await listen((request, response) => void media.handle(request, response));
  process.send?.(server.address + media.register({ kind: "network", url: subject }).path);
}

if (import.meta.main) await serve(process.argv[2]!, process.argv[3]!);
