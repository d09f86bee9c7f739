import { AV_CODEC_ID_H264, AV_CODEC_ID_HEVC, AVMEDIA_TYPE_VIDEO } from "node-av/constants";
import type { Packet, Stream } from "node-av/lib";
import { lookAtH264, withUnitLengths } from "./nal_units.ts";
import { heldBackMs, NotCopyable, type OutputOptions, type TrackOutput } from "./track_output.ts";

/** Passes the packets of a track on as they are. */
export class CopiedTrack implements TrackOutput {
  readonly #options: OutputOptions;
  readonly #isVideo: boolean;
  readonly #isH264: boolean;
  /** Start codes instead of lengths. */
  readonly #hasCodes: boolean;
  readonly #lengthBytes: number;
  /** In which packets tell how long they show. */
  readonly #unitMs: number;
  #latestMs: number;

  constructor(stream: Stream, options: OutputOptions) {
    this.#options = options;
    this.#latestMs = options.fromMs;
    this.#unitMs = (stream.timeBase.num * 1000) / stream.timeBase.den;
    const { codecType, codecId, extradata } = stream.codecpar;
    this.#isVideo = codecType === AVMEDIA_TYPE_VIDEO;
    this.#isH264 = codecId === AV_CODEC_ID_H264;
    this.#hasCodes = (this.#isH264 || codecId === AV_CODEC_ID_HEVC) && extradata?.[0] !== 1;
    this.#lengthBytes = this.#hasCodes ? 4 : ((extradata?.[4] ?? 3) & 3) + 1;
  }

  push(packet: Packet): void {
    const { clock, fromMs, timescale, emit } = this.#options;
    const timeMs = clock(packet.pts) ?? (this.#isVideo ? null : clock(packet.dts));
    // In what order pictures show is then known only once they are decoded
    if (timeMs === null && this.#isVideo) throw new NotCopyable();
    if (timeMs === null || timeMs < 0 || packet.data === null) return;
    const durationMs = Number(packet.duration) * this.#unitMs;
    if (!this.#isVideo && timeMs + durationMs <= fromMs) return;
    const data = this.#hasCodes ? withUnitLengths(packet.data) : Buffer.from(packet.data);
    if (this.#isH264) {
      const picture = lookAtH264(data, this.#lengthBytes);
      // Players begin only at pictures that nothing before them is needed for. Many discs have one, at their start
      if (packet.isKeyframe && !picture.standsAlone) throw new NotCopyable();
      // On the way to the wanted place, what no other picture needs would only be decoded in vain
      if (timeMs < fromMs && !picture.isNeeded) return;
    }
    this.#latestMs = Math.max(this.#latestMs, timeMs);
    emit({
      time: Math.round((timeMs * timescale) / 1000),
      duration: Math.round((durationMs * timescale) / 1000),
      key: packet.isKeyframe,
      data,
    });
  }

  /** A player waits for sound that is missing. Where there is none, silence has to be made. */
  passed(timeMs: number): void {
    if (timeMs - this.#latestMs > 2 * heldBackMs) throw new NotCopyable();
  }

  finish(): void {}

  close(): void {}
}
