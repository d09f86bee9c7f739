/*
 * Starts the sample world from the command line and prints its address and settings as one line of
 * JSON. It then runs until a signal, or the end of its parent's channel or pipe, closes the world
 * and ends the process.
 */
import { fstatSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { parseArgs } from "node:util";
import { startSampleWorld } from "./server.ts";

const usage = "node sample/main.ts [--port N] [--data DIR] [--update none|optional|forced]";

const { values } = parseArgs({
  options: { port: { type: "string", default: "0" }, data: { type: "string" }, update: { type: "string" } },
});
const port = Number(values.port);
/**
 * The option wins over the environment variable; without either, no update is offered.
 */
const offer = values.update ?? process.env.LUMORA_SAMPLE_UPDATE ?? "none";
if (!Number.isInteger(port) || (offer !== "none" && offer !== "optional" && offer !== "forced")) {
  console.error(usage);
  process.exit(2);
}

const dataDir = values.data ?? join(tmpdir(), "lumora-sample");
const world = await startSampleWorld({
  port,
  dataDir,
  updateOffer: offer,
  withAds: process.env.LUMORA_SAMPLE_ADS === "on",
}).catch((error: Error) => {
  console.error(error.message);
  process.exit(1);
});
console.log(JSON.stringify({ url: world.url, settings: world.settings }));

let ending = false;
async function end() {
  // Several of the events below can come for one ending, and the world must be closed just once.
  if (ending) return;
  ending = true;
  await world.close();
  process.exit(0);
}
process.on("SIGTERM", end);
process.on("SIGINT", end);
// A parent holds the other end of the channel or pipe: when it is gone, nobody needs this world.
const input = fstatSync(0);
if (process.channel) process.on("disconnect", end);
else if (input.isFIFO() || input.isSocket()) process.stdin.on("end", end).on("error", end).resume();
