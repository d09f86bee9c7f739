import type { ByteReader } from "../byte_reader.ts";
import type { FilmPiece } from "../converter/messages.ts";
import { keyFrameTimes } from "../matroska/key_frames.ts";
import { MediaFault } from "../media_fault.ts";
import type { MediaInfo } from "../media_info.ts";
import { treatmentsFor } from "./browser_support.ts";
import type { Playback } from "./playback.ts";

/** A film in pieces that can be asked for in any order. Each begins with a key frame. */
export type FilmPieces = {
  media: MediaInfo;
  /** Where each piece begins. The first does so at 0. */
  startsMs: readonly number[];
  durationMs: number;
  piece(index: number): Promise<FilmPiece>;
};

const shortestMs = 6000;
/** Without an index, key frames are found when a piece is read: so much lies between them at most, as a rule. */
const usualMs = 10_000;
const shortestLastMs = 1000;

export type CutOptions = {
  /** Codecs that may be passed on as they are. */
  canPlay: readonly string[];
  /** A file of subtitles to be drawn into the pictures, which are encoded for it. */
  burntIn?: string | undefined;
};

export async function cutFilm(
  playback: Playback,
  read: ByteReader,
  { canPlay, burntIn }: CutOptions,
): Promise<FilmPieces> {
  const media = await playback.open();
  const { durationMs } = media;
  if (durationMs === 0) throw new MediaFault("unsupported", "no length");
  const index = media.container === "matroska" ? await keyFrameTimes(read).catch(() => []) : [];
  const startsMs = index.length > 1 ? startsAtKeyFrames(index, durationMs) : evenStarts(durationMs);
  const treatments = treatmentsFor(media, canPlay);
  if (burntIn && treatments.video !== null) Object.assign(treatments, { video: "encode", burntIn });
  const audioIndex = Math.max(
    0,
    media.audio.findIndex((track) => track.default),
  );
  return {
    media,
    startsMs,
    durationMs,
    piece: (at) => {
      const [fromMs = 0, toMs = Number.POSITIVE_INFINITY] = startsMs.slice(at, at + 2);
      return playback.call("piece", { fromMs, toMs, audioIndex, treatments });
    },
  };
}

function startsAtKeyFrames(times: readonly number[], durationMs: number): number[] {
  const starts = [0];
  for (const time of times) {
    if (time - starts.at(-1)! >= shortestMs && durationMs - time >= shortestLastMs) starts.push(time);
  }
  return starts;
}

function evenStarts(durationMs: number): number[] {
  return Array.from(
    { length: Math.max(1, Math.ceil((durationMs - shortestLastMs) / usualMs)) },
    (_, index) => index * usualMs,
  );
}
