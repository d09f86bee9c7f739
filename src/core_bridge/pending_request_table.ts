import { type SignalStream, SignalTimeoutError } from "./signal_stream.ts";

let lastRequestId = 0;

/** One counter for all tables; ids stay below 2^31. */
function nextRequestId(): number {
  lastRequestId = (lastRequestId + 1) & 0x7fffffff;
  return lastRequestId;
}

/** Brings each answer of one type to the request whose id it repeats. */
export class PendingRequestTable<R extends { readonly requestId: number | bigint }> {
  readonly #pending = new Map<number, (answer: R) => void>();
  readonly #timeoutMs: number;

  constructor(answers: SignalStream<R>, timeoutMs = 10_000) {
    this.#timeoutMs = timeoutMs;
    answers.listen((answer) => {
      const id = Number(answer.requestId);
      const resolve = this.#pending.get(id);
      this.#pending.delete(id);
      resolve?.(answer);
    });
  }

  /** `send` builds and sends the request with the id it is given. */
  request(send: (requestId: number) => void): Promise<R> {
    const id = nextRequestId();
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.#pending.delete(id);
        reject(new SignalTimeoutError(`No answer for request ${id}`));
      }, this.#timeoutMs);
      this.#pending.set(id, (answer) => {
        clearTimeout(timer);
        resolve(answer);
      });
      try {
        send(id);
      } catch (error) {
        clearTimeout(timer);
        this.#pending.delete(id);
        reject(error);
      }
    });
  }
}
