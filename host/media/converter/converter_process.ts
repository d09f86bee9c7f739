/*
 * Runs the converter in a child process and turns its messages into promises. `call` numbers each
 * request, keeps its promise in `#pending` and sends it; the reply with the same number settles
 * it. Reply, time limit and end of the process all go through `#take`, so a call is settled once.
 * An ended process isn't started again, and further calls are rejected.
 */
import { type ChildProcess, fork } from "node:child_process";
import { fileURLToPath } from "node:url";
import { MediaFault } from "../media_fault.ts";
import type { ConverterCalls, ConverterReply } from "./messages.ts";

type Pending = { resolve(result: never): void; reject(error: Error): void; limit: NodeJS.Timeout };

const program = fileURLToPath(new URL("./main.ts", import.meta.url));
/**
 * The child gets these variables and no others; unset or empty ones are left out.
 */
const passedOn = ["NODE_COMPILE_CACHE", "PATH", "SystemRoot", "TEMP", "TMPDIR"];

/** The process ended while something was asked of it. */
export class ConverterDied extends MediaFault {
  constructor() {
    super("converter", "the converting process ended");
  }
}

/** The host's end of one converting process. */
export class ConverterProcess {
  readonly #process: ChildProcess;
  readonly #ended: Promise<void>;
  readonly #pending = new Map<number, Pending>();
  #lastId = 0;
  /** Asked when a call takes too long: its medium may be out of reach at present. */
  isWaiting: () => boolean = () => false;
  #alive = true;

  constructor() {
    this.#process = fork(program, [], {
      serialization: "advanced",
      stdio: ["ignore", "ignore", "ignore", "ipc"],
      execArgv: ["--max-old-space-size=512"],
      env: Object.fromEntries(passedOn.flatMap((name) => (process.env[name] ? [[name, process.env[name]]] : []))),
    });
    this.#process.on("message", (reply: ConverterReply) => this.#settle(reply));
    const { promise, resolve } = Promise.withResolvers<void>();
    this.#ended = promise;
    const end = () => {
      this.#alive = false;
      // The keys are copied first, since `#take` deletes from the map during the loop.
      for (const id of [...this.#pending.keys()]) this.#take(id)?.reject(new ConverterDied());
      resolve();
    };
    this.#process.once("exit", end);
    // A process that can't be started may raise `error` without `exit`, and `close` would then
    // wait for ever.
    this.#process.on("error", end);
  }

  get alive(): boolean {
    return this.#alive;
  }

  get pid(): number | undefined {
    return this.#process.pid;
  }

  call<K extends keyof ConverterCalls>(
    call: K,
    args: ConverterCalls[K]["args"],
    limitMs: number,
  ): Promise<ConverterCalls[K]["result"]> {
    if (!this.#alive) return Promise.reject(new ConverterDied());
    const { promise, resolve, reject } = Promise.withResolvers<ConverterCalls[K]["result"]>();
    const id = ++this.#lastId;
    // Native code that hangs can't be asked to stop. What waits for an origin doesn't hang
    const limit: NodeJS.Timeout = setTimeout(() => {
      // The full limit runs again before the next look, so a waiting call may last many times
      // `limitMs`.
      if (this.isWaiting()) {
        limit.refresh();
        return;
      }
      // Taken before the kill, so this call fails with "timeout", and the others with
      // `ConverterDied` once the process is gone.
      this.#take(id)?.reject(new MediaFault("timeout", `${call} took too long`));
      this.#process.kill("SIGKILL");
    }, limitMs);
    this.#pending.set(id, { resolve, reject, limit });
    // With a callback, a failed send isn't raised as an `error` event, which would count as the
    // end of the process.
    this.#process.send({ id, call, args }, () => {});
    return promise;
  }

  async close(): Promise<void> {
    if (this.#alive) this.#process.kill("SIGKILL");
    await this.#ended;
  }

  #settle(reply: ConverterReply): void {
    // Undefined when the call has already timed out; its late reply is dropped.
    const pending = this.#take(reply.id);
    if ("fault" in reply) pending?.reject(new MediaFault(reply.fault, reply.message));
    else pending?.resolve(reply.result as never);
  }

  #take(id: number): Pending | undefined {
    const pending = this.#pending.get(id);
    this.#pending.delete(id);
    clearTimeout(pending?.limit);
    return pending;
  }
}
