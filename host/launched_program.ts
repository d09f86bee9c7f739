import { spawn } from "node:child_process";

export interface LaunchedProgram {
  /** Whether it could not be started, or ended with an error while it was watched. */
  readonly hasFailed: Promise<boolean>;
  close(): void;
}

/** Starts a program that outlives this process, which itself goes on at least for as long as it watches. */
export function launch(program: string, options: readonly string[], watchedMs: number): LaunchedProgram {
  const child = spawn(program, options, { stdio: "ignore", detached: true });
  const { promise: hasFailed, resolve } = Promise.withResolvers<boolean>();
  const watch = setTimeout(() => settle(false), watchedMs);
  const settle = (failed: boolean) => {
    clearTimeout(watch);
    child.unref();
    resolve(failed);
  };
  child.on("error", () => settle(true));
  child.on("exit", (status) => settle(status !== 0));
  return {
    hasFailed,
    close() {
      settle(false);
      child.kill();
    },
  };
}
