import type { ParallelLimit } from "../../src/shared/parallel_limit.ts";
import { webAddress } from "../../src/shared/web_address.ts";

const shortBytes = 512 * 1024;

export interface WebRequest extends RequestInit {
  readonly signal: AbortSignal;
  readonly maxBytes: number;
  /** Bounds how many long answers are taken in at once. Short ones never wait for others that got stuck. */
  readonly longAnswers?: ParallelLimit;
}

export interface WebAnswer {
  readonly status: number;
  readonly headers: Headers;
  readonly bytes: Uint8Array;
}

/** Answers of any status; fails when nothing comes or more than `maxBytes`. Its errors never hold the address. */
export async function fetchBytes(url: string, { maxBytes, longAnswers, ...request }: WebRequest): Promise<WebAnswer> {
  const address = webAddress(url);
  if (!address) throw new Error("Only http and https addresses are fetched");
  try {
    const response = await fetch(address, request);
    const bytes = await readBody(response, maxBytes, longAnswers);
    return { status: response.status, headers: response.headers, bytes };
  } catch (error) {
    if (error instanceof TooLongError) throw error;
    if (request.signal.aborted) throw new Error("The service did not answer in time");
    const { code } = ((error as Error).cause ?? {}) as { code?: string };
    throw new Error(`The service can't be reached${code ? ` (${code})` : ""}`);
  }
}

async function readBody({ body }: Response, maxBytes: number, longAnswers?: ParallelLimit): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  const readOn = async (limit: number) => {
    for await (const chunk of body?.values({ preventCancel: true }) ?? []) {
      length += chunk.length;
      chunks.push(chunk);
      if (length > limit) return;
    }
  };
  try {
    await readOn(Math.min(shortBytes, maxBytes));
    if (length > shortBytes) await (longAnswers ? longAnswers.run(() => readOn(maxBytes)) : readOn(maxBytes));
    if (length > maxBytes) throw new TooLongError();
    return Buffer.concat(chunks, length);
  } finally {
    // Nothing happens when all was read.
    body?.cancel().catch(() => {});
  }
}

class TooLongError extends Error {
  override message = "The answer is too long";
}

export async function fetchText(url: string, request: WebRequest): Promise<string> {
  const { status, bytes } = await fetchBytes(url, request);
  if (status !== 200) throw new Error(`The service answered ${status}`);
  return new TextDecoder().decode(bytes);
}
