/*
 * Turns the `moov` box of an MP4 into a `MediaInfo` by reading fields at fixed offsets. `readMoov`
 * fetches the box, `describe` sorts its tracks by handler, and one function for each kind looks up
 * the sample description, codec settings and header. Anything unexpected gives null, and so does a
 * read past the end of the buffer, which throws and is caught at the top.
 */
import type { ByteReader } from "../byte_reader.ts";
import type { AudioTrack, MediaInfo, VideoTrack } from "../media_info.ts";
import { type Box, boxes, find, readMoov } from "./boxes.ts";

const videoEntryBytes = 78;
const audioEntryBytes = 28;
const aac = 0x40;

/**
 * Describes the plainest of MP4s, one H.264 and one AAC track, which is what most of them are: enough to play it at
 * once, without a process to look into it. Null for everything else.
 */
export async function describePlainMp4(read: ByteReader): Promise<MediaInfo | null> {
  try {
    const moov = await readMoov(read);
    return moov && describe(moov);
  } catch {
    // Nothing came, or boxes are shorter than what they should hold.
    return null;
  }
}

function describe(moov: Buffer): MediaInfo | null {
  const whole = { start: 0, end: moov.length };
  const header = find(moov, whole, "mvhd");
  // `mvex` announces fragments, whose samples the `moov` doesn't list, so the counts and durations
  // read here wouldn't cover the film.
  if (header === null || find(moov, whole, "mvex") !== null) return null;
  const video: VideoTrack[] = [];
  const audio: AudioTrack[] = [];
  // One track that can't be described, such as subtitles, makes the whole result null: no track is
  // left out silently.
  for (const trak of boxes(moov, whole).filter((box) => box.type === "trak")) {
    const handler = find(moov, trak, "mdia", "hdlr");
    const kind = handler === null ? "" : moov.toString("latin1", handler.start + 8, handler.start + 12);
    const picture = kind === "vide" ? videoTrackOf(moov, trak) : null;
    const sound = kind === "soun" ? audioTrackOf(moov, trak) : null;
    if (picture !== null) video.push(picture);
    else if (sound !== null) audio.push(sound);
    else return null;
  }
  if (video.length !== 1 || audio.length > 1) return null;
  return {
    container: "mp4",
    durationMs: Math.round(secondsIn(moov, header) * 1000),
    live: false,
    video,
    audio,
    subtitles: [],
  };
}

/** Duration of a movie or track header. */
function secondsIn(moov: Buffer, header: Box): number {
  // Version 1 has 64-bit times, which moves the timescale from 12 to 20 and the duration from 16
  // to 24. A timescale of 1000 and a duration of 90500 give 90.5 seconds.
  if (moov[header.start] === 1)
    return Number(moov.readBigUInt64BE(header.start + 24)) / moov.readUInt32BE(header.start + 20);
  return moov.readUInt32BE(header.start + 16) / moov.readUInt32BE(header.start + 12);
}

/** The only sample description of a track, when its type is the wanted one. */
function entryOf(moov: Buffer, trak: Box, type: string): Box | null {
  const descriptions = find(moov, trak, "mdia", "minf", "stbl", "stsd");
  // The content starts with 4 bytes of version and flags, then the count; entries follow from 8.
  if (descriptions === null || moov.readUInt32BE(descriptions.start + 4) !== 1) return null;
  const entry = boxes(moov, { start: descriptions.start + 8, end: descriptions.end })[0];
  return entry?.type === type ? entry : null;
}

function videoTrackOf(moov: Buffer, trak: Box): VideoTrack | null {
  const entry = entryOf(moov, trak, "avc1");
  // Inner boxes come after the fixed fields of the entry, so the search has to skip those.
  const config = entry && find(moov, { start: entry.start + videoEntryBytes, end: entry.end }, "avcC");
  const header = find(moov, trak, "mdia", "mdhd");
  const sizes = find(moov, trak, "mdia", "minf", "stbl", "stsz");
  if (entry === null || config === null || header === null || sizes === null) return null;
  const seconds = secondsIn(moov, header);
  return {
    index: 0,
    codec: `avc1.${moov.toString("hex", config.start + 1, config.start + 4)}`,
    width: moov.readUInt16BE(entry.start + 24),
    height: moov.readUInt16BE(entry.start + 26),
    frameRate: seconds > 0 ? moov.readUInt32BE(sizes.start + 8) / seconds : 0,
    bitrate: 0,
    hdr: null,
  };
}

function audioTrackOf(moov: Buffer, trak: Box): AudioTrack | null {
  const entry = entryOf(moov, trak, "mp4a");
  const config = entry && find(moov, { start: entry.start + audioEntryBytes, end: entry.end }, "esds");
  const header = find(moov, trak, "mdia", "mdhd");
  const objectType = config && aacObjectType(moov.subarray(config.start + 4, config.end));
  if (entry === null || header === null || objectType === null) return null;
  const packed = moov.readUInt16BE(header.start + (moov[header.start] === 1 ? 32 : 20));
  // Three letters of 5 bits each, counted from 0x60: 0x15c7 holds 5, 14 and 7, which is "eng".
  const language = String.fromCharCode(...[10, 5, 0].map((shift) => ((packed >> shift) & 31) + 0x60));
  return {
    index: 0,
    codec: `mp4a.40.${objectType}`,
    language: /^[a-z]{3}$/.test(language) && language !== "und" ? language : null,
    label: null,
    channels: moov.readUInt16BE(entry.start + 16),
    sampleRate: moov.readUInt16BE(entry.start + 24),
    default: true,
    audience: null,
  };
}

/** The descriptions of a stream lie in one another: the stream, its decoder, the decoder's settings. */
function aacObjectType(descriptions: Buffer): number | null {
  let at = 0;
  // Steps over a tag and its length, whose bytes go on while the high bit is set; the end of the
  // data stops the loop too. `at` moves even when the tag differs.
  const enter = (tag: number): boolean => {
    if (descriptions[at++] !== tag) return false;
    while ((descriptions[at++] ?? 0) & 0x80);
    return true;
  };
  if (!enter(3)) return null;
  const flags = descriptions[at + 2] ?? 0xff;
  // The top three bits announce optional fields, which would shift all that follows; a missing
  // byte counts as having them.
  if (flags & 0xe0) return null;
  at += 3;
  if (!enter(4) || descriptions[at] !== aac) return null;
  at += 13;
  // The object type is the upper five bits: 0x12 gives 2, AAC-LC.
  const objectType = enter(5) ? (descriptions[at] ?? 0) >> 3 : 0;
  return objectType === 2 || objectType === 5 ? objectType : null;
}
