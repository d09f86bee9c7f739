import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { resolve } from "node:path";
import { createInterface } from "node:readline";
import { environmentName } from "../host/settings.ts";

const main = resolve(import.meta.dirname, "../host/main.ts");

/** A host as its users run it: a process of its own. */
export interface HostProcess {
  readonly origin: string;
  /** Opens the application and lets the browser in. */
  readonly address: string;
  readonly process: ChildProcess;
  stop(signal?: NodeJS.Signals): Promise<void>;
}

export async function launchHost(
  dataFolder: string,
  { port = 0, settings = {} }: { port?: number; settings?: Readonly<Record<string, unknown>> } = {},
): Promise<HostProcess> {
  const environment = Object.entries(settings).map(([name, value]) => [environmentName(name), String(value)]);
  const child = spawn(process.execPath, [main, "--port", String(port), "--data", dataFolder], {
    env: { ...process.env, ...Object.fromEntries(environment) },
    // The host ends when the channel to this process does.
    stdio: ["ignore", "pipe", "inherit", "ipc"],
  });
  const ended = once(child, "exit");
  const line = await Promise.race([
    once(createInterface(child.stdout!), "line"),
    ended.then(([status]) => {
      throw new Error(`The host ended with status ${status} before it was ready`);
    }),
  ]);
  return {
    ...(JSON.parse(line[0]) as { origin: string; address: string }),
    process: child,
    async stop(signal = "SIGTERM") {
      child.kill(signal);
      await ended;
    },
  };
}
