import { createHash } from "node:crypto";
import { fstatSync } from "node:fs";
import { hostname } from "node:os";
import { parseArgs } from "node:util";
import { startAirPlayReceiver } from "./airplay/airplay_receiver.ts";
import { startDlnaRenderer } from "./dlna/dlna_renderer.ts";
import { startGoogleCastReceiver } from "./google_cast/google_cast_receiver.ts";
import { Screen } from "./screen/screen.ts";

const { values } = parseArgs({
  options: { port: { type: "string", default: "0" }, name: { type: "string", default: "Sample TV" } },
});
const screen = await Screen.open(values.name, Number(values.port));
/** The same at each start, as a television has it. */
const id = createHash("sha256").update(`${hostname()} ${values.name}`).digest("hex").slice(0, 32);
const receivers = await Promise.all(
  [startGoogleCastReceiver, startAirPlayReceiver, startDlnaRenderer].map((start) => start(screen, id)),
);
console.log(JSON.stringify({ url: screen.url }));

let ending = false;
async function end() {
  if (ending) return;
  ending = true;
  await Promise.all(receivers.map((close) => close()));
  await screen.close();
  process.exit(0);
}
process.on("SIGTERM", end);
process.on("SIGINT", end);
// A parent holds the other end of the pipe: when it is gone, nobody needs these receivers.
const input = fstatSync(0);
if (input.isFIFO() || input.isSocket()) process.stdin.on("end", end).on("error", end).resume();
