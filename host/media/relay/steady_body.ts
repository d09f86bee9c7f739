import type { IncomingMessage } from "node:http";
import { setTimeout as wait } from "node:timers/promises";
import { MediaFault } from "../media_fault.ts";

export type Patience = {
  /** Asked at each failure. False: it is passed on. */
  isEndless(): boolean;
  /** Between two pieces that somebody waits for. */
  stallMs: number;
  /** Called with each failure, and with null when it is over. */
  onFault(fault: MediaFault | null): void;
  /** Nobody wants it any more. */
  signal: AbortSignal;
  /** It is no stream without end, though its answers don't tell a length. */
  hasEnd?: boolean;
};

const retryMs = 1000;

/** Asks until there is an answer. */
export async function insist<T>(ask: () => Promise<T>, { isEndless, onFault, signal }: Patience): Promise<T> {
  for (;;) {
    try {
      const answer = await ask();
      onFault(null);
      return answer;
    } catch (error) {
      if (signal.aborted || !isEndless()) throw error;
      onFault(faultOf(error));
      await wait(retryMs, undefined, { signal });
    }
  }
}

/** All that follows a byte, in one go: when the answer breaks off, the origin is asked for the rest. */
export async function* steadyBody(
  ask: (from: number) => Promise<IncomingMessage>,
  from: number,
  patience: Patience,
  first: IncomingMessage | null = null,
): AsyncGenerator<Buffer> {
  let at = from;
  for (let body = first; ; body = null) {
    body ??= await insist(() => ask(at), patience);
    // Some send everything from its beginning, whatever they are asked for; what has no end goes on where it is
    const isWhole =
      body !== first && body.statusCode === 200 && (patience.hasEnd || body.headers["content-length"] !== undefined);
    let place = isWhole ? 0 : at;
    try {
      for await (const piece of piecesOf(body, patience)) {
        const known = Math.min(piece.length, at - place);
        place += piece.length;
        at += piece.length - known;
        if (known < piece.length) yield piece.subarray(known);
      }
      return;
    } catch (error) {
      if (patience.signal.aborted || !patience.isEndless()) throw error;
      patience.onFault(faultOf(error));
    }
  }
}

async function* piecesOf(body: IncomingMessage, { stallMs, signal }: Patience): AsyncGenerator<Buffer> {
  const stop = () => body.destroy();
  signal.addEventListener("abort", stop);
  const pieces = body[Symbol.asyncIterator]() as AsyncIterator<Buffer>;
  try {
    for (;;) {
      const stall = setTimeout(() => body.destroy(new MediaFault("timeout")), stallMs);
      const { done, value } = await pieces.next().finally(() => clearTimeout(stall));
      if (done) return;
      yield value;
    }
  } finally {
    signal.removeEventListener("abort", stop);
    body.destroy();
  }
}

function faultOf(error: unknown): MediaFault {
  return error instanceof MediaFault ? error : new MediaFault("unreachable", "broken off");
}
