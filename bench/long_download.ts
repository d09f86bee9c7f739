import { type ChildProcess, fork } from "node:child_process";
import { createReadStream } from "node:fs";
import { open } from "node:fs/promises";
import http from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const fileBytes = 512 * 1024 * 1024;
const rounds = 5;

interface Server {
  /** A program that calls `serveFromHere`. */
  readonly program: string;
  /** What the program is told: by the path of the file, and the address at which the plain server gives it. */
  subject(file: string, address: string): string;
  /** Of the machine, on which both listen. */
  readonly listenAddress?: string;
  /** Another hop costs time by itself: then the plain server, too, only passes on what a further one gives. */
  readonly passesOn?: boolean;
}

/** Time and memory that a server needs for a long file, against the plainest one that does the same. */
export async function measureLongDownload(name: string, folder: string, server: Server): Promise<Measurement[]> {
  const file = join(folder, "film.mp4");
  const handle = await open(file, "w");
  await handle.truncate(fileBytes);
  await handle.close();
  const { program, listenAddress = "127.0.0.1", passesOn = false } = server;
  const origin = await startServer(import.meta.filename, [file, listenAddress]);
  const plain = passesOn ? await startServer(import.meta.filename, [origin.address, listenAddress]) : origin;
  const measured = await startServer(program, [server.subject(file, origin.address)]);
  try {
    const [direct, passed, memory]: [number[], number[], number[]] = [[], [], []];
    for (let round = 0; round <= rounds; round++) {
      const times = [await download(plain.address), await download(measured.address)] as const;
      // The first round warms both up
      if (round > 0) {
        direct.push(times[0]);
        passed.push(times[1]);
      }
      memory.push(await memoryOf(measured.child));
    }
    const speed = (ms: number) => `${Math.round(fileBytes / 1e3 / ms)} MB/s`;
    const megabytes = (bytes: number) => `${Math.round(bytes / 1e6)} MB`;
    const [first, last] = [memory[0]!, memory.at(-1)!];
    return [
      {
        name: `${name}: time for a file, against ${passesOn ? "a bare pipe" : "a plain static server"}`,
        ratio: median(passed) / median(direct),
        limit: 1 / 0.7,
        detail: `${speed(median(passed))} against ${speed(median(direct))}`,
      },
      {
        name: `${name}: memory after 3 GB, against after 0.5 GB`,
        ratio: last / first,
        limit: 1.5,
        detail: `${megabytes(last)} against ${megabytes(first)}`,
      },
    ];
  } finally {
    measured.child.kill();
    plain.child.kill();
    origin.child.kill();
  }
}

/** In the process that is measured. */
export function serveFromHere(address: string): void {
  process.on("message", () => process.send?.(process.memoryUsage.rss()));
  process.on("disconnect", () => process.exit());
  process.send?.(address);
}

/**
 * Each has a process of its own, as the outside world and the host have. How often the C library hands freed memory back
 * and fetches it again differs from process to process, by more than is measured here: they all keep it.
 */
async function startServer(program: string, args: string[]) {
  const megabytes = (count: number) => String(count * 1024 * 1024);
  const env = { ...process.env, MALLOC_TRIM_THRESHOLD_: megabytes(256), MALLOC_MMAP_THRESHOLD_: megabytes(32) };
  const child = fork(program, args, { env, stdio: ["ignore", "inherit", "inherit", "ipc"] });
  return { child, address: await answerOf<string>(child) };
}

function answerOf<T>(child: ChildProcess): Promise<T> {
  return new Promise((resolve) => child.once("message", (message) => resolve(message as T)));
}

function memoryOf(child: ChildProcess): Promise<number> {
  child.send("memory");
  return answerOf(child);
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
          if (bytes === fileBytes) resolve(performance.now() - started);
          else reject(new Error(`${bytes} bytes came of ${fileBytes}`));
        });
      })
      .on("error", reject);
  });
}

// The plain server
if (import.meta.main) {
  const [source, listenAddress] = process.argv.slice(2) as [string, string];
  const server = http.createServer((_, response) => {
    response.writeHead(200, { "content-length": fileBytes });
    if (source.startsWith("http:")) http.get(source, (body) => body.pipe(response));
    else createReadStream(source).pipe(response);
  });
  await new Promise<void>((resolve) => server.listen(0, listenAddress, resolve));
  serveFromHere(`http://${listenAddress}:${(server.address() as AddressInfo).port}/`);
}
