/*
 * Finds the index of a Matroska film and turns it into a sorted list of key frame times. The first
 * read covers the track list, the time scale and the table that tells where the index lies;
 * readElement then fetches the index itself. Both buffers are taken apart by elements, on which
 * within and valueIn build. An Element holds offsets into the buffer it was found in and means
 * nothing in the other one.
 */
import type { ByteReader } from "../byte_reader.ts";
import { lengthOfNumber, numberAt } from "./numbers.ts";

/**
 * These keep the bits that tell their length, as elements reads them; sizes lose those bits in
 * numberAt.
 */
const ids = {
  header: 0x1a45dfa3,
  segment: 0x18538067,
  seekHead: 0x114d9b74,
  seek: 0x4dbb,
  seekId: 0x53ab,
  seekPosition: 0x53ac,
  info: 0x1549a966,
  timestampScale: 0x2ad7b1,
  tracks: 0x1654ae6b,
  track: 0xae,
  trackNumber: 0xd7,
  trackType: 0x83,
  cues: 0x1c53bb6b,
  cuePoint: 0xbb,
  cueTime: 0xb3,
  cuePositions: 0xb7,
  cueTrack: 0xf7,
} as const;
const videoType = 1;

/** Everything but the index stands there. */
const startBytes = 256 * 1024;
const maxIndexBytes = 16 * 1024 * 1024;

type Element = { id: number; start: number; end: number };

/** When the key frames of a Matroska film show, in ms, by its index; none when it has no index. */
export async function keyFrameTimes(read: ByteReader): Promise<number[]> {
  const start = await read(0, startBytes);
  const segment = elements(start, 0, start.length).find(({ id }) => id === ids.segment);
  if (start.readUInt32BE(0) !== ids.header || segment === undefined) return [];
  const parts = elements(start, segment.start, start.length);
  const place = indexPlace(start, parts);
  if (place === null) return [];
  // Places in the table count from the content of the segment, not from the start of the file:
  // with content from byte 48 on, place 1000 is byte 1048.
  const index = await readElement(read, segment.start + place);
  if (index === null) return [];
  // The scale is in nanoseconds a tick. At 100,000 a tick is 0.1 ms, so a cue at 50,000 shows at
  // 5000 ms.
  const unitMs = (valueIn(start, partOf(parts, ids.info), ids.timestampScale) ?? 1_000_000) / 1_000_000;
  const video = within(start, partOf(parts, ids.tracks), ids.track).find(
    (track) => valueIn(start, track, ids.trackType) === videoType,
  );
  // Undefined without a video track. No cue matches that, as valueIn gives a number or null, and
  // the list stays empty.
  const number = video && valueIn(start, video, ids.trackNumber);
  const times = elements(index, 0, index.length)
    .filter(({ id }) => id === ids.cuePoint)
    .filter((cue) => within(index, cue, ids.cuePositions).some((at) => valueIn(index, at, ids.cueTrack) === number))
    .map((cue) => Math.round((valueIn(index, cue, ids.cueTime) ?? 0) * unitMs));
  return [...new Set(times)].sort((a, b) => a - b);
}

function indexPlace(start: Buffer, parts: readonly Element[]): number | null {
  const entries = within(start, partOf(parts, ids.seekHead), ids.seek);
  const entry = entries.find((seek) => valueIn(start, seek, ids.seekId) === ids.cues);
  return entry === undefined ? null : valueIn(start, entry, ids.seekPosition);
}

/** Its content; null when something else stands there. */
async function readElement(read: ByteReader, at: number): Promise<Buffer | null> {
  // Four bytes of id and at most eight of size.
  const head = await read(at, 12);
  if (head.length < 12 || head.readUInt32BE(0) !== ids.cues) return null;
  const size = numberAt(head, 4);
  return size > maxIndexBytes ? null : read(at + 4 + lengthOfNumber(head, 4), size);
}

/**
 * A missing part becomes an empty range, in which the lookups find nothing, so callers need no
 * check of their own.
 */
function partOf(parts: readonly Element[], id: number): Element {
  return parts.find((part) => part.id === id) ?? { id, start: 0, end: 0 };
}

function within(bytes: Buffer, { start, end }: Element, id: number): Element[] {
  return elements(bytes, start, end).filter((element) => element.id === id);
}

function valueIn(bytes: Buffer, parent: Element, id: number): number | null {
  const [found] = within(bytes, parent, id);
  if (found === undefined) return null;
  let value = 0;
  // Multiplied, not shifted, since shifts wrap at 32 bits. The bytes 3 and 232 give 3 * 256 + 232
  // = 1000.
  for (let at = found.start; at < found.end; at++) value = value * 256 + bytes[at]!;
  return value;
}

/** An unfinished one ends with the bytes. */
function elements(bytes: Buffer, from: number, end: number): Element[] {
  const found: Element[] = [];
  for (let at = from; at + 2 <= end; ) {
    const idLength = lengthOfNumber(bytes, at);
    // An id has at most four bytes. A zero byte counts as length 9 and so ends the search too.
    if (idLength > 4 || at + idLength >= end) break;
    const id = bytes.readUIntBE(at, idLength);
    const start = at + idLength + lengthOfNumber(bytes, at + idLength);
    at = start + numberAt(bytes, at + idLength);
    found.push({ id, start, end: Math.min(at, end) });
  }
  return found;
}
