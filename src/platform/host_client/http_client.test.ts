/*
 * Checks the HTTP client's fallback for browsers whose streams lack async iteration, with a
 * transport that exists only in the test.
 */
import { expect, onTestFinished, test } from "vitest";
import { createHttpClient } from "./http_client.ts";

test("answers are read part by part where streams can't be iterated over; who stops early ends them", async () => {
  const iterate = ReadableStream.prototype[Symbol.asyncIterator];
  Reflect.deleteProperty(ReadableStream.prototype, Symbol.asyncIterator);
  // Restores the shared prototype even when the test fails.
  onTestFinished(() => void Object.assign(ReadableStream.prototype, { [Symbol.asyncIterator]: iterate }));
  let ended: AbortSignal | null = null;
  const client = createHttpClient(async (_request, _body, signal) => {
    ended = signal;
    async function* body() {
      // This body has no end, so only the `break` at part 2 can finish the loop, and that must
      // abort the signal.
      for (let part = 1; ; part++) yield Uint8Array.of(part);
    }
    return { status: 200, url: "", headers: {}, body: body() };
  });
  const { body } = await client.request({ url: "" });
  const parts = [];
  for await (const [part] of body) {
    parts.push(part);
    if (part === 2) break;
  }
  expect([parts, ended!.aborted]).toEqual([[1, 2], true]);
});
