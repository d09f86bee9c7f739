/*
 * Fetches the text of a manifest over HTTP, and logs a failure and turns it into null. A failed
 * request is made once more after a short pause, unless the caller has aborted or the answer would
 * be just as useless again. Connecting, answering, the body's length in time and its size each
 * have their own limit.
 */
import { PlatformError, platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

/** Bytes. The longest films stay far below; an address may also lead to something else, such as the film itself. */
export const largestManifest = 4 * 1024 * 1024;
const connectLimitMs = 5000;
const answerLimitMs = 8000;
const bodyLimitMs = 12_000;
const retryAfterMs = 150;

/**
 * Its class lets `downloadManifest` tell this case from failures that are worth a second try.
 */
class NoText extends Error {}

/** Null when it can't be had, at the second try either. */
export async function downloadManifest(
  address: string,
  headers: ReadonlyMap<string, string> | null = null,
  signal: AbortSignal = new AbortController().signal,
): Promise<string | null> {
  try {
    return await request(address, headers, signal).catch(async (error) => {
      const isTooLarge = error instanceof PlatformError && error.code === "too_large";
      // Too many bytes or a binary body would only come again. An HTTP status such as 503 and an
      // empty body do get the second try.
      if (signal.aborted || isTooLarge || error instanceof NoText) throw error;
      await new Promise((resolve) => setTimeout(resolve, retryAfterMs));
      return request(address, headers, signal);
    });
  } catch (error) {
    log(`Manifest request failed after retry: ${errorText(error)}`);
    return null;
  }
}

async function request(url: string, headers: ReadonlyMap<string, string> | null, signal: AbortSignal): Promise<string> {
  // Joined with the caller's signal below, so either can end the request. Its timer starts only
  // when the answer has come.
  const late = new AbortController();
  const answer = await platform()
    .createHttpClient()
    .request({
      url,
      headers: Object.fromEntries(headers ?? []),
      connectTimeoutMs: connectLimitMs,
      receiveTimeoutMs: answerLimitMs,
      maxBytes: largestManifest,
      signal: AbortSignal.any([signal, late.signal]),
    });
  if (answer.status < 200 || answer.status > 299) {
    await answer.body.cancel();
    throw new Error(`Unexpected HTTP ${answer.status} while loading manifest`);
  }
  const timer = setTimeout(() => late.abort(new Error("The manifest came too slowly")), bodyLimitMs);
  // Cleared on failure as well, so no timer outlives its request.
  const text = await textOf(answer.body).finally(() => clearTimeout(timer));
  if (text.trim() === "") throw new SyntaxError("The remote manifest is empty.");
  return text;
}

/** Where the address leads to the film itself, its first bytes tell. */
async function textOf(body: ReadableStream<Uint8Array>): Promise<string> {
  const decoder = new TextDecoder();
  let text = "";
  for await (const part of body) {
    if (text === "" && part.includes(0)) throw new NoText("This is no text");
    // With `stream`, a character whose bytes are split between two parts is held back until it is
    // complete; the last `decode()` flushes the rest.
    text += decoder.decode(part, { stream: true });
  }
  return text + decoder.decode();
}
