/*
 * Has FFmpeg's MP4 writer produce the opening boxes for the given tracks and collects them in
 * memory. No samples pass through it: the fragments are written apart from it, and have to use the
 * same track order and timescales.
 */
import { type CodecParameters, Dictionary, FFmpegError, FormatContext, IOContext, Rational } from "node-av/lib";

export type HeaderTrack = { parameters: CodecParameters; timescale: number; codecTag: string | null };

/** The part of an MP4 that comes before all fragments. Tracks are numbered from 1. */
export async function writeFilmHeader(tracks: readonly HeaderTrack[]): Promise<Uint8Array> {
  const parts: Buffer[] = [];
  const output = new IOContext();
  output.allocContextWithCallbacks(
    65536,
    1,
    null,
    (piece) => {
      // Copied, so that later writes to FFmpeg's buffer can't change what was collected.
      parts.push(Buffer.from(piece));
      return piece.length;
    },
    null,
  );
  const context = new FormatContext();
  try {
    FFmpegError.throwIfError(context.allocOutputContext2(null, "mp4", null), "mp4 writer");
    for (const { parameters, timescale, codecTag } of tracks) {
      const stream = context.newStream();
      FFmpegError.throwIfError(parameters.copy(stream.codecpar), "codec parameters");
      // The copied parameters bring along the tag of the source container, which may not fit an
      // MP4. With 0 the writer chooses one itself.
      stream.codecpar.codecTag = codecTag ?? 0;
      stream.timeBase = new Rational(1, timescale);
    }
    context.pb = output;
    // `empty_moov` lets the header be written before there are any samples.
    const options = Dictionary.fromObject({
      movflags: "empty_moov+default_base_moof+frag_custom",
      use_editlist: 0,
      video_track_timescale: videoTimescale,
    });
    FFmpegError.throwIfError(await context.writeHeader(options), "mp4 header");
    await context.flush();
    return Buffer.concat(parts);
  } finally {
    // Detached first, because `output` is freed by its own call below.
    context.pb = null;
    context.freeContext();
    output.freeContext();
  }
}

/** In a second, for every picture track. */
export const videoTimescale = 90_000;
