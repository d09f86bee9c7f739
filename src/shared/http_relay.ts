import type { WireError } from "./host_protocol/index.ts";

/** Where the page sends the requests that the host makes for it. */
export const httpRelayPath = "/http/request";

/** A request as the host makes it; time-outs in milliseconds. */
export interface RelayedRequest {
  readonly url: string;
  readonly method: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly followRedirects: boolean;
  readonly connectTimeoutMs: number;
  readonly receiveTimeoutMs: number;
  readonly maxBytes: number | null;
  readonly notThisMachine: boolean;
}

export interface RelayedHead {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly url: string;
}

/** The answer comes in parts, so that a failure in the middle of a body still has its code. */
export type RelayedPart =
  | { readonly kind: "head"; readonly head: RelayedHead }
  | { readonly kind: "data"; readonly data: Uint8Array }
  | { readonly kind: "error"; readonly error: WireError }
  | { readonly kind: "end" };

const kinds = ["head", "data", "error", "end"] as const;
const nothing = new Uint8Array();

export function encodeRelayedRequest(request: RelayedRequest, body: Uint8Array): Uint8Array<ArrayBuffer> {
  return withLength(new TextEncoder().encode(JSON.stringify(request)), body);
}

/** Fails for bytes that are no request. */
export function decodeRelayedRequest(bytes: Uint8Array): { request: RelayedRequest; body: Uint8Array } {
  const end = 4 + new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength).getUint32(0);
  return { request: JSON.parse(new TextDecoder().decode(bytes.subarray(4, end))), body: bytes.subarray(end) };
}

/** One byte for the kind, four for the length, then the content. */
export function encodeRelayedPart(part: RelayedPart): Uint8Array {
  const json = part.kind === "head" ? part.head : part.kind === "error" ? part.error : null;
  const content = part.kind === "data" ? part.data : json ? new TextEncoder().encode(JSON.stringify(json)) : nothing;
  const bytes = new Uint8Array(5 + content.length);
  bytes[0] = kinds.indexOf(part.kind);
  new DataView(bytes.buffer).setUint32(1, content.length);
  bytes.set(content, 5);
  return bytes;
}

/** Ends with the "end" part; a stream that stops earlier gives none. */
export async function* decodeRelayedParts(stream: AsyncIterable<Uint8Array>): AsyncGenerator<RelayedPart> {
  let waiting: Uint8Array = nothing;
  for await (const bytes of stream) {
    waiting = waiting.length === 0 ? bytes : joined(waiting, bytes);
    while (waiting.length >= 5) {
      const end = 5 + new DataView(waiting.buffer, waiting.byteOffset).getUint32(1);
      if (waiting.length < end) break;
      yield decodePart(waiting[0]!, waiting.subarray(5, end));
      waiting = waiting.subarray(end);
    }
  }
}

function decodePart(index: number, content: Uint8Array): RelayedPart {
  const kind = kinds[index];
  if (kind === "data") return { kind, data: content };
  if (kind === "head") return { kind, head: JSON.parse(new TextDecoder().decode(content)) };
  if (kind === "error") return { kind, error: JSON.parse(new TextDecoder().decode(content)) };
  return { kind: "end" };
}

function joined(first: Uint8Array, second: Uint8Array): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(first.length + second.length);
  bytes.set(first);
  bytes.set(second, first.length);
  return bytes;
}

function withLength(first: Uint8Array, second: Uint8Array): Uint8Array<ArrayBuffer> {
  const length = new Uint8Array(4);
  new DataView(length.buffer).setUint32(0, first.length);
  return joined(joined(length, first), second);
}
