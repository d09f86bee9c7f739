import { fromBase64, toBase64 } from "../bytes/base64.ts";

/**
 * What travels between page and host: core messages as binary frames, channel traffic as JSON text frames.
 * Both sides may call and both may send events.
 */
export interface WireError {
  readonly code: string;
  readonly message: string;
  readonly details?: unknown;
}

export type ChannelFrame =
  | { t: "call"; id: number; channel: string; method: string; args: unknown }
  | { t: "cancel"; id: number }
  | { t: "answer"; id: number; result: unknown }
  | { t: "error"; id: number; error: WireError }
  | { t: "missing"; id: number }
  | { t: "listen" | "unlisten"; stream: string }
  | { t: "event"; stream: string; data: unknown };

export interface CoreFrame {
  readonly name: string;
  readonly payload: Uint8Array;
  readonly binary: Uint8Array;
}

const encoder = new TextEncoder();
const decoder = new TextDecoder();

/** Length of the name in one byte, the name, length of the payload in four bytes, the payload, the binary part. */
export function encodeCoreFrame(frame: CoreFrame): Uint8Array<ArrayBuffer> {
  const name = encoder.encode(frame.name);
  const bytes = new Uint8Array(1 + name.length + 4 + frame.payload.length + frame.binary.length);
  bytes[0] = name.length;
  bytes.set(name, 1);
  new DataView(bytes.buffer).setUint32(1 + name.length, frame.payload.length, true);
  bytes.set(frame.payload, 5 + name.length);
  bytes.set(frame.binary, 5 + name.length + frame.payload.length);
  return bytes;
}

/** Null for bytes that are no frame. */
export function decodeCoreFrame(bytes: Uint8Array): CoreFrame | null {
  const payloadAt = 5 + (bytes[0] ?? 0);
  if (bytes.length < payloadAt) return null;
  const length = new DataView(bytes.buffer, bytes.byteOffset).getUint32(payloadAt - 4, true);
  if (payloadAt + length > bytes.length) return null;
  return {
    name: decoder.decode(bytes.subarray(1, payloadAt - 4)),
    payload: bytes.subarray(payloadAt, payloadAt + length),
    binary: bytes.subarray(payloadAt + length),
  };
}

const bytesKey = "$bytes";

export function encodeChannelFrame(frame: ChannelFrame): string {
  // `this` holds the bytes as they are; `value` may already have passed their own `toJSON`.
  return JSON.stringify(frame, function (this: Record<string, unknown>, key, value) {
    const original = this[key];
    return original instanceof Uint8Array ? { [bytesKey]: toBase64(original) } : value;
  });
}

/** Null for text that is no frame. Its content is as the other side sent it: read it with care. */
export function decodeChannelFrame(text: string): ChannelFrame | null {
  try {
    const frame = JSON.parse(text, (_, value) =>
      typeof value?.[bytesKey] === "string" ? fromBase64(value[bytesKey]) : value,
    );
    return typeof frame?.t === "string" ? frame : null;
  } catch {
    return null;
  }
}
