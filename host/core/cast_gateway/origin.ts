import type { IncomingMessage } from "node:http";
import { MediaFault } from "../../media/index.ts";
import { askOrigin, type OriginConnections, type OriginCookies } from "../../media/relay/origin_request.ts";
import { isCredential } from "../../web/redirects.ts";
import { refusedByOrigin } from "./gateway_failure.ts";

const limits = { responseMs: 12_000, stallMs: 12_000 };

/** How one source is asked for. */
export interface OriginAccess {
  readonly url: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly cookies: OriginCookies | undefined;
  readonly connections: OriginConnections;
}

export interface OriginText {
  readonly bytes: Buffer;
  /** After redirects. */
  readonly url: string;
}

interface Reading {
  readonly maxBytes: number;
  /** Answer what has come when there is more. */
  readonly mayBePart?: boolean;
  readonly signal: AbortSignal;
}

/** Reads what the source names, or the source itself. Fails with a `GatewayFailure` or `MediaFault`. */
export async function readOrigin(
  access: OriginAccess,
  url: string,
  { maxBytes, mayBePart = false, signal }: Reading,
): Promise<OriginText> {
  const { response, finalAddress } = await askOrigin({
    url,
    method: "GET",
    headers: { ...access.headers },
    requestHeaders: mayBePart ? { range: `bytes=0-${maxBytes - 1}` } : {},
    cookies: access.cookies,
    connections: access.connections,
    limits,
    signal,
  });
  const stall = setTimeout(() => response.destroy(new MediaFault("timeout")), limits.stallMs);
  try {
    const { statusCode = 502 } = response;
    if (statusCode >= 400) throw refusedByOrigin(statusCode);
    return { bytes: await bytesOf(response, maxBytes, mayBePart), url: finalAddress };
  } finally {
    clearTimeout(stall);
    response.on("error", () => {});
    response.destroy();
  }
}

/** For what others than the source name: what identifies the viewer stays with the site that it was given for. */
export function withoutCredentials(access: OriginAccess, target: string): OriginAccess {
  if (URL.parse(access.url)?.origin === URL.parse(target)?.origin) return access;
  const headers = Object.entries(access.headers).filter(([name]) => !isCredential(name));
  return { ...access, headers: Object.fromEntries(headers) };
}

async function bytesOf(response: IncomingMessage, maxBytes: number, mayBePart: boolean): Promise<Buffer> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of response as AsyncIterable<Buffer>) {
    pieces.push(piece);
    size += piece.length;
    if (size < maxBytes) continue;
    if (size > maxBytes && !mayBePart) throw new MediaFault("not_media", "too long");
    if (mayBePart) break;
  }
  return Buffer.concat(pieces).subarray(0, maxBytes);
}
