/*
 * Measures what the engine costs on top of the transport: a call that does nothing against an echo
 * over the same socket, and the time from creating an engine to its first answer. A local script
 * service offers the sample engine with `emptyMethod` appended. The starts use a new core each
 * time and connect it directly, without a socket; the calls share one core behind `connectToCore`.
 * `ready` brings a page to its first answer in both cases.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type CoreHandlers, createCore } from "../host/core/core.ts";
import { createEngine } from "../host/core/engine/index.ts";
import { EnginePage } from "../host/core/engine/testing/engine_page.ts";
import { startScriptService } from "../host/core/engine/testing/script_service.ts";
import { engineScript } from "../sample/engine/script.ts";
import type { CoreFrame } from "../src/shared/host_protocol/index.ts";
import { connectToCore } from "./core_over_socket.ts";
import type { Measurement } from "./measurement.ts";
import { compareTimes, median } from "./median.ts";

const calls = 500;
const starts = 9;
const longestStartMs = 300;

/**
 * Runs after the engine script and wraps its method. The text "empty" is answered with null at
 * once, so that a call costs the way there and back; other texts still reach the original.
 */
const emptyMethod = `
const {requestDataJs} = _MYAPP;
_MYAPP.requestDataJs = async text => text === "empty" ? null : requestDataJs(text);`;

/** Calls of an empty method over a socket against a bare echo over the same one, and the engine's start. */
export async function run(): Promise<Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  const service = await startScriptService();
  service.offer({ id: "1", code: engineScript(service.url) + emptyMethod });
  const begin = () => {
    const engine = createEngine({
      engineUrl: service.url,
      enginePublicKey: service.publicKey,
      versionCode: 1,
      log: () => {},
      resolveFolder: (path) => path,
    });
    return createCore(engine.handlers as CoreHandlers, engine.close);
  };

  /** From nothing, with the script's download, to the first answer. */
  const startTimes: number[] = [];
  for (let start = 0; start < starts; start++) {
    const began = performance.now();
    const core = begin();
    // `page` is created on the next line, so no frame may arrive before `connect` has returned.
    const link = core.connect((frame) => page.receive(frame));
    const page: EnginePage = new EnginePage((frame) => link.receive(frame));
    await ready(page, folder);
    startTimes.push(performance.now() - began);
    // Closed after its time is taken, so that closing doesn't count and no earlier engine runs
    // beside the next.
    await core.close();
  }

  const core = begin();
  // Replaced by each echo with the `resolve` of its own promise. There is one slot, so echoes must
  // not overlap.
  let echoed = () => {};
  const onCore = (frame: CoreFrame) => (frame.name === "Echo" ? echoed() : page.receive(frame));
  const connection = await connectToCore(core, onCore);
  const page = new EnginePage((frame) => connection.page.sendCore(frame));

  try {
    await ready(page, folder);
    const empty = () => page.evaluate("_MYAPP.requestDataJs(`empty`).then(r => r)");
    const echo = () =>
      new Promise<void>((resolve) => {
        echoed = resolve;
        // The name makes the host's end send the frame straight back, past the core.
        connection.page.sendCore({ name: "Echo", payload: new Uint8Array(64), binary: new Uint8Array() });
      });
    const [callMs, echoMs] = await compareTimes(calls, empty, echo);
    const startMs = median(startTimes);
    return [
      {
        name: "engine call against a bare echo",
        ratio: callMs / echoMs,
        limit: 15,
        detail: `empty method: ${callMs.toFixed(2)} ms; echo: ${echoMs.toFixed(2)} ms`,
      },
      {
        name: `engine start against ${longestStartMs} ms`,
        ratio: startMs / longestStartMs,
        limit: 1,
        detail: `from nothing to the first answer: ${startMs.toFixed(0)} ms`,
      },
    ];
  } finally {
    connection.close();
    await core.close();
    await service.close();
    await rm(folder, { recursive: true });
  }
}

async function ready(page: EnginePage, folder: string): Promise<void> {
  await page.boot(folder, true);
  const { error } = await page.start(false);
  // A failed start comes back as a value, not as an exception; unchecked, it would pass for a
  // quick start.
  if (error) throw new Error(error);
  // The start counts as done when a first expression has been answered, not when `start` returns.
  await page.evaluate("0");
}
