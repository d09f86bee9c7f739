/*
 * Works out when the key frames of one MP4 track are shown, from the tables in the moov box alone.
 * The list of key samples gives only sample numbers: the durations turn these into decoding times,
 * the offsets into shown times, and the edit list places them in the film. Sums stay in the units
 * of the track until the last step makes them milliseconds.
 */
import type { ByteReader } from "../../byte_reader.ts";
import { type Box, boxes, find, readMoov } from "../../mp4/boxes.ts";

/** Times of a track's key frames in milliseconds; null when the file has no such list, as a fragmented one. */
export async function readMp4KeyFrames(read: ByteReader, track: number): Promise<number[] | null> {
  const moov = await readMoov(read);
  if (moov === null) return null;
  const whole = { start: 0, end: moov.length };
  for (const trak of boxes(moov, whole).filter((box) => box.type === "trak")) {
    const header = find(moov, trak, "tkhd");
    if (header === null || numberAfterDates(moov, header) !== track) continue;
    return keyFramesOf(moov, trak);
  }
  return null;
}

function keyFramesOf(moov: Buffer, trak: Box): number[] | null {
  const media = find(moov, trak, "mdia", "mdhd");
  const table = find(moov, trak, "mdia", "minf", "stbl");
  const syncBox = table && find(moov, table, "stss");
  const durationBox = table && find(moov, table, "stts");
  if (media === null || table === null || syncBox === null || durationBox === null) return null;
  const timescale = numberAfterDates(moov, media);
  const offsetBox = find(moov, table, "ctts");
  const decoded = runs(moov, durationBox);
  const offsets = offsetBox === null ? [] : runs(moov, offsetBox);
  const shift = editShift(moov, trak, timescale);

  const times: number[] = [];
  let run = 0;
  // Samples count from 1. Both cursors only move forward, which works because the list of key
  // samples is in rising order.
  let runStart = 1;
  let runTime = 0;
  let offsetRun = 0;
  let offsetStart = 1;
  const count = moov.readUInt32BE(syncBox.start + 4);
  // The second condition stops at the end of the box, even when the count promises more entries.
  for (let i = 0; i < count && syncBox.start + 12 + i * 4 <= syncBox.end; i++) {
    const sample = moov.readUInt32BE(syncBox.start + 8 + i * 4);
    // With runs of 100 samples of 512 and 50 of 1024, sample 121 passes the first run: runStart is
    // 101 and runTime 51,200.
    while (run < decoded.length && sample >= runStart + decoded[run]!.count) {
      runStart += decoded[run]!.count;
      runTime += decoded[run]!.count * decoded[run]!.value;
      run++;
    }
    while (offsetRun < offsets.length && sample >= offsetStart + offsets[offsetRun]!.count) {
      offsetStart += offsets[offsetRun++]!.count;
    }
    // Sample 121 then decodes at 51,200 + 20 * 1024 = 71,680; an offset of 1024 shows it at
    // 72,704. A missing offset counts as 0.
    const time = runTime + (sample - runStart) * (decoded[run]?.value ?? 0) + (offsets[offsetRun]?.value ?? 0);
    times.push(((time + shift) * 1000) / timescale);
  }
  return times;
}

/** The id in the header of a track, the units of a second in those of a movie and of a medium. */
function numberAfterDates(moov: Buffer, header: Box): number {
  // Version 1 stores two dates of 8 bytes after the 4 of version and flags, version 0 two of 4
  // bytes.
  return moov.readUInt32BE(header.start + (moov[header.start] === 1 ? 20 : 12));
}

/** Where the track's own time zero stands in the film, in its units. */
function editShift(moov: Buffer, trak: Box, timescale: number): number {
  const edits = find(moov, trak, "edts", "elst");
  const movie = find(moov, { start: 0, end: moov.length }, "mvhd");
  if (edits === null || movie === null) return 0;
  const movieScale = numberAfterDates(moov, movie);
  const wide = moov[edits.start] === 1;
  let delay = 0;
  for (let at = edits.start + 8; at + (wide ? 20 : 12) <= edits.end; at += wide ? 20 : 12) {
    const duration = wide ? Number(moov.readBigUInt64BE(at)) : moov.readUInt32BE(at);
    const mediaTime = wide ? Number(moov.readBigInt64BE(at + 8)) : moov.readInt32BE(at + 4);
    // A media time of -1 marks an empty edit, which only delays the track. The first real edit
    // settles the shift.
    if (mediaTime >= 0) return delay - mediaTime;
    // Edits last in units of the movie: 500 at a scale of 1000 are 24,000 in a track of 48,000.
    delay += (duration * timescale) / movieScale;
  }
  return delay;
}

function runs(moov: Buffer, box: Box): { count: number; value: number }[] {
  // Each entry takes 8 bytes, so a count too large for the box is cut to what fits.
  const count = Math.min(moov.readUInt32BE(box.start + 4), Math.floor((box.end - box.start - 8) / 8));
  return Array.from({ length: count }, (_, i) => ({
    count: moov.readUInt32BE(box.start + 8 + i * 8),
    value: moov.readInt32BE(box.start + 12 + i * 8),
  }));
}
