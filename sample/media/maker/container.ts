/*
 * Wraps the FFmpeg muxer for writing one film or stream. The constructor declares the tracks and
 * writes the header, `write` adds packets by track index, and `finish` writes the trailer and
 * frees the context. After a failure `abandon` frees it without a trailer. The two helpers at the
 * end prepare packets and codec parameters for it.
 */
import {
  AV_CODEC_ID_NONE,
  AV_DISPOSITION_DEFAULT,
  AV_PKT_FLAG_KEY,
  CodecParameters,
  Dictionary,
  type Encoder,
  FFmpegError,
  FormatContext,
  type IRational,
  Packet,
  type Stream,
} from "node-av";

export type Track = {
  parameters: CodecParameters;
  timeBase: IRational;
  language?: string;
  title?: string;
  isDefault?: boolean;
};

/** One media file being written. Packets may come in any order between tracks as long as each track's own are in order. */
export class Container {
  #context = new FormatContext();
  #tracks: { stream: Stream; timeBase: IRational }[] = [];
  /**
   * The HLS muxer opens its playlist and segments itself, so there is no output here to open or
   * close.
   */
  #hasOwnFile: boolean;

  constructor(format: string, path: string, tracks: Track[], options: Record<string, string> = {}) {
    this.#context.allocContext();
    FFmpegError.throwIfError(this.#context.allocOutputContext2(null, format, path), `open ${path}`);
    for (const track of tracks) {
      const stream = this.#context.newStream(null);
      FFmpegError.throwIfError(track.parameters.copy(stream.codecpar), "copy codec parameters");
      // Cleared so that the muxer picks the tag that suits its own format.
      stream.codecpar.codecTag = AV_CODEC_ID_NONE;
      // Only a proposal: writing the header may replace it, so `#tracks` keeps the caller's time
      // base for `write` to convert from.
      stream.timeBase = track.timeBase as Stream["timeBase"];
      const about: Record<string, string> = {};
      if (track.language) about.language = track.language;
      if (track.title) about.title = track.title;
      stream.metadata = Dictionary.fromObject(about);
      if (track.isDefault) stream.disposition = AV_DISPOSITION_DEFAULT;
      this.#tracks.push({ stream, timeBase: track.timeBase });
    }
    this.#hasOwnFile = format !== "hls";
    if (this.#hasOwnFile) FFmpegError.throwIfError(this.#context.openOutputSync(), `create ${path}`);
    FFmpegError.throwIfError(this.#context.writeHeaderSync(Dictionary.fromObject(options)), "write header");
  }

  /** Times are in the track's own time base. The packet stays the caller's. */
  write(track: number, source: Packet, time: number, duration: number): void {
    // The clone takes the new index and times, so the same source packet can be written again
    // later, as repeated sound is.
    const packet = source.clone();
    if (!packet) throw new Error("no memory for a packet");
    const { stream, timeBase } = this.#tracks[track]!;
    packet.streamIndex = track;
    packet.pts = BigInt(time);
    // Decoding and showing times are equal, so pictures must come without reordered frames.
    packet.dts = BigInt(time);
    packet.duration = BigInt(duration);
    // If the muxer settled on 1/12288, frame 12 at 1/24 becomes 6144.
    packet.rescaleTs(timeBase, stream.timeBase);
    FFmpegError.throwIfError(this.#context.interleavedWriteFrameSync(packet), "write packet");
    packet.free();
  }

  /**
   * If the trailer fails this throws before anything is freed, and the caller has to call
   * `abandon`, as `writeFilm` does.
   */
  finish(): void {
    FFmpegError.throwIfError(this.#context.writeTrailerSync(), "write trailer");
    this.abandon();
  }

  abandon(): void {
    if (this.#hasOwnFile) this.#context.closeOutputSync();
    this.#context.freeContext();
  }
}

/**
 * Marked as a key packet, since it needs no earlier one to be read.
 */
export function packetOf(data: Buffer): Packet {
  const packet = new Packet();
  packet.alloc();
  packet.data = data;
  packet.flags = AV_PKT_FLAG_KEY;
  return packet;
}

/**
 * The encoder must already have its context, or this throws.
 */
export function parametersOf(encoder: Encoder): CodecParameters {
  const context = encoder.getCodecContext();
  if (!context) throw new Error("the encoder has no context yet");
  const parameters = new CodecParameters();
  parameters.alloc();
  FFmpegError.throwIfError(parameters.fromContext(context), "codec parameters");
  return parameters;
}
