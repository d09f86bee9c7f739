/*
 * Builds an HTTP client on top of any transport. A request gets its defaults, goes to the
 * transport with a combined abort signal, and comes back as a head with a stream over the body's
 * parts. Whoever cancels that stream aborts the transport through the same signal.
 */
import { ConnectionLostError, PlatformError } from "../../shared/host_protocol/index.ts";
import type { RelayedHead, RelayedRequest } from "../../shared/http_relay.ts";
import type { HttpAnswer, HttpClient, HttpRequest } from "../http.ts";
import { readStream } from "./read_stream.ts";

/** Carries out one request. The signal ends it at any time, also while the body is read. */
export type HttpTransport = (
  request: RelayedRequest,
  body: Uint8Array,
  signal: AbortSignal,
) => Promise<RelayedHead & { readonly body: AsyncIterable<Uint8Array> }>;

export function createHttpClient(transport: HttpTransport): HttpClient {
  return {
    copy: () => createHttpClient(transport),
    async request(request) {
      const abort = new AbortController();
      // Two things can end the request: the caller's own signal, and `abort`, which fires when the
      // body is cancelled.
      const signal = request.signal ? AbortSignal.any([request.signal, abort.signal]) : abort.signal;
      signal.throwIfAborted();
      const { body = "" } = request;
      const bytes = typeof body === "string" ? new TextEncoder().encode(body) : body;
      const { body: parts, ...head } = await transport(describe(request), bytes, signal);
      return answerOf(head, streamOf(parts, request, head, abort));
    },
  };
}

function describe(request: HttpRequest): RelayedRequest {
  return {
    url: request.url,
    method: (request.method ?? "GET").toUpperCase(),
    headers: request.headers ?? {},
    followRedirects: request.followRedirects ?? true,
    connectTimeoutMs: request.connectTimeoutMs ?? 15_000,
    receiveTimeoutMs: request.receiveTimeoutMs ?? 30_000,
    maxBytes: request.maxBytes ?? null,
    notThisMachine: request.notThisMachine ?? false,
  };
}

function streamOf(
  parts: AsyncIterable<Uint8Array>,
  { onProgress, signal }: HttpRequest,
  { headers }: RelayedHead,
  abort: AbortController,
): ReadableStream<Uint8Array> {
  // `||` also catches an empty header, which `Number` would turn into 0. "1200" gives a total of
  // 1200; a missing or unreadable length gives null.
  const length = Number(headers["content-length"] || Number.NaN);
  const total = Number.isSafeInteger(length) ? length : null;
  const iterator = parts[Symbol.asyncIterator]();
  let received = 0;
  const stream = new ReadableStream<Uint8Array>(
    {
      async pull(controller) {
        try {
          const part = await iterator.next();
          if (part.done) return controller.close();
          received += part.value.length;
          onProgress?.(received, total);
          controller.enqueue(part.value);
        } catch (error) {
          // The caller's abort reason takes precedence over whatever error the transport threw
          // because of it. A `TypeError` is how `fetch` reports a broken network, hence the
          // translation.
          const reason = signal?.aborted ? signal.reason : error;
          controller.error(reason instanceof TypeError ? new ConnectionLostError() : reason);
        }
      },
      cancel() {
        abort.abort(new PlatformError("cancelled"));
        // Not awaited: an async generator finishes a pending `next` before it handles `return`.
        void iterator.return?.().catch(() => {});
      },
    },
    { highWaterMark: 0 },
  );
  if (!(Symbol.asyncIterator in stream)) {
    Object.defineProperty(stream, Symbol.asyncIterator, { value: () => readStream(stream) });
  }
  return stream;
}

function answerOf(head: RelayedHead, body: ReadableStream<Uint8Array>): HttpAnswer {
  // `body`, `bytes` and `text` draw on one stream, so an answer can be read only once, in one of
  // these ways.
  const bytes = async () =>
    new Uint8Array(await new Response(body as ReadableStream<Uint8Array<ArrayBuffer>>).arrayBuffer());
  return { ...head, body, bytes, text: async () => new TextDecoder().decode(await bytes()) };
}
