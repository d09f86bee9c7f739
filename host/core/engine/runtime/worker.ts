import { readFileSync } from "node:fs";
import { parentPort, workerData } from "node:worker_threads";
import { newQuickJSWASMModule, type QuickJSHandle } from "quickjs-emscripten";
import { longestAddress } from "../../../../src/shared/web_address.ts";
import { originNews } from "../../../web/origin_news.ts";
import { shownAddress } from "../shown_address.ts";
import { addressFunctions } from "./address_functions.ts";
import type { FromRuntime, RuntimeSetup, ToRuntime } from "./messages.ts";
import { requestForScript } from "./web_request.ts";

const { limits, busySince } = workerData as RuntimeSetup;
const busy = new BigInt64Array(busySince);
const port = parentPort!;
const send = (message: FromRuntime) => port.postMessage(message);

originNews.on("answered", ({ origin: address }, ip) => send({ kind: "answered", address, ip }));
originNews.on("failed", ({ origin: address }, isCut) => send({ kind: "failed", address, isCut }));

/** More posts in one stretch come from a loop that went wrong, and would flood the host. */
const postsPerStretch = 10_000;
const longestLogText = 10_000;
const longestTimerMs = 2 ** 31 - 1;

const module = await newQuickJSWASMModule();
const runtime = module.newRuntime();
runtime.setMemoryLimit(limits.memoryBytes);
runtime.setMaxStackSize(512 * 1024);
let deadline = Number.POSITIVE_INFINITY;
/** Why the runtime can't go on; empty while it can. The script is interrupted as soon as it is set. */
let downfall = "";
runtime.setInterruptHandler(() => {
  if (Date.now() > deadline) downfall ||= `The engine script ran for ${limits.stretchMs} ms without a pause`;
  return downfall !== "";
});
const context = runtime.newContext();

const timers = new Map<number, NodeJS.Timeout>();
let posts = 0;

const receivers: Record<string, (id: number, first: string, second: string) => void> = {
  log: (isError, text) => send({ kind: "log", isError: isError === 1, text: text.slice(0, longestLogText) }),
  bridge: (id, payload) => send({ kind: "bridge", id, payload }),
  evaluated(id, result, error) {
    send({ kind: "evaluated", id, result, error });
  },
  fetch(id, url, options) {
    requestForScript(url, options).then(
      (answer) => enter("settle", id, answer, ""),
      (error: Error) => enter("settle", id, "", `${error.message} (${shownAddress(url)})`),
    );
  },
  startTimer(id, delay) {
    const elapse = () => {
      timers.delete(id);
      enter("elapse", id);
    };
    timers.set(id, setTimeout(elapse, Math.min(Number(delay), longestTimerMs)));
  },
  stopTimer(id) {
    clearTimeout(timers.get(id));
    timers.delete(id);
  },
};

const post = context.newFunction("post", (kind, id, first, second) => {
  if (++posts > postsPerStretch) downfall ||= "The engine script made too many calls without a pause";
  if (downfall) return;
  receivers[context.getString(kind)]!(context.getNumber(id), context.getString(first), context.getString(second));
});
const compute = context.newFunction("compute", (name, values) => {
  const run = addressFunctions[context.getString(name) as keyof typeof addressFunctions] as (
    ...values: unknown[]
  ) => unknown;
  return context.newString(JSON.stringify(run(...JSON.parse(context.getString(values)))));
});

const prepare = context.unwrapResult(
  context.evalCode(readFileSync(new URL("./sandbox.js", import.meta.url), "utf8"), "sandbox.js"),
);
const entries = context.unwrapResult(
  context.callFunction(prepare, context.undefined, post, compute, context.newNumber(longestAddress)),
);

/** Whatever fills the memory after a stretch stays there. Counting is slow, and only needed once much was taken. */
function memoryIsFull(): boolean {
  const full = 0.9 * limits.memoryBytes;
  if (module.getWasmMemory().buffer.byteLength < full) return false;
  const usage = runtime.computeMemoryUsage();
  const used = context.dump(usage)?.malloc_size;
  usage.dispose();
  return !(used < full);
}

/** One stretch of the script's work: from here until it has nothing left to do. */
function stretch(work: () => void): void {
  posts = 0;
  const now = Date.now();
  deadline = now + limits.stretchMs;
  Atomics.store(busy, 0, BigInt(now));
  work();
  const jobs = runtime.executePendingJobs();
  if (jobs.error) reportFault(jobs.error);
  if (!downfall && memoryIsFull()) downfall = "The engine script used up its memory";
  Atomics.store(busy, 0, 0n);
  if (downfall) send({ kind: "broken", reason: downfall });
}

function enter(name: "evaluate" | "settle" | "elapse", ...values: (number | string)[]): void {
  stretch(() => {
    const entry = context.getProp(entries, name);
    const handles = values.map((value) =>
      typeof value === "number" ? context.newNumber(value) : context.newString(value),
    );
    const outcome = context.callFunction(entry, context.undefined, ...handles);
    for (const handle of [entry, ...handles]) handle.dispose();
    if (outcome.error) reportFault(outcome.error);
    else outcome.value.dispose();
  });
}

function reportFault(error: QuickJSHandle): string {
  const fault = context.dump(error);
  error.dispose();
  const text = fault?.message ? `${fault.name}: ${fault.message}` : String(fault);
  send({ kind: "log", isError: true, text: `${text}\n${fault?.stack ?? ""}`.trimEnd() });
  return text;
}

/** Runs a whole engine script, and checks that it offers what the application calls. */
function load(id: number, code: string): void {
  let error = "";
  stretch(() => {
    const outcome = context.evalCode(code, "engine.js", { type: "global" });
    if (outcome.error) error = reportFault(outcome.error);
    else outcome.value.dispose();
  });
  if (!error) {
    stretch(() => {
      const outcome = context.evalCode("typeof _MYAPP.requestDataJs");
      const offers = !outcome.error && context.getString(outcome.value) === "function";
      (outcome.error ?? outcome.value).dispose();
      if (offers) return;
      error = "The engine script has no _MYAPP.requestDataJs";
      send({ kind: "log", isError: true, text: error });
    });
  }
  send({ kind: "evaluated", id, result: "null", error });
}

port.on("message", (message: ToRuntime) => {
  if (message.kind === "load") load(message.id, message.code);
  else if (message.kind === "evaluate") enter("evaluate", message.id, message.code);
  else enter("settle", message.id, message.result, message.error);
});
