import { webAddress } from "../../src/shared/web_address.ts";

export interface WebRequest extends RequestInit {
  readonly signal: AbortSignal;
  readonly maxBytes: number;
}

export interface WebAnswer {
  readonly status: number;
  readonly headers: Headers;
  readonly bytes: Uint8Array;
}

/** Answers of any status; fails when nothing comes or more than `maxBytes`. Its errors never hold the address. */
export async function fetchBytes(url: string, { maxBytes, ...request }: WebRequest): Promise<WebAnswer> {
  const address = webAddress(url);
  if (!address) throw new Error("Only http and https addresses are fetched");
  try {
    const response = await fetch(address, request);
    const chunks: Uint8Array[] = [];
    let length = 0;
    for await (const chunk of response.body ?? []) {
      length += chunk.length;
      if (length > maxBytes) throw new TooLongError();
      chunks.push(chunk);
    }
    return { status: response.status, headers: response.headers, bytes: Buffer.concat(chunks, length) };
  } catch (error) {
    if (error instanceof TooLongError) throw error;
    if (request.signal.aborted) throw new Error("The service did not answer in time");
    const { code } = ((error as Error).cause ?? {}) as { code?: string };
    throw new Error(`The service can't be reached${code ? ` (${code})` : ""}`);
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
