import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { createRequire } from "node:module";
import { constants, setPriority } from "node:os";
import { AV_LOG_ERROR, Log } from "node-av";
import sharp from "sharp";
import type { MakerAnswer, MakerRequest } from "../media_folder.ts";
import { madeAhead, recipeFor } from "./recipes.ts";
import { Workshop } from "./workshop.ts";

/*
 * Makes the sample's media in the working folder: what is asked for at once, and with the argument "ahead" the others too.
 */

const workshop = new Workshop(recipeFor);

/** What an ended process left half made. */
function removeLeftovers(): void {
  const hour = 3_600_000;
  for (const name of readdirSync("making")) {
    const path = `making/${name}`;
    if (Date.now() - statSync(path).mtimeMs > hour) rmSync(path, { recursive: true, force: true });
  }
}

/** Another maker may be reading: so a file is there whole or not at all. */
function place(path: string, content: string | Buffer): void {
  const unfinished = `making/${process.pid}-${path.replaceAll("/", "-")}`;
  writeFileSync(unfinished, content);
  renameSync(unfinished, path);
}

function prepare(): void {
  for (const folder of ["making", "fonts", "text"]) mkdirSync(folder, { recursive: true });
  removeLeftovers();
  const { resolve } = createRequire(import.meta.url);
  place("fonts/clock.woff", readFileSync(resolve("@fontsource/oswald/files/oswald-latin-400-normal.woff")));
  place("text/clock.txt", "%{pts:gmtime:0:%H\\:%M\\:%S}");
}

function answer(message: MakerAnswer): void {
  process.send?.(message);
}

/** Somebody who has looked at one title is likely to look at more. */
const restMs = 180_000;

let asked = 0;
let restUntil = 0;

/** Ends the process when nobody has asked for anything for a while; it is started again when it is missed. */
function endWhenIdle(): void {
  const timer = setInterval(() => {
    if (asked === 0 && Date.now() > restUntil) {
      clearInterval(timer);
      process.disconnect?.();
    }
  }, 5_000);
}

Log.setLevel(AV_LOG_ERROR);
// Pictures are drawn side by side, each only once.
sharp.concurrency(1);
sharp.cache(false);
setPriority(constants.priority.PRIORITY_BELOW_NORMAL);
prepare();
process.on("disconnect", () => process.exit());
process.on("message", async ({ path }: MakerRequest) => {
  asked++;
  try {
    await workshop.make(path, true);
    answer({ path, error: null });
  } catch (error) {
    answer({ path, error: String(error) });
  }
  asked--;
  restUntil = Date.now() + restMs;
});

if (process.argv.includes("ahead")) {
  for (const path of madeAhead) {
    if (!existsSync("making")) process.exit(); // somebody has removed the folder
    try {
      await workshop.make(path, false);
    } catch (error) {
      console.error(`sample media: ${path} can't be made:`, error);
    }
  }
  restUntil = Date.now() + restMs;
}
endWhenIdle();
