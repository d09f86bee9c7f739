import { spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";

/** What a version that was started by another one tells it when it is ready. */
export const readyMessage = "ready";

/** Runs another version in place of this one, until it ends. Null when it fails before it is ready. */
export async function runVersion(folder: string): Promise<number | null> {
  const starter = join(folder, "host", "start", "with_packages.mjs");
  // Each version keeps its compiled code in its own folder, with which it goes.
  const { NODE_COMPILE_CACHE: _, ...env } = process.env;
  // It ends, too, when the channel to this process does.
  const child = spawn(process.execPath, [starter, "host/start/start.ts", ...process.argv.slice(2)], {
    env,
    stdio: ["inherit", "inherit", "inherit", "ipc"],
  });
  let isReady = false;
  child.on("message", (message) => (isReady ||= message === readyMessage));
  // A terminal sends its signals to all its processes, and on Windows passing them on would end the child at once.
  const end = (signal?: string) => (signal === "SIGTERM" ? child.kill() : child.connected && child.disconnect());
  const events = ["disconnect", "SIGINT", "SIGTERM", "SIGHUP"];
  for (const event of events) process.on(event, end);
  const [status, signal] = await once(child, "exit");
  for (const event of events) process.off(event, end);
  return status === 0 || isReady || signal ? (status ?? 1) : null;
}
