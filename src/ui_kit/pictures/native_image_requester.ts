/*
 * Turns the core's separate request and response messages into promises. Each request waits in a
 * map under its id until the response with that id, or the timeout, settles it.
 */
import { send, signalStream } from "../../core_bridge/index.ts";

export interface ImageSource {
  readonly url: string;
  readonly headers?: ReadonlyMap<string, string> | null;
  /** Largest size wanted, in the picture's own pixels; proportions are kept. */
  readonly maxWidth?: number | null;
  readonly maxHeight?: number | null;
}

const timeoutMs = 20_000;
const highestId = 0x7fffffff;

interface Pending {
  resolve(bytes: Uint8Array): void;
  reject(error: Error): void;
}

/** Fetches pictures through the core; one for the whole application. */
export class NativeImageRequester {
  readonly #pending = new Map<number, Pending>();
  #lastId: number;

  constructor(lastId = 0) {
    this.#lastId = lastId;
    signalStream("ImageResponse").listen(({ id, bytes, error }) => {
      // Nothing is found for an answer that comes after the timeout, so it is dropped. Settling
      // leaves the entry in place; `request` removes it.
      const waiting = this.#pending.get(id);
      if (error === null) waiting?.resolve(bytes);
      else waiting?.reject(new Error(error));
    });
  }

  async request(source: ImageSource): Promise<Uint8Array> {
    const id = this.#nextId();
    const { promise, resolve, reject } = Promise.withResolvers<Uint8Array>();
    this.#pending.set(id, { resolve, reject });
    // Without this, a request that the core never answers would stay pending for good.
    const timer = setTimeout(() => reject(new Error("The picture took too long")), timeoutMs);
    try {
      const { url, headers = null, maxWidth = null, maxHeight = null } = source;
      send("ImageRequest", { id, url, width: maxWidth, height: maxHeight, headers });
      return await promise;
    } finally {
      // Runs after an answer, an error, the timeout and a `send` that throws, so no entry or timer
      // is left over.
      clearTimeout(timer);
      this.#pending.delete(id);
    }
  }

  get pendingCount(): number {
    return this.#pending.size;
  }

  #nextId(): number {
    // Starts again at 0 after the highest id and skips ids still waiting, since reusing one would
    // overwrite its entry and leave the earlier request without its answer.
    do this.#lastId = this.#lastId >= highestId ? 0 : this.#lastId + 1;
    while (this.#pending.has(this.#lastId));
    return this.#lastId;
  }
}
