import type { IncomingMessage, ServerResponse } from "node:http";
import type { RenewalOutcome } from "../../../src/shared/media_service/index.ts";

/** "" for what is not known. */
export interface SegmentFormats {
  readonly hlsSegmentFormat: string;
  readonly hlsVideoSegmentFormat: string;
}

/** A source as receivers see it: one file, or several that the first one names. */
export interface ExposedFilm {
  /** What the receiver asks for first. */
  readonly fileName: string;
  /** Null: what the application takes it for. */
  readonly mimeType: string | null;
  readonly formats: SegmentFormats;
  /** `path` is relative to the first file; false when there is no such thing. */
  serve(path: string, request: IncomingMessage, response: ServerResponse): Promise<boolean>;
  /** Reads on from another address. */
  renew(url: string, headers: Readonly<Record<string, string>>): Promise<RenewalOutcome>;
}

export const noFormats: SegmentFormats = { hlsSegmentFormat: "", hlsVideoSegmentFormat: "" };

/** A text that is made for each receiver. */
export function sendText(request: IncomingMessage, response: ServerResponse, text: string, type: string): true {
  const length = Buffer.byteLength(text);
  response.writeHead(200, { "content-type": type, "content-length": length, "cache-control": "no-store" });
  response.end(request.method === "HEAD" ? undefined : text);
  return true;
}
