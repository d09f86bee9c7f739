/*
 * Gets the key frame times of a Matroska file from its own index, without reading the film. The
 * head of the file tells the time scale, the number of the first picture track and where the cues
 * lie; a second and third read then fetch just the cues. Parsing rests on one walk over sibling
 * elements, used again for each level of nesting.
 */
import type { ByteReader } from "../../byte_reader.ts";

const SEGMENT = 0x18538067;
const SEEK_HEAD = 0x114d9b74;
const SEEK = 0x4dbb;
const SEEK_ID = 0x53ab;
const SEEK_POSITION = 0x53ac;
const INFO = 0x1549a966;
const TIMESTAMP_SCALE = 0x2ad7b1;
const TRACKS = 0x1654ae6b;
const TRACK_ENTRY = 0xae;
const TRACK_NUMBER = 0xd7;
const TRACK_TYPE = 0x83;
const VIDEO = 1;
const CUES = 0x1c53bb6b;
const CUE_POINT = 0xbb;
const CUE_TIME = 0xb3;
const CUE_TRACK_POSITIONS = 0xb7;
const CUE_TRACK = 0xf7;
const CLUSTER = 0x1f43b675;

const HEAD_BYTES = 64 * 1024;
const MAX_CUES_BYTES = 16 * 1024 * 1024;

/**
 * Offsets into the buffer at hand: `at` is the first byte of the id, `start` that of the content.
 * `end` is cut to the range searched, `next` is not.
 */
type Element = { id: number; at: number; start: number; end: number; next: number };

/** Times of the key frames that the file's own index names for its first picture track, in ms; null without an index. */
export async function readMatroskaKeyFrames(read: ByteReader): Promise<number[] | null> {
  const head = await read(0, HEAD_BYTES);
  const segment = elements(head, 0, head.length).find((element) => element.id === SEGMENT);
  if (segment === undefined) return null;
  let cuesAt: number | null = null;
  // Nanoseconds in one tick, which makes a tick a millisecond unless the file says otherwise.
  let scale = 1_000_000;
  let track: number | null = null;
  for (const element of elements(head, segment.start, head.length)) {
    if (element.id === CLUSTER) break;
    if (element.id === CUES) cuesAt ??= element.at;
    if (element.id === INFO) scale = numberIn(head, element, TIMESTAMP_SCALE) ?? scale;
    if (element.id === TRACKS) {
      const entries = elements(head, element.start, element.end).filter((entry) => entry.id === TRACK_ENTRY);
      const video = entries.find((entry) => numberIn(head, entry, TRACK_TYPE) === VIDEO);
      track = video === undefined ? null : numberIn(head, video, TRACK_NUMBER);
    }
    if (element.id !== SEEK_HEAD) continue;
    for (const seek of elements(head, element.start, element.end)) {
      if (seek.id !== SEEK || numberIn(head, seek, SEEK_ID) !== CUES) continue;
      const position = numberIn(head, seek, SEEK_POSITION);
      // Seek positions count from the content of the segment, not from the start of the file.
      if (position !== null) cuesAt = segment.start + position;
    }
  }
  if (cuesAt === null || track === null) return null;

  // An id of 4 bytes and a size of at most 8 fit into these 16, enough to learn how long the cues
  // are.
  const beginning = await read(cuesAt, 16);
  const cues = elements(beginning, 0, beginning.length)[0];
  // This buffer begins at the cues, so `next` is their whole length with the header. The limit
  // keeps a wrong size from asking for a huge read.
  if (cues?.id !== CUES || cues.next > MAX_CUES_BYTES) return null;
  const content = await read(cuesAt, cues.next);
  const times: number[] = [];
  for (const point of elements(content, cues.start, content.length)) {
    if (point.id !== CUE_POINT) continue;
    const time = numberIn(content, point, CUE_TIME);
    // One cue point may name places in several tracks; it counts when ours is among them.
    const ofTrack = elements(content, point.start, point.end).some(
      (element) => element.id === CUE_TRACK_POSITIONS && numberIn(content, element, CUE_TRACK) === track,
    );
    // With a scale of 100,000, a cue time of 5000 becomes 500 ms.
    if (time !== null && ofTrack) times.push((time * scale) / 1_000_000);
  }
  return times;
}

/** The elements side by side in a range. The last one may reach beyond the bytes at hand. */
function elements(bytes: Buffer, from: number, to: number): Element[] {
  const found: Element[] = [];
  let at = from;
  while (at < to) {
    const id = variableNumber(bytes, at, true);
    const size = id === null ? null : variableNumber(bytes, at + id.length, false);
    if (id === null || size === null) break;
    const start = at + id.length + size.length;
    const next = start + size.value;
    // A segment is far longer than the head that was read: its `end` stops at the bytes at hand,
    // and its `next` ends the loop.
    found.push({ id: id.value, at, start, end: Math.min(next, to), next });
    at = next;
  }
  return found;
}

function numberIn(bytes: Buffer, parent: Element, id: number): number | null {
  const element = elements(bytes, parent.start, parent.end).find((child) => child.id === id);
  if (element === undefined) return null;
  let value = 0;
  // Multiplied, not shifted, since shifts would cut the value to 32 bits. An element without
  // content gives 0.
  for (let at = element.start; at < element.end; at++) value = value * 256 + bytes[at]!;
  return value;
}

/** Its first set bit tells the length; ids keep that bit, sizes don't. */
function variableNumber(bytes: Buffer, at: number, keepMarker: boolean): { value: number; length: number } | null {
  const first = bytes[at];
  if (first === undefined || first === 0) return null;
  // For 0x1a, clz32 gives 27, so the length is 4. A first byte of 0 was refused above, so the
  // length is 1 to 8.
  const length = Math.clz32(first) - 23;
  if (at + length > bytes.length) return null;
  let value = keepMarker ? first : first & (0xff >> length);
  for (let i = 1; i < length; i++) value = value * 256 + bytes[at + i]!;
  return { value, length };
}
