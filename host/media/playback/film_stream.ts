import { once } from "node:events";
import type { ServerResponse } from "node:http";
import { MediaFault } from "../media_fault.ts";
import type { Playback } from "./playback.ts";

/**
 * Sends a converted medium from a place on, as fast as it is taken. An answer that breaks off means a failure, since a
 * film that is over ends it properly.
 */
export async function serveFilmStream(
  playback: Playback,
  query: URLSearchParams,
  response: ServerResponse,
): Promise<void> {
  const gone = new AbortController();
  response.once("close", () => gone.abort());
  const fromMs = Math.max(0, Number(query.get("from")) || 0);
  const { stream, mimeType, isSilent, part } = await playback.begin(fromMs, Number(query.get("audio")) || 0);
  if (gone.signal.aborted) return;
  response.writeHead(200, {
    "content-type": mimeType,
    "cache-control": "no-store",
    ...(isSilent ? { "x-silent": "1" } : {}),
  });
  for (let next: Uint8Array | null = part; next !== null; next = await playback.more(stream).catch(endIfGivenUp)) {
    if (gone.signal.aborted) return;
    if (!response.write(next)) await once(response, "drain", gone).catch(() => {});
  }
  response.end();
}

/** Nobody reads on in a stream that the page gave up, for another place or another film. */
function endIfGivenUp(error: unknown): null {
  if (error instanceof MediaFault && error.code === "released") return null;
  throw error;
}
