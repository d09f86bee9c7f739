/*
 * Sends requests through the host, which answers with a sequence of parts: a head, then data, then
 * an end. The head is taken off here, and the rest of the same sequence becomes the body.
 */
import { ConnectionLostError, PlatformError } from "../../shared/host_protocol/index.ts";
import { decodeRelayedParts, encodeRelayedRequest, httpRelayPath } from "../../shared/http_relay.ts";
import type { HttpTransport } from "./http_client.ts";
import { readStream } from "./read_stream.ts";

/** Has the host make the requests. `origin` is the host's own, without a slash at the end; `headers` let the page in. */
export function createRelayTransport(origin: string, headers: Readonly<Record<string, string>> = {}): HttpTransport {
  return async (request, body, signal) => {
    const answer = await fetch(`${origin}${httpRelayPath}`, {
      method: "POST",
      headers,
      body: encodeRelayedRequest(request, body),
      signal,
    }).catch((error: unknown) => {
      // An abort passes on its own reason; a `TypeError` from `fetch` means that the host wasn't
      // reached.
      throw signal.aborted ? signal.reason : error instanceof TypeError ? new ConnectionLostError() : error;
    });
    if (!answer.ok || !answer.body) throw new ConnectionLostError();
    const parts = decodeRelayedParts(readStream(answer.body));
    // Taken with `next`, because leaving a `for await` loop would close the generator before the
    // body is read.
    const first = await parts.next();
    if (first.value?.kind === "error") throw new PlatformError(first.value.error.code, first.value.error.message);
    if (first.value?.kind !== "head") throw new ConnectionLostError();
    return { ...first.value.head, body: readBody(parts) };
  };
}

async function* readBody(parts: ReturnType<typeof decodeRelayedParts>): AsyncGenerator<Uint8Array> {
  for await (const part of parts) {
    if (part.kind === "data") yield part.data;
    else if (part.kind === "error") throw new PlatformError(part.error.code, part.error.message);
    else if (part.kind === "end") return;
  }
  // Parts that run out without an "end" mean a body that was cut off, so it must not pass as
  // complete.
  throw new ConnectionLostError();
}
