/*
 * Fetches a subtitle into memory through the platform's HTTP client, with limits on time and size.
 * A refusal by status gets an error class of its own, so that callers can tell it from network
 * failures and word it for the viewer.
 */
import type { HttpAnswer } from "../../platform/http.ts";
import { PlatformError, platform } from "../../platform/index.ts";

/** In bytes. */
export const largestDownload = 32 * 1024 * 1024;
const connectTimeoutMs = 15_000;
const answerTimeoutMs = 30_000;
const receiveTimeoutMs = 40_000;

/** Fails for a server that refuses, is silent or sends too much. */
export async function downloadSubtitle(
  url: string,
  headers: Readonly<Record<string, string>>,
): Promise<{ readonly answer: HttpAnswer; readonly bytes: Uint8Array }> {
  // This timer covers the 45 seconds up to the answer's head. It is cleared as soon as the request
  // settles, so it can't abort a body that is still being read.
  const late = new AbortController();
  const timer = setTimeout(
    () => late.abort(new PlatformError("timeout", "No answer in time")),
    connectTimeoutMs + answerTimeoutMs,
  );
  const request = { url, headers, connectTimeoutMs, receiveTimeoutMs, maxBytes: largestDownload, signal: late.signal };
  const answer = await platform()
    .createHttpClient()
    .request(request)
    .finally(() => clearTimeout(timer));
  if (answer.status >= 200 && answer.status <= 299) return { answer, bytes: await answer.bytes() };
  // The body of a refusal is never read, so it is cancelled to let go of the transfer.
  await answer.body.cancel();
  throw new SubtitleRefusedError(answer.status);
}

export class SubtitleRefusedError extends Error {
  readonly status: number;

  constructor(status: number) {
    super(`Subtitle download failed (HTTP ${status})`);
    this.name = "SubtitleRefusedError";
    this.status = status;
  }
}
