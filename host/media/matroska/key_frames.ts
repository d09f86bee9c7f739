import type { ByteReader } from "../byte_reader.ts";
import { lengthOfNumber, numberAt } from "./numbers.ts";

const HEADER = 0x1a45dfa3;
const SEGMENT = 0x18538067;
const SEEK_HEAD = 0x114d9b74;
const SEEK = 0x4dbb;
const SEEK_ID = 0x53ab;
const SEEK_POSITION = 0x53ac;
const INFO = 0x1549a966;
const TIMESTAMP_SCALE = 0x2ad7b1;
const TRACKS = 0x1654ae6b;
const TRACK = 0xae;
const TRACK_NUMBER = 0xd7;
const TRACK_TYPE = 0x83;
const VIDEO = 1;
const CUES = 0x1c53bb6b;
const CUE_POINT = 0xbb;
const CUE_TIME = 0xb3;
const CUE_POSITIONS = 0xb7;
const CUE_TRACK = 0xf7;

/** Everything but the index stands there. */
const START_BYTES = 256 * 1024;
const MAX_INDEX_BYTES = 16 * 1024 * 1024;

type Element = { id: number; start: number; end: number };

/** When the key frames of a Matroska film show, in ms, by its index; none when it has no index. */
export async function keyFrameTimes(read: ByteReader): Promise<number[]> {
  const start = await read(0, START_BYTES);
  const segment = elements(start, 0, start.length).find(({ id }) => id === SEGMENT);
  if (start.readUInt32BE(0) !== HEADER || segment === undefined) return [];
  const parts = elements(start, segment.start, start.length);
  const place = indexPlace(start, parts);
  if (place === null) return [];
  const index = await readElement(read, segment.start + place);
  if (index === null) return [];
  const unitMs = (valueIn(start, partOf(parts, INFO), TIMESTAMP_SCALE) ?? 1_000_000) / 1_000_000;
  const video = within(start, partOf(parts, TRACKS), TRACK).find(
    (track) => valueIn(start, track, TRACK_TYPE) === VIDEO,
  );
  const number = video && valueIn(start, video, TRACK_NUMBER);
  const times = elements(index, 0, index.length)
    .filter(({ id }) => id === CUE_POINT)
    .filter((cue) => within(index, cue, CUE_POSITIONS).some((at) => valueIn(index, at, CUE_TRACK) === number))
    .map((cue) => Math.round((valueIn(index, cue, CUE_TIME) ?? 0) * unitMs));
  return [...new Set(times)].sort((a, b) => a - b);
}

function indexPlace(start: Buffer, parts: readonly Element[]): number | null {
  const entries = within(start, partOf(parts, SEEK_HEAD), SEEK);
  const entry = entries.find((seek) => valueIn(start, seek, SEEK_ID) === CUES);
  return entry === undefined ? null : valueIn(start, entry, SEEK_POSITION);
}

/** Its content; null when something else stands there. */
async function readElement(read: ByteReader, at: number): Promise<Buffer | null> {
  const head = await read(at, 12);
  if (head.length < 12 || head.readUInt32BE(0) !== CUES) return null;
  const size = numberAt(head, 4);
  return size > MAX_INDEX_BYTES ? null : read(at + 4 + lengthOfNumber(head, 4), size);
}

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
  for (let at = found.start; at < found.end; at++) value = value * 256 + bytes[at]!;
  return value;
}

/** An unfinished one ends with the bytes. */
function elements(bytes: Buffer, from: number, end: number): Element[] {
  const found: Element[] = [];
  for (let at = from; at + 2 <= end; ) {
    const idLength = lengthOfNumber(bytes, at);
    if (idLength > 4 || at + idLength >= end) break;
    const id = bytes.readUIntBE(at, idLength);
    const start = at + idLength + lengthOfNumber(bytes, at + idLength);
    at = start + numberAt(bytes, at + idLength);
    found.push({ id, start, end: Math.min(at, end) });
  }
  return found;
}
