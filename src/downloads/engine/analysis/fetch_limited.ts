import type { HttpClient, HttpRequest } from "../../../platform/index.ts";
import { errorText, log } from "../../../shared/log.ts";
import { UnsupportedMediaSourceException } from "../unsupported_media_source.ts";

/** Bytes. The longest manifests stay far below. */
const limit = 8 * 1024 * 1024;
/** A server that sends a little now and then would otherwise be heard out for ever. */
const longestInTimeouts = 3;

export interface FetchedResource {
  /** After redirects. */
  readonly url: string;
  readonly contentType: string | null;
  /** Of the whole file, also when only a part of it was asked for; null when the server doesn't tell. */
  readonly contentLength: number | null;
  /** Whether the server sent only a part. */
  readonly isPart: boolean;
  /** At most the first 8 MiB. */
  readonly bytes: Uint8Array;
  /** The same as text. */
  readonly text: string;
  /** There is more than that. */
  readonly overLimit: boolean;
}

/** Fails with an `UnsupportedMediaSourceException` when the server refuses or doesn't answer. `range`: such as "bytes=0-99". */
export type FetchLimited = (
  url: string,
  headers: Readonly<Record<string, string>>,
  range?: string,
) => Promise<FetchedResource>;

type Times = Pick<HttpRequest, "connectTimeoutMs" | "receiveTimeoutMs">;

export function createLimitedFetch(http: HttpClient, times: Times): FetchLimited {
  return async (url, given, range) => {
    const headers = { ...given, "Accept-Encoding": "identity", ...(range ? { Range: range } : {}) };
    const signal = AbortSignal.timeout(longestInTimeouts * (times.receiveTimeoutMs ?? 30_000));
    const fail = (error: unknown): never => {
      log(`[MediaDownload] Sin respuesta: ${errorText(error)}`);
      throw UnsupportedMediaSourceException.for("unreachable");
    };
    const answer = await http.request({ url, headers, ...times, signal }).catch(fail);
    const { status } = answer;
    if (status < 200 || status > 399) {
      await answer.body.cancel();
      log(`[MediaDownload] HTTP ${status}`);
      throw UnsupportedMediaSourceException.for(status === 404 || status === 410 ? "gone" : "refused");
    }
    const declared = lengthOf(answer.headers["content-length"]);
    const parts: Uint8Array[] = [];
    let length = 0;
    try {
      for await (const part of answer.body) {
        parts.push(part.subarray(0, limit - length));
        length += part.length;
        if (length > limit) break;
      }
    } catch (error) {
      fail(error);
    }
    const bytes = new Uint8Array(await new Blob(parts as Uint8Array<ArrayBuffer>[]).arrayBuffer());
    return {
      url: answer.url,
      contentType: answer.headers["content-type"] ?? null,
      contentLength:
        lengthOf(answer.headers["content-range"]?.split("/")[1]) ?? (answer.status === 206 ? null : declared),
      isPart: answer.status === 206,
      bytes,
      text: new TextDecoder().decode(bytes),
      overLimit: length > limit || (declared ?? 0) > limit,
    };
  };
}

/** Null when the header is missing or unreadable. */
export function lengthOf(header: string | undefined): number | null {
  return /^\d+$/.test(header ?? "") ? Number(header) : null;
}
