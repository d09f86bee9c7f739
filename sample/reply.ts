/*
 * Gives route code one plain shape for a request and its reply, so that routes return values and
 * needn't write to the response; both helpers label their text as UTF-8.
 */
import type { IncomingHttpHeaders } from "node:http";

export type Asked = { url: URL; headers: IncomingHttpHeaders };
export type Reply = { status: number; type: string; body: string | Buffer; headers?: Record<string, string> };

export function jsonReply(value: unknown, status = 200): Reply {
  return { status, type: "application/json; charset=utf-8", body: JSON.stringify(value) };
}

export function textReply(text: string, type: string, status = 200): Reply {
  return { status, type: `${type}; charset=utf-8`, body: text };
}

export const notFound: Reply = textReply("Not found", "text/plain", 404);
