/*
 * Runs one download task in a child process and speaks with it by messages. The task goes out
 * first; reports are passed on as they come, a wish to merge waits for its slot, and an end
 * message only stores the outcome. That outcome is judged once the process is gone.
 */
import { type ChildProcess, fork } from "node:child_process";
import { fileURLToPath } from "node:url";
import { DownloadFault } from "../../../src/shared/downloads/download_faults.ts";
import type { NativeMediaDownloadTask } from "../../../src/shared/downloads/download_task.ts";
import type { LineWatch } from "../../../src/shared/line_watch.ts";
import type { ParallelLimit } from "../../../src/shared/parallel_limit.ts";
import type { DownloadTurns } from "../../web/download_turns.ts";
import { lendLine } from "../../web/lent_line.ts";
import type { DownloadReport, FromDownload } from "./messages.ts";

const program = fileURLToPath(new URL("./download_process.ts", import.meta.url));
/**
 * The child sees no other environment variables.
 */
const passedOn = ["PATH", "SystemRoot", "TEMP", "TMPDIR"];

export interface RunningDownloadOptions {
  readonly line: LineWatch;
  readonly turns: DownloadTurns;
  /** Films are merged one after the other: two at once would only fight for the disk. */
  readonly merging: ParallelLimit;
  onReport(report: DownloadReport): void;
}

/** Runs the task in a process of its own until it ends or is aborted. Fails with a `DownloadFault`. */
export async function runDownload(
  task: NativeMediaDownloadTask,
  signal: AbortSignal,
  { onReport, merging, line, turns }: RunningDownloadOptions,
): Promise<void> {
  // A signal that is already aborted fires no event, so `stop` would never run.
  if (signal.aborted) return;
  const child = fork(program, [], {
    serialization: "advanced",
    stdio: ["ignore", "ignore", "ignore", "ipc"],
    env: Object.fromEntries(passedOn.flatMap((name) => (process.env[name] ? [[name, process.env[name]]] : []))),
  });
  lendLine(line, turns, child);
  // It keeps nothing that it couldn't lose
  const stop = () => child.kill("SIGKILL");
  signal.addEventListener("abort", stop);
  const ended = endOf(child);
  // Stands when the process dies without sending its end.
  let end: Extract<FromDownload, { end: unknown }>["end"] = { code: "failed", detail: "the process ended" };
  child.on("message", (message: FromDownload) => {
    if ("report" in message) onReport(message.report);
    else if ("end" in message) end = message.end;
    else if ("wantsToMerge" in message) {
      // The slot is held until the process is gone, not just until the message is sent. A child
      // that ended while waiting frees it at once.
      void merging.run(async () => {
        if (child.connected) child.send("merge", () => {});
        await ended;
      });
    }
  });
  // With a callback, a failed send goes there and isn't emitted as an `error` event.
  child.send({ task }, () => {});
  await ended;
  signal.removeEventListener("abort", stop);
  if (end && !signal.aborted) throw new DownloadFault(end.code, end.detail);
}

function endOf(child: ChildProcess): Promise<void> {
  // Never rejects. A process that couldn't be started may bring only `error`.
  return new Promise((resolve) => {
    child.once("close", () => resolve());
    child.once("error", () => resolve());
  });
}
