import { type ChildProcess, spawn } from "node:child_process";
import { resolve } from "node:path";
import { createInterface } from "node:readline";

export interface SampleWorld {
  /** The settings that point to it. */
  readonly settings: Readonly<Record<string, unknown>>;
  close(): void;
}

const main = resolve(import.meta.dirname, "../../sample/main.ts");
const restartAfterMs = 1000;

/** The stand-in for outside services, as a process of its own. When it dies it comes back at the same address. */
export async function startSampleWorld(dataFolder: string, log: (line: string) => void): Promise<SampleWorld> {
  let child: ChildProcess;
  let closed = false;

  const launch = (port: string) => {
    // It ends with its standard input, so that it never outlives this process.
    child = spawn(process.execPath, [main, "--port", port, "--data", dataFolder], {
      stdio: ["pipe", "pipe", "inherit"],
    });
    return child;
  };
  const first = await announcement(launch("0"));
  const { port } = new URL(first.url);
  const keepAlive = () =>
    child.once("exit", () => {
      if (closed) return;
      log("The sample world ended unexpectedly and is started again.");
      setTimeout(() => {
        if (closed) return;
        launch(port).stdout?.resume();
        keepAlive();
      }, restartAfterMs);
    });
  keepAlive();
  return {
    settings: first.settings,
    close() {
      closed = true;
      child.kill();
    },
  };
}

/** The line of JSON with which a process of the sample says that it is ready. */
export function announcement(child: ChildProcess): Promise<{ url: string; settings: Record<string, unknown> }> {
  return new Promise((announced, failed) => {
    child.once("error", failed);
    child.once("exit", (status) => failed(new Error(`The process of the sample ended with status ${status}.`)));
    createInterface(child.stdout!).once("line", (line) => {
      child.removeAllListeners("exit");
      try {
        announced(JSON.parse(line));
      } catch {
        failed(new Error("The process of the sample did not say where it is."));
      }
    });
  });
}
