import http, { type IncomingMessage } from "node:http";
import https from "node:https";
import type { BlockList } from "node:net";
import type { Readable } from "node:stream";
import { webAddress } from "../../../src/shared/web_address.ts";
import { HttpsAgent } from "../../web/blocked_addresses.ts";
import { tellAnswer, tellFailure } from "../../web/origin_news.ts";
import { isCredential, mostRedirects, redirectOf } from "../../web/redirects.ts";
import { MediaFault } from "../media_fault.ts";

export type OriginLimits = {
  /** From the request to the first byte of the answer. */
  responseMs: number;
  /** Between two pieces of a body that somebody waits for. */
  stallMs: number;
};

/** What sites want to be told again. */
export interface OriginCookies {
  headerFor(address: URL): string;
  keep(address: URL, received: readonly string[]): void;
}

export type OriginRequest = {
  url: string;
  method: "GET" | "HEAD" | "POST";
  /** Sent to the origin as given, except those that describe one connection or one piece. */
  headers: Record<string, string>;
  /** Of this one request, such as the range. */
  requestHeaders: Record<string, string>;
  body?: Readable;
  cookies?: OriginCookies | undefined;
  signal?: AbortSignal;
  limits: OriginLimits;
  connections: Pick<OriginConnections, "agentFor">;
};

export type OriginAnswer = { response: IncomingMessage; finalAddress: string };

const ownToARequest = new Set([
  "host",
  "connection",
  "keep-alive",
  "transfer-encoding",
  "te",
  "trailer",
  "upgrade",
  "content-length",
  "range",
  "if-range",
  "accept-encoding",
]);
const keptConnections = { keepAlive: true, maxFreeSockets: 16, timeout: 60_000 };

/** Connections that are kept for further requests to the same origins. */
export class OriginConnections {
  readonly #http: http.Agent;
  readonly #https: http.Agent;

  constructor(blockList?: BlockList) {
    const options = { ...keptConnections, ...(blockList && { blockList }) };
    this.#http = new http.Agent(options);
    this.#https = new HttpsAgent(options);
  }

  agentFor(address: URL): http.Agent {
    return address.protocol === "https:" ? this.#https : this.#http;
  }

  /** Ends them all, those in use too. More may be opened later. */
  close(): void {
    this.#http.destroy();
    this.#https.destroy();
  }
}

/** Asks the origin, following redirects. Throws a `MediaFault` when it can't be asked; any status is an answer. */
export async function askOrigin(request: OriginRequest): Promise<OriginAnswer> {
  let address = parseAddress(request.url);
  const firstOrigin = address.origin;
  for (let redirects = 0; redirects <= mostRedirects; redirects++) {
    const response = await sendAgainOverNewConnection(address, request, address.origin === firstOrigin);
    if (redirects === 0) tellAnswer(address, response);
    request.cookies?.keep(address, response.headers["set-cookie"] ?? []);
    const target = redirectTarget(response, address);
    if (target === null || request.method === "POST") return { response, finalAddress: address.href };
    response.resume();
    address = target;
  }
  throw new MediaFault("too_many_redirects");
}

function parseAddress(text: string, base?: URL): URL {
  const address = webAddress(text, base);
  if (address === null) throw new MediaFault("unreachable", "only http and https addresses can be asked");
  return address;
}

function redirectTarget(response: IncomingMessage, from: URL): URL | null {
  const location = redirectOf(response);
  if (location === null) return null;
  const target = parseAddress(location, from);
  if (target.hash === "") target.hash = from.hash;
  return target;
}

function headersFor(request: OriginRequest, address: URL, sameOrigin: boolean): Record<string, string> {
  const headers: Record<string, string> = {};
  for (const [name, value] of Object.entries(request.headers)) {
    const key = name.toLowerCase();
    if (ownToARequest.has(key) || (isCredential(key) && !sameOrigin)) continue;
    headers[name] = value;
  }
  const kept = request.cookies?.headerFor(address) ?? "";
  if (kept !== "") {
    const name = Object.keys(headers).find((header) => header.toLowerCase() === "cookie") ?? "Cookie";
    headers[name] = headers[name] ? `${headers[name]}; ${kept}` : kept;
  }
  return { ...headers, ...request.requestHeaders, "Accept-Encoding": "identity" };
}

/** An origin may close a kept connection just as it is used again: that says nothing about the origin. */
async function sendAgainOverNewConnection(address: URL, request: OriginRequest, sameOrigin: boolean) {
  try {
    return await send(address, request, sameOrigin);
  } catch (error) {
    if (!(error instanceof KeptConnectionClosed) || request.method === "POST") throw error;
    return await send(address, request, sameOrigin);
  }
}

class KeptConnectionClosed extends MediaFault {}

function send(address: URL, request: OriginRequest, sameOrigin: boolean): Promise<IncomingMessage> {
  const { promise, resolve, reject } = Promise.withResolvers<IncomingMessage>();
  const outgoing = (address.protocol === "https:" ? https : http).request(address, {
    method: request.method,
    agent: request.connections.agentFor(address),
    headers: headersFor(request, address, sameOrigin),
    signal: request.signal,
  });
  const limit = setTimeout(() => outgoing.destroy(new MediaFault("timeout")), request.limits.responseMs);
  outgoing.once("response", (response) => {
    clearTimeout(limit);
    resolve(response);
  });
  outgoing.on("error", (error: NodeJS.ErrnoException) => {
    clearTimeout(limit);
    tellFailure(address, error);
    const closed = outgoing.reusedSocket && (error.code === "ECONNRESET" || error.code === "EPIPE");
    reject(closed ? new KeptConnectionClosed("unreachable", error.code) : faultOf(error));
  });
  // Some answers are neither a response nor an error, such as a change of protocol.
  outgoing.once("close", () => {
    clearTimeout(limit);
    reject(new MediaFault("unreachable"));
  });
  if (request.body === undefined) outgoing.end();
  else request.body.pipe(outgoing);
  return promise;
}

function faultOf(error: NodeJS.ErrnoException): Error {
  if (error instanceof MediaFault || error.name === "AbortError") return error;
  const code = error.code ?? "";
  if (/CERT|SIGNATURE|^ERR_TLS|SELF_SIGNED/.test(code)) return new MediaFault("certificate", code);
  if (code === "ERR_IP_BLOCKED") return new MediaFault("not_media", code);
  if (code === "ETIMEDOUT") return new MediaFault("timeout", code);
  return new MediaFault("unreachable", code);
}
