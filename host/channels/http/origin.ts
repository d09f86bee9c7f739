/*
 * Sends one request to a web server, follows its redirects and hands out the final answer with its
 * body as a stream. requestOrigin loops over ask, which settles once a head arrives or the attempt
 * fails, and changes method, body and headers between hops. answerOf then unpacks the body where
 * it knows the encoding, and readBody passes it on under limits of time and size. Timers take
 * turns: one for connecting, one for the head, and a new one for each wait for a part. Failures of
 * the connection and the body go through failureOf, so an abort surfaces as the caller's own
 * reason.
 */
import http, { type ClientRequest, type IncomingMessage } from "node:http";
import https from "node:https";
import { pipeline, type Readable } from "node:stream";
import { createBrotliDecompress, createGunzip, createInflate } from "node:zlib";
import { PlatformError } from "../../../src/shared/host_protocol/index.ts";
import type { RelayedHead, RelayedRequest } from "../../../src/shared/http_relay.ts";
import { webAddress } from "../../../src/shared/web_address.ts";
import { HttpsAgent, thisMachine } from "../../web/blocked_addresses.ts";
import { tellAnswer, tellFailure } from "../../web/origin_news.ts";
import { isCredential, mostRedirects, redirectOf } from "../../web/redirects.ts";

export interface OriginAnswer extends RelayedHead {
  /** Fails with "timeout", "too_large" or "unreachable"; leaving it early closes the connection. */
  readonly body: AsyncGenerator<Uint8Array>;
}

/** Set by the connection itself. */
const ownHeaders = ["host", "connection", "content-length", "transfer-encoding"];

/**
 * An encoding that isn't listed is passed on still packed, with its header left in place.
 */
const decoders: Record<string, () => NodeJS.ReadWriteStream> = {
  gzip: createGunzip,
  "x-gzip": createGunzip,
  deflate: createInflate,
  br: createBrotliDecompress,
};

/** Asks a server. Any status is an answer; certificates are always verified. */
export async function requestOrigin(
  request: RelayedRequest,
  body: Uint8Array,
  signal: AbortSignal,
): Promise<OriginAnswer> {
  let address = readAddress(request.url);
  let { method } = request;
  let content: Uint8Array | null = body.length > 0 ? body : null;
  const headers = new Map<string, string>();
  for (const [name, value] of Object.entries(request.headers)) {
    // Lower case makes the later lookups and deletions work. Of two names that differ only in
    // case, the last one wins.
    if (!ownHeaders.includes(name.toLowerCase())) headers.set(name.toLowerCase(), value);
  }
  if (!headers.has("accept-encoding")) {
    // A range cut out of a packed body can't be unpacked on its own, so a range is asked for
    // unpacked.
    headers.set("accept-encoding", headers.has("range") ? "identity" : "gzip, deflate, br");
  }

  for (let asked = 0; ; asked++) {
    const response = await ask(request, address, method, headers, content, signal);
    if (asked === 0) tellAnswer(address, response);
    const status = response.statusCode ?? 0;
    const location = request.followRedirects ? redirectOf(response) : null;
    if (location === null) {
      return answerOf(request, response, address, signal);
    }
    response.destroy();
    // The first request counts as 0, so mostRedirects redirects are followed and the next one
    // fails.
    if (asked === mostRedirects) throw new PlatformError("unreachable", "The server redirects without end");
    const next = readAddress(location, address);
    // A POST answered with 302 goes on as a GET without body. After 307 or 308 method and body
    // stay, and so they do for a PUT after 302. 303 turns everything but HEAD into GET.
    if (status === 303 || (status < 303 && method === "POST")) {
      if (method !== "HEAD") method = "GET";
      content = null;
      headers.delete("content-type");
    }
    // Another scheme, host or port counts as another origin. What is removed here stays away, even
    // if a later redirect leads back.
    if (next.origin !== address.origin) {
      for (const name of [...headers.keys()].filter(isCredential)) headers.delete(name);
    }
    address = next;
  }
}

function readAddress(text: string, base?: URL): URL {
  const address = webAddress(text, base);
  if (!address) throw new PlatformError("unreachable", "Only http and https addresses can be asked");
  return address;
}

function ask(
  { connectTimeoutMs, receiveTimeoutMs, notThisMachine }: RelayedRequest,
  address: URL,
  method: string,
  headers: ReadonlyMap<string, string>,
  content: Uint8Array | null,
  signal: AbortSignal,
): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    const secure = address.protocol === "https:";
    // Destroying with this error raises "error" below, which rejects the promise. It runs only
    // from a timer, when "sent" has long been set.
    const timeout = (text: string) => sent.destroy(new PlatformError("timeout", text));
    let timer = setTimeout(() => timeout("No connection in time"), connectTimeoutMs);
    const connected = () => {
      clearTimeout(timer);
      timer = setTimeout(() => timeout("No answer in time"), receiveTimeoutMs);
    };
    let sent: ClientRequest;
    try {
      // For http this is false, which gives the request a new connection of its own. A kept one
      // would be connected already, and "connect" would never start the second timer.
      const agent = secure && new HttpsAgent();
      const blockList = notThisMachine ? thisMachine : undefined;
      const options = { method, headers: Object.fromEntries(headers), signal, agent, blockList };
      sent = secure ? https.request(address, options) : http.request(address, options);
    } catch (error) {
      // Node throws here for a malformed header or method. A timer left running would then destroy
      // a request that doesn't exist.
      clearTimeout(timer);
      reject(new PlatformError("invalid", (error as Error).message));
      return;
    }
    // For https the connect limit includes the TLS handshake, not just the TCP connection.
    sent.on("socket", (socket) => socket.once(secure ? "secureConnect" : "connect", connected));
    sent.on("response", (response) => {
      clearTimeout(timer);
      resolve(response);
    });
    sent.on("error", (error) => {
      clearTimeout(timer);
      tellFailure(address, error);
      reject(failureOf(error, signal));
    });
    // The last word, also where no answer came and no error, as when the server changes to another protocol.
    sent.on("close", () => {
      clearTimeout(timer);
      // Does nothing after an answer or an error, because the promise is settled by then.
      reject(new PlatformError("unreachable", "The server gave no answer"));
    });
    sent.end(content ?? undefined);
  });
}

function answerOf(request: RelayedRequest, response: IncomingMessage, address: URL, signal: AbortSignal): OriginAnswer {
  const headers: Record<string, string> = {};
  // A header that was sent several times becomes one value: "a" and "b" give "a, b".
  for (const [name, values] of Object.entries(response.headersDistinct)) headers[name] = values?.join(", ") ?? "";
  const status = response.statusCode ?? 0;
  const decoder = decoders[headers["content-encoding"]?.toLowerCase() ?? ""];
  const hasBody = request.method !== "HEAD" && status !== 204 && status !== 304;
  let stream: Readable = response;
  if (decoder && hasBody) {
    // Both describe the packed bytes, but the reader gets unpacked ones, of another length.
    delete headers["content-encoding"];
    delete headers["content-length"];
    // A failure reaches whoever reads the decoded side.
    stream = pipeline(response, decoder(), () => {}) as unknown as Readable;
  }
  return { status, headers, url: address.href, body: readBody(request, stream, response, signal) };
}

async function* readBody(
  { maxBytes, receiveTimeoutMs }: RelayedRequest,
  stream: Readable,
  response: IncomingMessage,
  signal: AbortSignal,
): AsyncGenerator<Uint8Array> {
  const parts = stream[Symbol.asyncIterator]() as AsyncIterator<Uint8Array>;
  let received = 0;
  try {
    for (;;) {
      // Counts only while somebody waits: a slow reader is no silent server.
      const timer = setTimeout(
        () => stream.destroy(new PlatformError("timeout", "The server went silent")),
        receiveTimeoutMs,
      );
      // A timeout destroys the stream with its error, which makes this waiting call reject.
      const part = await parts.next().finally(() => clearTimeout(timer));
      if (part.done) return;
      received += part.value.length;
      // Counts what the reader gets, after unpacking. Exactly maxBytes still passes; the part that
      // goes beyond is never handed out.
      if (maxBytes !== null && received > maxBytes) throw new PlatformError("too_large", "The answer is too long");
      yield part.value;
    }
  } catch (error) {
    throw failureOf(error, signal);
  } finally {
    // Also reached when the reader stops early. With a decoder these are two streams, and the
    // response is the one that holds the connection.
    stream.destroy();
    response.destroy();
  }
}

/** Tells why, but never the address: it may hold a secret. */
function failureOf(error: unknown, signal: AbortSignal): unknown {
  // Comes first, since an abort also shows up as an ordinary stream error that would hide the
  // caller's reason.
  if (signal.aborted) return signal.reason;
  if (error instanceof PlatformError) return error;
  const { code, message } = error as NodeJS.ErrnoException;
  // The code, such as ECONNREFUSED, is preferred because Node's messages for failed connections
  // name the address.
  return new PlatformError("unreachable", code ?? message);
}
