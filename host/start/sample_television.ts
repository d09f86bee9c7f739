import { spawn } from "node:child_process";
import { join, resolve } from "node:path";
import { errorText } from "../../src/shared/log.ts";
import { openPage } from "./open_window.ts";
import { announcement } from "./sample_world.ts";

interface TelevisionOptions {
  /** Keeps the profile of its window. */
  readonly dataFolder: string;
  /** Empty: the first one found. */
  readonly browserPath: string;
  readonly opens: boolean;
  log(line: string): void;
}

const main = resolve(import.meta.dirname, "../../sample/receivers/main.ts");

/** A television that films can be sent to, as a process of its own with a page as its screen. Null when it can't start. */
export async function startSampleTelevision(options: TelevisionOptions): Promise<{ close(): void } | null> {
  const { dataFolder, opens, log } = options;
  // It ends with its standard input, so that it never outlives this process.
  const child = spawn(process.execPath, ["--disable-warning=ExperimentalWarning", main], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  try {
    const { url } = await announcement(child);
    console.log(`Sample television: ${url}`);
    const closeWindow = opens ? openPage(url, join(dataFolder, "television"), options) : () => {};
    return {
      close() {
        closeWindow();
        child.kill();
      },
    };
  } catch (error) {
    log(`There is no sample television: ${errorText(error)}`);
    return null;
  }
}
