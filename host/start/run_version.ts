import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";

/** What a version that was started by another one tells it when it is ready. */
export const readyMessage = "ready";

/** Runs another version in place of this one, until it ends. Null when it fails before it is ready. */
export async function runVersion(folder: string): Promise<number | null> {
  const starter = join(folder, "host", "start", "with_packages.mjs");
  // It ends, too, when the channel to this process does.
  const child = spawn(process.execPath, [starter, "host/start/start.ts", ...process.argv.slice(2)], {
    stdio: ["inherit", "inherit", "inherit", "ipc"],
  });
  let isReady = false;
  child.on("message", (message) => (isReady ||= message === readyMessage));
  const pass = (signal: NodeJS.Signals) => child.kill(signal);
  const signals = ["SIGINT", "SIGTERM", "SIGHUP"] as const;
  for (const signal of signals) process.on(signal, pass);
  const [status, signal] = await once(child, "exit");
  for (const signal of signals) process.off(signal, pass);
  return status === 0 || isReady || signal ? (status ?? 1) : null;
}
