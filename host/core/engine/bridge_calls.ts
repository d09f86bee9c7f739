import type { ToCore } from "../../../src/shared/messages/index.ts";
import type { CoreConnection } from "../core.ts";

interface Waiting {
  readonly page: CoreConnection;
  resolve(result: string): void;
  reject(error: Error): void;
}

/** Calls of the engine into the page that is connected. */
export class BridgeCalls {
  readonly #waiting = new Map<number, Waiting>();
  #page: CoreConnection | null = null;
  #lastId = 0;

  get page(): CoreConnection | null {
    return this.#page;
  }

  /** A page has spoken: calls go to it from now on. */
  connected(page: CoreConnection): void {
    if (page === this.#page || page.signal.aborted) return;
    this.#page = page;
    page.signal.addEventListener("abort", () => this.#lost(page), { once: true });
  }

  call(payload: string): Promise<string> {
    const page = this.#page;
    if (!page) return Promise.reject(new Error("The application is not connected"));
    const id = (this.#lastId = (this.#lastId + 1) >>> 0);
    const { promise, resolve, reject } = Promise.withResolvers<string>();
    this.#waiting.set(id, { page, resolve, reject });
    page.send("JsBridgeReq", { id, payload });
    return promise;
  }

  answered({ id, result, error }: ToCore["JsBridgeRes"], page: CoreConnection): void {
    const waiting = this.#waiting.get(id);
    if (waiting?.page !== page) return;
    this.#waiting.delete(id);
    if (error) waiting.reject(new Error(error));
    else waiting.resolve(result);
  }

  #lost(page: CoreConnection): void {
    if (this.#page === page) this.#page = null;
    for (const [id, waiting] of this.#waiting) {
      if (waiting.page !== page) continue;
      this.#waiting.delete(id);
      waiting.reject(new Error("The application has gone away"));
    }
  }
}
