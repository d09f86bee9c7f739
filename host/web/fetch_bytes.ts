import { webAddress } from "../../src/shared/web_address.ts";
import { tellFailure, tellFetched } from "./origin_news.ts";

const shortBytes = 512 * 1024;

export interface WebRequest extends RequestInit {
  readonly signal: AbortSignal;
  readonly maxBytes: number;
  /** Bounds the long answers that are taken in at once. Short ones never wait for others that got stuck. */
  readonly longAnswers?: LongAnswers;
}

export interface LongAnswers {
  /** `mostBytes`: the answer has no more. */
  run(takeIn: () => Promise<void>, mostBytes: number): Promise<void>;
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
    tellFetched(address);
    const bytes = await readBody(response, maxBytes, longAnswers);
    return { status: response.status, headers: response.headers, bytes };
  } catch (error) {
    if (error instanceof TooLongError) throw error;
    if (request.signal.aborted) throw new Error("The service did not answer in time");
    const { cause } = error as Error;
    if (cause instanceof Error) tellFailure(address, cause);
    const { code } = (cause ?? {}) as { code?: string };
    throw new Error(`The service can't be reached${code ? ` (${code})` : ""}`);
  }
}

async function readBody(
  { body, headers }: Response,
  maxBytes: number,
  longAnswers: LongAnswers = { run: (takeIn) => takeIn() },
): Promise<Uint8Array> {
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
    if (length > shortBytes) {
      // Packed ones tell another length
      const told = headers.has("content-encoding") ? 0 : Number(headers.get("content-length"));
      await longAnswers.run(() => readOn(maxBytes), Math.min(told || maxBytes, maxBytes));
    }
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
