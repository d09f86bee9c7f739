import { Worker } from "node:worker_threads";
import { originNews } from "../../../web/origin_news.ts";
import type { FromRuntime, RuntimeLimits, RuntimeSetup, ToRuntime } from "./messages.ts";

export interface RuntimeOptions {
  readonly limits: RuntimeLimits;
  /** A call of the script into the application; both texts are JSON. */
  callApplication(payload: string): Promise<string>;
  log(text: string, isError: boolean): void;
}

interface Waiting {
  resolve(result: string): void;
  reject(error: Error): void;
}

const watchMs = 500;
/** What still runs when a newer runtime takes over may end, within the longest time that a caller waits. */
const longestCallMs = 60_000;

/** One engine script in a sandbox, on a thread of its own. It is ready to load as soon as it is made. */
export class EngineRuntime {
  readonly #worker: Worker;
  readonly #options: RuntimeOptions;
  readonly #waiting = new Map<number, Waiting>();
  readonly #busySince = new BigInt64Array(new SharedArrayBuffer(8));
  readonly #watch: NodeJS.Timeout;
  #lastId = 0;
  #stopped: Error | null = null;
  #retiring: NodeJS.Timeout | null = null;

  constructor(options: RuntimeOptions) {
    this.#options = options;
    const setup: RuntimeSetup = { limits: options.limits, busySince: this.#busySince.buffer as SharedArrayBuffer };
    this.#worker = new Worker(new URL("./worker.ts", import.meta.url), {
      workerData: setup,
      resourceLimits: { maxOldGenerationSizeMb: 256, stackSizeMb: 16 },
    });
    this.#worker.on("message", (message: FromRuntime) => this.#take(message));
    this.#worker.on("error", (error) => this.#break(`The engine failed: ${error.message}`));
    this.#worker.on("exit", () => this.#break("The engine has ended"));
    this.#watch = setInterval(() => this.#stopWhenStuck(), watchMs);
    this.#watch.unref();
  }

  /** A stopped runtime refuses everything. */
  get stopped(): boolean {
    return this.#stopped !== null;
  }

  /** Fails when the script does not start or lacks its entry. */
  async load(code: string): Promise<void> {
    await this.#ask("load", code);
  }

  /** The value as JSON text; a promise is awaited. */
  evaluate(code: string): Promise<string> {
    return this.#ask("evaluate", code);
  }

  /** Lets what runs come to its end, and then stops. */
  retire(): void {
    this.#retiring ??= setTimeout(() => void this.stop(), longestCallMs);
    this.#stopWhenIdle();
  }

  async stop(reason = "The engine was stopped"): Promise<void> {
    if (!this.#stopped) {
      this.#stopped = new Error(reason);
      clearInterval(this.#watch);
      clearTimeout(this.#retiring ?? undefined);
      for (const { reject } of this.#waiting.values()) reject(this.#stopped);
      this.#waiting.clear();
    }
    await this.#worker.terminate();
  }

  #ask(kind: "load" | "evaluate", code: string): Promise<string> {
    if (this.#stopped) return Promise.reject(this.#stopped);
    const id = ++this.#lastId;
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    this.#waiting.set(id, { resolve, reject });
    this.#send({ kind, id, code });
    return promise;
  }

  #send(message: ToRuntime): void {
    this.#worker.postMessage(message);
  }

  #take(message: FromRuntime): void {
    if (this.#stopped) return;
    switch (message.kind) {
      case "evaluated": {
        const waiting = this.#waiting.get(message.id);
        this.#waiting.delete(message.id);
        if (message.error) waiting?.reject(new Error(message.error));
        else waiting?.resolve(message.result);
        if (this.#retiring) this.#stopWhenIdle();
        return;
      }
      case "bridge": {
        const { id } = message;
        this.#options.callApplication(message.payload).then(
          (result) => this.#send({ kind: "bridged", id, result, error: "" }),
          (error: Error) => this.#send({ kind: "bridged", id, result: "", error: error.message || "Error" }),
        );
        return;
      }
      case "log":
        this.#options.log(message.text, message.isError);
        return;
      case "answered":
        originNews.emit("answered", new URL(message.address), message.ip);
        return;
      case "failed":
        originNews.emit("failed", new URL(message.address), message.isCut);
        return;
      case "broken":
        this.#break(message.reason);
    }
  }

  #stopWhenIdle(): void {
    if (this.#waiting.size === 0) void this.stop();
  }

  /** The script is interrupted from within; this is for what no interruption reaches. */
  #stopWhenStuck(): void {
    const since = Number(Atomics.load(this.#busySince, 0));
    if (since > 0 && Date.now() - since > 2 * this.#options.limits.stretchMs) this.#break("The engine does not answer");
  }

  #break(reason: string): void {
    if (this.#stopped) return;
    this.#options.log(reason, true);
    void this.stop(reason);
  }
}
