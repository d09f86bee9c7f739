/*
 * Measures the time from spawning `npm start` to the line that begins with `Lumora: `, and sets
 * the median of five starts against 1.5 seconds. All starts share one temporary data folder, which
 * is removed at the end even if a start fails. They run strictly one after another.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, resolve } from "node:path";
import { createInterface } from "node:readline";
import type { Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const limitSeconds = 1.5;

/** From `npm start` to the printed address, with everything installed and built. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  try {
    // This start meets an empty data folder, so its time is dropped; the five that count find the
    // folder already used.
    await secondsToStart(folder);
    const times: number[] = [];
    while (times.length < 5) times.push(await secondsToStart(folder));
    const seconds = median(times);
    return [
      {
        name: "host ready against the allowed time",
        ratio: seconds / limitSeconds,
        limit: 1,
        detail: `${seconds.toFixed(2)} s of ${limitSeconds} s`,
      },
    ];
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

async function secondsToStart(folder: string): Promise<number> {
  const begin = performance.now();
  // On Windows npm is a command script, which `spawn` can run only through a shell.
  const host = spawn("npm", ["start", "--silent", "--", "--no-open", "--port", "0", "--data", folder], {
    cwd: resolve(import.meta.dirname, ".."),
    env: { ...process.env, LUMORA_DOWNLOAD_FOLDER: join(folder, "downloads") },
    stdio: ["ignore", "pipe", "inherit"],
    shell: process.platform === "win32",
  });
  // Comes when the last process that can write to the pipe has ended, not only npm.
  const ended = once(host, "close");
  for await (const line of createInterface(host.stdout)) {
    if (!line.startsWith("Lumora: ")) continue;
    const seconds = (performance.now() - begin) / 1000;
    host.kill("SIGTERM");
    // Without this wait the next start, or the removal of the folder, could overlap with a host
    // that still uses it.
    await ended;
    return seconds;
  }
  // Reached when the output closes without the expected line: the whole measurement fails instead
  // of giving a time.
  throw new Error("npm start ended before the host was ready");
}
