import { parseHlsAttributes, playlistLines } from "../hls_lines.ts";
import { webAddress } from "../web_address.ts";
import { DownloadFault } from "./download_faults.ts";
import type { MediaSegment } from "./download_task.ts";

export interface HlsSegments {
  /** In the order of the film; the file's beginnings (EXT-X-MAP) stand where they are declared. */
  readonly entries: readonly HlsEntry[];
  readonly durationSeconds: number;
  /** False while more may follow. */
  readonly hasEnded: boolean;
}

export interface HlsEntry extends MediaSegment {
  readonly isBeginning: boolean;
}

const mostLines = 500_000;

/** Everything that has to be fetched for a media playlist. */
export function readHlsSegments(address: string, text: string): HlsSegments {
  const entries: HlsEntry[] = [];
  let durationSeconds = 0;
  let hasEnded = false;
  let range: ByteRange | null = null;
  let lines = 0;
  const add = (uri: string, isBeginning: boolean) => {
    const url = webAddress(uri, address)?.href;
    if (!url) throw new DownloadFault("no_segments", "a segment has no address on the web");
    const start = range && (range.start ?? endOfLast(entries, url));
    entries.push({ url, rangeStart: start, rangeLength: range?.length ?? null, isBeginning });
    range = null;
  };
  for (const line of playlistLines(text)) {
    if (++lines > mostLines) throw new DownloadFault("too_long");
    const [tag, value] = splitTag(line);
    if (!line.startsWith("#")) add(line, false);
    else if (tag === "#EXTINF") durationSeconds += secondsOf(value);
    else if (tag === "#EXT-X-BYTERANGE") range = readByteRange(value);
    else if (tag === "#EXT-X-ENDLIST") hasEnded = true;
    else if (tag === "#EXT-X-PLAYLIST-TYPE") hasEnded ||= value.trim().toUpperCase() === "VOD";
    else if (tag === "#EXT-X-KEY" && isEncrypted(value)) throw new DownloadFault("encrypted");
    else if (tag === "#EXT-X-MAP") {
      const attributes = parseHlsAttributes(value);
      const uri = attributes.get("URI");
      if (!uri) continue;
      // A range of the next segment may have been given already
      const rangeOfSegment: ByteRange | null = range;
      range = readByteRange(attributes.get("BYTERANGE") ?? "");
      if (range) range = { start: 0, ...range };
      add(uri, true);
      range = rangeOfSegment;
    }
  }
  if (entries.length === 0) throw new DownloadFault("no_segments");
  return { entries, durationSeconds, hasEnded };
}

/** Whether the value of a key tag says that something is encrypted. */
export function isEncrypted(keyAttributes: string): boolean {
  return (parseHlsAttributes(keyAttributes).get("METHOD") ?? "NONE").toUpperCase() !== "NONE";
}

/** Of a segment, from the value of its tag; 0 when it can't be read. */
export function secondsOf(value: string): number {
  const seconds = Number(value.split(",")[0]);
  return Number.isFinite(seconds) && seconds > 0 ? seconds : 0;
}

/** A tag and what stands after its colon. */
export function splitTag(line: string): [tag: string, value: string] {
  const colon = line.indexOf(":");
  return colon < 0 ? [line, ""] : [line.slice(0, colon), line.slice(colon + 1)];
}

interface ByteRange {
  readonly length: number;
  /** Left out: it goes on where the last one ended. */
  readonly start?: number;
}

function readByteRange(text: string): ByteRange | null {
  const found = /^\s*(\d+)(?:@(\d+))?/.exec(text);
  if (!found) return null;
  return { length: Number(found[1]), ...(found[2] === undefined ? {} : { start: Number(found[2]) }) };
}

function endOfLast(entries: readonly HlsEntry[], url: string): number {
  const last = entries.findLast((entry) => !entry.isBeginning);
  return last?.url === url ? (last.rangeStart ?? 0) + (last.rangeLength ?? 0) : 0;
}
