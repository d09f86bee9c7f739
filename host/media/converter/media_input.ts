import { createHash } from "node:crypto";
import { setImmediate } from "node:timers/promises";
import {
  AV_NOPTS_VALUE,
  AVDISCARD_ALL,
  AVDISCARD_DEFAULT,
  AVERROR_EOF,
  AVMEDIA_TYPE_AUDIO,
  AVMEDIA_TYPE_VIDEO,
  AVSEEK_FLAG_BACKWARD,
  AVSEEK_FLAG_BYTE,
} from "node-av/constants";
import { Dictionary, FFmpegError, FormatContext, Packet, type Stream } from "node-av/lib";
import { MediaFault } from "../media_fault.ts";
import type { MediaAddress } from "./messages.ts";

/** Containers that hold their media themselves. Playlists among them could name any address. */
const selfContained = [
  "matroska,webm,mov,mp4,m4a,3gp,3g2,mj2,avi,mpegts,mpeg,mpegvideo,flv,asf,ogg,wav,w64,aiff,caf,mp3,aac,ac3,eac3",
  "dts,dtshd,truehd,flac,ape,wv,tta,rm,ivf,h264,hevc,m4v,nut,dv,mxf",
].join(",");

/** What they name is asked for by the host, as for the player in the page. */
const playlists = `hls,dash,webvtt,${selfContained}`;

/** Segments may be called whatever they like. */
const anyName = { allowed_extensions: "ALL", allowed_segment_extensions: "ALL", extension_picky: 0 };

/** Other calls may come while a medium is read. */
const longestTurnMs = 5;

export type Clock = (timestamp: bigint) => number | null;

/** An opened medium, read packet by packet. Times are milliseconds from the start of the medium. */
export class MediaInput {
  readonly context: FormatContext;
  readonly #packet = new Packet();
  #closed = false;
  /** When others last had their turn. */
  #pausedAt = 0;
  /** How many packets without a time there were. */
  #untimed = 0;
  /** The next packet has been read already. */
  #isAhead = false;
  /** The time that counts as its beginning. */
  startMs: number;
  /** Of a medium without a length: what its first packet is known by. */
  beginning: string | null = null;

  private constructor(context: FormatContext) {
    this.context = context;
    this.#packet.alloc();
    this.startMs = context.startTime === AV_NOPTS_VALUE ? 0 : Number(context.startTime) / 1000;
  }

  static open({ url, through }: MediaAddress): Promise<MediaInput> {
    if (through === null) return MediaInput.#open(url, "http,tcp", selfContained, {});
    const access = { http_proxy: through.proxy, headers: `${through.header}\r\n`, ...anyName };
    return MediaInput.#open(url, "http,tcp,crypto,data", playlists, access);
  }

  static openFile(path: string): Promise<MediaInput> {
    return MediaInput.#open(`file:${path}`, "file", selfContained, {});
  }

  static async #open(
    url: string,
    protocols: string,
    formats: string,
    access: Record<string, string | number>,
  ): Promise<MediaInput> {
    const context = new FormatContext();
    context.allocContext();
    const options = Dictionary.fromObject({
      protocol_whitelist: protocols,
      format_whitelist: formats,
      ...access,
      probesize: 4_000_000,
      analyzeduration: 3_000_000,
    });
    let result = await context.openInput(url, null, options);
    if (result >= 0) result = await context.findStreamInfo(null);
    if (result < 0) {
      await context.closeInput();
      throw new MediaFault("damaged", FFmpegError.strerror(result));
    }
    return new MediaInput(context);
  }

  get streams(): Stream[] {
    return this.context.streams;
  }

  get format(): string {
    return this.context.iformat?.name ?? "";
  }

  /** 0 when unknown. */
  get durationMs(): number {
    const whole = Math.max(0, Math.round(Number(this.context.duration) / 1000));
    // A subtitle that never ends can make a film last for weeks: then pictures and sound know better
    const tagged = this.streams
      .filter(({ codecpar }) => codecpar.codecType === AVMEDIA_TYPE_VIDEO || codecpar.codecType === AVMEDIA_TYPE_AUDIO)
      .map((stream) => /^(\d+):(\d+):([\d.]+)$/.exec(stream.metadata?.get("DURATION") ?? ""))
      .map((tag) => (tag === null ? 0 : (Number(tag[1]) * 3600 + Number(tag[2]) * 60 + Number(tag[3])) * 1000));
    const longest = Math.round(Math.max(0, ...tagged));
    return longest > 0 ? Math.min(whole, longest) : whole;
  }

  /** Milliseconds from the start of the medium, with their fraction; null for a packet without a time. */
  timeOf(timestamp: bigint, stream: Stream): number | null {
    return this.clockOf(stream)(timestamp);
  }

  /** The same for one stream. It outlasts the input. */
  clockOf(stream: Stream): Clock {
    const { num, den } = stream.timeBase;
    const { startMs } = this;
    return (timestamp) => (timestamp === AV_NOPTS_VALUE ? null : (Number(timestamp) * num * 1000) / den - startMs);
  }

  /** Reads only these streams from now on; containers with an index then skip the rest. */
  keepOnly(streams: readonly Stream[]): void {
    const kept = new Set(streams.map((stream) => stream.index));
    for (const stream of this.streams) stream.discard = kept.has(stream.index) ? AVDISCARD_DEFAULT : AVDISCARD_ALL;
  }

  /**
   * To be called before anything is read of a medium without a length. When it began otherwise before, it is a broadcast,
   * whose present counts as the wanted place.
   */
  async lookAtBeginning(before: string | null = null, placeMs = 0): Promise<string> {
    const packet = await this.read();
    const hash = createHash("sha256").update(`${packet?.pts}`);
    this.beginning = hash.update(packet?.data ?? "").digest("base64");
    // It stays the next one
    this.#isAhead = packet !== null;
    if (packet !== null && before !== null && before !== this.beginning) {
      const time = packet.dts === AV_NOPTS_VALUE ? packet.pts : packet.dts;
      this.startMs += (this.timeOf(time, this.streams[packet.streamIndex]!) ?? 0) - placeMs;
    }
    return this.beginning;
  }

  /** Goes to the last key frame at or before the time. */
  async seek(stream: Stream, timeMs: number): Promise<void> {
    this.#isAhead = false;
    // The search for a time passes over the first key frame
    if (timeMs === 0 && this.format.startsWith("mpeg")) {
      if ((await this.context.seekFrame(-1, 0n, AVSEEK_FLAG_BYTE)) >= 0) return;
    }
    const { num, den } = stream.timeBase;
    const timestamp = BigInt(Math.round(((timeMs + this.startMs) * den) / (num * 1000)));
    const result = await this.context.seekFrame(stream.index, timestamp, AVSEEK_FLAG_BACKWARD);
    if (result < 0) throw new MediaFault("damaged", `seek: ${FFmpegError.strerror(result)}`);
  }

  /**
   * The next packet, valid until the next call; null at the end. Most are there already, so that handing each to another
   * thread and back would take longer than reading them.
   */
  async read(): Promise<Packet | null> {
    if (this.#isAhead) {
      this.#isAhead = false;
      return this.#packet;
    }
    if (performance.now() - this.#pausedAt > longestTurnMs) {
      await setImmediate();
      this.#pausedAt = performance.now();
    }
    this.#packet.unref();
    const result = this.context.readFrameSync(this.#packet);
    if (result >= 0) {
      this.#giveTime(this.#packet);
      return this.#packet;
    }
    // Some readers take a broken connection for the end
    if (result === AVERROR_EOF) return null;
    throw new MediaFault("damaged", FFmpegError.strerror(result));
  }

  /** Bare streams tell no times: one picture follows the other. */
  #giveTime(packet: Packet): void {
    if (packet.dts !== AV_NOPTS_VALUE || packet.pts !== AV_NOPTS_VALUE) return;
    const { timeBase, avgFrameRate } = this.streams[packet.streamIndex]!;
    const units = (timeBase.den * avgFrameRate.den) / (timeBase.num * avgFrameRate.num);
    if (Number.isFinite(units)) packet.dts = BigInt(Math.round(this.#untimed++ * units));
  }

  async close(): Promise<void> {
    if (this.#closed) return;
    this.#closed = true;
    this.#packet.free();
    await this.context.closeInput();
  }
}
