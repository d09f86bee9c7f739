import type { Readable, Writable } from "node:stream";

export type Parameters = Readonly<Record<string, unknown>>;
type Listener = (method: string, parameters: never) => void;

interface Call {
  readonly session: string;
  resolve(result: unknown): void;
  reject(error: unknown): void;
}

/** The session of the browser itself; every page has one of its own. */
const browserSession = "";

/** A page can make its browser say anything, and what is longer than a text may be would end the host. */
const longestMessage = 64 * 1024 * 1024;

/** The browser's DevTools protocol over two pipes, which no other program can reach. */
export class Devtools {
  readonly #input: Writable;
  readonly #output: Readable;
  readonly #calls = new Map<number, Call>();
  readonly #listeners = new Map<string, Listener>();
  #parts: Buffer[] = [];
  #waitingBytes = 0;
  #lastId = 0;
  #ended: unknown = null;

  constructor(input: Writable, output: Readable) {
    this.#input = input;
    this.#output = output;
    output.on("data", (data: Buffer) => this.#read(data));
    for (const pipe of [input, output]) pipe.on("error", () => {});
  }

  call<T = unknown>(method: string, parameters: Parameters = {}, session = browserSession): Promise<T> {
    if (this.#ended) return Promise.reject(this.#ended);
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { session, resolve: resolve as Call["resolve"], reject });
      const sessionId = session || undefined;
      this.#input.write(`${JSON.stringify({ id, method, params: parameters, sessionId })}\0`);
    });
  }

  listen(listener: Listener, session = browserSession): void {
    this.#listeners.set(session, listener);
  }

  /** Nothing more comes from a page: its open calls fail. */
  endSession(session: string, reason: unknown): void {
    this.#listeners.delete(session);
    for (const [id, call] of this.#calls) {
      if (call.session !== session) continue;
      this.#calls.delete(id);
      call.reject(reason);
    }
  }

  end(reason: unknown): void {
    this.#ended ??= reason;
    for (const session of new Set([...this.#calls.values()].map((call) => call.session))) {
      this.endSession(session, reason);
    }
  }

  /** Messages end with a zero byte. One that is too long closes the pipe. */
  #read(data: Buffer): void {
    let start = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
      const message = Buffer.concat([...this.#parts, data.subarray(start, end)]);
      this.#parts = [];
      this.#waitingBytes = 0;
      start = end + 1;
      this.#take(JSON.parse(message.toString()));
    }
    if (start === data.length) return;
    this.#parts.push(data.subarray(start));
    this.#waitingBytes += data.length - start;
    if (this.#waitingBytes > longestMessage) this.#output.destroy();
  }

  #take(message: {
    readonly id?: number;
    readonly result?: unknown;
    readonly error?: { readonly message: string };
    readonly method?: string;
    readonly params?: unknown;
    readonly sessionId?: string;
  }): void {
    if (message.id === undefined) {
      this.#listeners.get(message.sessionId ?? browserSession)?.(message.method!, message.params as never);
      return;
    }
    const call = this.#calls.get(message.id);
    this.#calls.delete(message.id);
    if (message.error) call?.reject(new Error(message.error.message));
    else call?.resolve(message.result);
  }
}
