/*
 * Writes a film with the pictures setting the pace. After each picture, sound and captions are
 * brought up to the same moment, which keeps the tracks close together in the file. On an error
 * the container is abandoned and the error passed on.
 */
import type { CodecParameters, Packet } from "node-av";
import { Container, type Track } from "./container.ts";
import { frameRate } from "./frame_look.ts";
import { type Sound, sampleRate } from "./music.ts";

/** Pictures in order, one packet a frame. */
export type Pictures = AsyncGenerator<{ packet: Packet; parameters: CodecParameters }>;
export type SoundTrack = Omit<Track, "parameters" | "timeBase"> & { sound: Sound };
/** Something shown for a while; times in milliseconds. */
export type CaptionTrack = Track & { captions: { packet: Packet; from: number; duration: number }[] };

type FilmTracks = { pictures: Pictures; sounds: SoundTrack[]; captions?: CaptionTrack[] };

/** Puts pictures, sound (repeated for as long as the pictures last) and captions into one file. */
export async function writeFilm(
  path: string,
  format: string,
  { pictures, sounds, captions = [] }: FilmTracks,
  pause: () => Promise<void>,
  options: Record<string, string> = {},
): Promise<void> {
  // Opened at the first picture, which brings the codec parameters; without pictures no file is
  // made.
  let container: Container | null = null;
  // Packets written so far, by sound track; `told` does the same for captions.
  const heard = sounds.map(() => 0);
  const told = captions.map(() => 0);
  let frame = 0;
  try {
    for await (const { packet, parameters } of pictures) {
      container ??= new Container(
        format,
        path,
        [
          { parameters, timeBase: { num: 1, den: frameRate }, isDefault: true },
          ...sounds.map(({ sound, ...about }) => ({
            ...about,
            parameters: sound.parameters,
            timeBase: { num: 1, den: sampleRate },
          })),
          ...captions,
        ],
        options,
      );
      container.write(0, packet, frame++, 1);
      // The end of the picture just written, as `frame` has already moved on.
      const now = frame / frameRate;
      for (const [index, { sound }] of sounds.entries()) {
        const length = sound.samplesPerPacket;
        // At 48,000 samples a second and 1,024 a packet, the first picture at 24 a second takes
        // packets 0 and 1; packet 2 begins at 0.0427 and waits.
        for (let next = heard[index]!; (next * length) / sampleRate < now; next = ++heard[index]!) {
          container.write(1 + index, sound.packets[next % sound.packets.length]!, next * length, length);
        }
      }
      for (const [index, track] of captions.entries()) {
        // Captions must be sorted by `from`, as a later one holds back those behind it. Those that
        // begin after the last picture ends are left out.
        for (let caption = track.captions[told[index]!]; caption && caption.from <= now * 1000; ) {
          container.write(1 + sounds.length + index, caption.packet, caption.from, caption.duration);
          caption = track.captions[++told[index]!];
        }
      }
      // Once for every second of film, the caller gets a chance to hold up the work.
      if (frame % frameRate === 0) await pause();
    }
    container?.finish();
  } catch (error) {
    container?.abandon();
    throw error;
  }
}
