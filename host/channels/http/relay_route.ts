/*
 * Lets a page send a request through the host and streams the answer back as a row of encoded
 * parts: a head, data, then an end or an error. The HTTP status is 200 in any case, since it is
 * sent before the origin is asked; failures travel as a part. When the page's connection closes,
 * the request to the origin is aborted.
 */
import type { IncomingMessage, ServerResponse } from "node:http";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import {
  decodeRelayedRequest,
  encodeRelayedPart,
  httpRelayPath,
  type RelayedPart,
} from "../../../src/shared/http_relay.ts";
import { requestOrigin } from "./origin.ts";

/** The largest body that the page may send on, in bytes. */
const largestBody = 64 * 1024 * 1024;

/** Makes the page's requests to other servers, with the headers that a page can't set itself. */
export async function relayRequest(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
  if (url.pathname !== httpRelayPath || request.method !== "POST") return false;
  const gone = new AbortController();
  response.on("close", () => gone.abort(new PlatformError("cancelled")));
  const send = async (part: RelayedPart) => {
    // A full buffer makes write() return false, and waiting then slows the origin down to the
    // page's pace. An abort that has already happened raises no event, so it is checked first.
    if (response.write(encodeRelayedPart(part)) || gone.signal.aborted) return;
    await new Promise<void>((resolve) => {
      response.once("drain", resolve);
      // A closed connection never drains; without this the wait would last forever.
      gone.signal.addEventListener("abort", () => resolve(), { once: true });
    });
  };
  response.writeHead(200, { "Content-Type": "application/octet-stream", "Cache-Control": "no-store" });
  try {
    const { request: relayed, body } = decodeRelayedRequest(await readWhole(request));
    const { body: parts, ...head } = await requestOrigin(relayed, body, gone.signal);
    await send({ kind: "head", head });
    for await (const data of parts) await send({ kind: "data", data });
    await send({ kind: "end" });
  } catch (error) {
    if (!gone.signal.aborted) {
      const { code, message } = error instanceof PlatformError ? error : new PlatformError("invalid", String(error));
      await send({ kind: "error", error: { code, message } });
    }
  }
  response.end();
  return true;
}

async function readWhole(request: IncomingMessage): Promise<Uint8Array> {
  const parts: Uint8Array[] = [];
  let length = 0;
  for await (const part of request as AsyncIterable<Uint8Array>) {
    length += part.length;
    // Checked while reading, so an oversized body is never held whole.
    if (length > largestBody) throw new PlatformError("too_large", "The request is too long");
    parts.push(part);
  }
  return Buffer.concat(parts);
}
