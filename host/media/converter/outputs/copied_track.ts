import type { Packet, Stream } from "node-av/lib";
import type { MediaInput } from "../media_input.ts";
import { type CutterOptions, SegmentCutter } from "./segment_cutter.ts";
import type { TrackOutput } from "./track_output.ts";

/** Passes the packets of a track on as they are. */
export class CopiedTrack implements TrackOutput {
  readonly #input: MediaInput;
  readonly #stream: Stream;
  readonly #timescale: number;
  readonly #cutter: SegmentCutter;

  constructor(input: MediaInput, stream: Stream, cutting: CutterOptions) {
    this.#input = input;
    this.#stream = stream;
    this.#timescale = cutting.timescale;
    this.#cutter = new SegmentCutter(cutting);
  }

  get next(): number {
    return this.#cutter.next;
  }

  push(packet: Packet): void {
    const timeMs = this.#input.timeOf(packet.pts, this.#stream) ?? this.#input.timeOf(packet.dts, this.#stream);
    if (timeMs === null || packet.data === null) return;
    const { num, den } = this.#stream.timeBase;
    this.#cutter.add({
      time: Math.round((timeMs * this.#timescale) / 1000),
      duration: Math.round((Number(packet.duration) * num * this.#timescale) / den),
      key: packet.isKeyframe,
      data: Buffer.from(packet.data),
    });
  }

  passed(timeMs: number): void {
    this.#cutter.passed(timeMs);
  }

  finish(): void {
    this.#cutter.finish();
  }

  close(): void {}
}
