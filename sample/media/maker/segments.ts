/*
 * Writes the playlist and segments of one stream into a folder of its own, pictures through
 * `writeFilm` and sound packet by packet through a `Container`, with the same segment options for
 * both.
 */
import { mkdirSync } from "node:fs";
import { adaptiveSeconds, segmentSeconds } from "../adaptive_lists.ts";
import { Container } from "./container.ts";
import { type Pictures, writeFilm } from "./film.ts";
import { type Sound, sampleRate } from "./music.ts";

/** The same segments serve HLS and DASH. */
function segmentOptions(folder: string): Record<string, string> {
  // Not recursive: it throws when the folder exists already or its parent doesn't.
  mkdirSync(folder);
  return {
    hls_time: `${segmentSeconds}`,
    hls_playlist_type: "vod",
    hls_segment_type: "fmp4",
    hls_flags: "independent_segments",
    hls_segment_filename: `${folder}/%03d.m4s`,
    hls_fmp4_init_filename: "init.mp4",
  };
}

export async function writeVideoSegments(
  folder: string,
  pictures: Pictures,
  pause: () => Promise<void>,
): Promise<void> {
  const options = segmentOptions(folder);
  await writeFilm(`${folder}/index.m3u8`, "hls", { pictures, sounds: [] }, pause, options);
}

export function writeSoundSegments(folder: string, sound: Sound): void {
  const track = { parameters: sound.parameters, timeBase: { num: 1, den: sampleRate } };
  const container = new Container("hls", `${folder}/index.m3u8`, [track], segmentOptions(folder));
  const length = sound.samplesPerPacket;
  // Repeats the sound's packets until the whole length is filled, while the time runs on: with 100
  // packets, packet 100 is packet 0 again, but begins at sample 100 * length.
  for (let packet = 0; packet * length < adaptiveSeconds * sampleRate; packet++) {
    container.write(0, sound.packets[packet % sound.packets.length]!, packet * length, length);
  }
  container.finish();
}
