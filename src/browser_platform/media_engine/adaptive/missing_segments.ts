import type shaka from "shaka-player/dist/shaka-player.compiled-es2021.js";
import { mostMissingInARow } from "../../../shared/hls/missing_segments.ts";

/** Some are asked for ahead of those that are played next. */
const mostRemembered = 32;

type Asked = { segment: shaka.media.SegmentReference; stream: shaka.extern.Stream };

/** Lets a stream go on behind what its origin doesn't have. */
export class MissingSegments {
  readonly #codes: typeof shaka.util.Error.Code;
  /** What was asked for lately, by the address that a failure names. */
  readonly #asked = new Map<string, Asked>();

  /** To be made once requests get that address. */
  constructor(networking: shaka.net.NetworkingEngine, codes: typeof shaka.util.Error.Code) {
    this.#codes = codes;
    networking.registerRequestFilter((_type, { uris }, { segment, stream } = {}) => {
      if (!segment || !stream) return;
      this.#asked.set(uris[0]!, { segment, stream });
      if (this.#asked.size > mostRemembered) this.#asked.delete(this.#asked.keys().next().value!);
    });
  }

  /** Whether the failure is about a segment, and not about a list of them. */
  isSegments({ data = [] }: Partial<shaka.util.Error>): boolean {
    return this.#asked.has(data[0] as string);
  }

  /** Whether streaming can be tried again, without the segment that the failure is about. */
  canPass({ code, data = [] }: Partial<shaka.util.Error>): boolean {
    // Nothing comes behind it: the film ends there
    if (code === this.#codes.SEGMENT_MISSING) return true;
    const [address, status] = data as [string, number];
    const asked = this.#asked.get(address);
    if (code !== this.#codes.BAD_HTTP_STATUS || status !== 404 || !asked) return false;
    return missingBefore(asked) < mostMissingInARow && markAsMissing(asked.segment);
  }
}

/** Without a gap between them and this one. */
function missingBefore({ segment, stream: { segmentIndex } }: Asked): number {
  const place: number | null = segmentIndex?.find(segment.getStartTime()) ?? null;
  let count = 0;
  while (place !== null && segmentIndex!.get(place - count - 1)?.getStatus() === missingStatus) count++;
  return count;
}

const missingStatus = 2;

/**
 * Has the library pass over the segment, as it does for those that a playlist itself calls missing. It lets nobody else say
 * so, but for another status, which shows where the present one is kept. False: it can't be said.
 */
function markAsMissing(segment: shaka.media.SegmentReference): boolean {
  const fields = segment as unknown as Record<string, unknown>;
  const before = { ...fields };
  segment.markAsUnavailable();
  const place = Object.keys(fields).find((name) => fields[name] !== before[name]);
  if (place !== undefined) fields[place] = missingStatus;
  return segment.getStatus() === missingStatus;
}
