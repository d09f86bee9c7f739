import http from "node:http";
import { MediaFault } from "./media_fault.ts";

/** Reads pieces of the medium without passing over the rest. */
export type ByteReader = (start: number, length: number) => Promise<Buffer>;

export function byteReaderFor(address: string): ByteReader {
  return (start, length) => {
    const { promise, resolve, reject } = Promise.withResolvers<Buffer>();
    const request = http.get(address, { headers: { range: `bytes=${start}-${start + length - 1}` } }, (response) => {
      if (response.statusCode !== 206 && !(response.statusCode === 200 && start === 0)) {
        request.destroy();
        reject(new MediaFault("damaged", `no byte ranges: ${response.statusCode}`));
        return;
      }
      const parts: Buffer[] = [];
      let missing = length;
      response.on("data", (part: Buffer) => {
        parts.push(part.subarray(0, missing));
        missing -= Math.min(missing, part.length);
        if (missing === 0) response.destroy();
      });
      // A file shorter than the piece ends it early, which its reader notices
      response.once("close", () => resolve(Buffer.concat(parts)));
      response.on("error", () => {});
    });
    request.on("error", reject);
    return promise;
  };
}

/** Null when it isn't known, or pieces can't be read. */
export function fileLength(address: string): Promise<number | null> {
  const { promise, resolve } = Promise.withResolvers<number | null>();
  const request = http.get(address, { headers: { range: "bytes=0-0" } }, (response) => {
    resolve(totalLength(response.headers["content-range"]));
    response.destroy();
  });
  request.on("error", () => resolve(null));
  return promise;
}

/** Null when the origin sent no range or doesn't know the length. */
export function totalLength(contentRange: string | undefined): number | null {
  const match = /\/(\d+)$/.exec(contentRange ?? "");
  return match === null ? null : Number(match[1]);
}
