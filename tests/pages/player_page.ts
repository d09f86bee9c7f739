import { render } from "preact";
import { VideoController } from "../../src/page_player/engines/video_controller.ts";
import { type Platform, setPlatform } from "../../src/platform/index.ts";
import { defaultBuffering } from "../../src/player_kit/sources/buffering.ts";
import { openOwnPlatform } from "./own_platform.ts";

/** Playback calls in the order in which they crossed the channel, without questions for the position. */
export const calls: string[] = [];

export async function connect(): Promise<void> {
  const platform = await openOwnPlatform();
  const channel: Platform["channel"] = (name) => {
    const real = platform.channel(name);
    return {
      ...real,
      invoke(method, ...args) {
        if (!/position/i.test(method)) calls.push(method);
        return real.invoke(method, ...args);
      },
    };
  };
  setPlatform({ ...platform, channel });
}

/** A place for a player, and what is seen and heard there. */
export class Stage {
  readonly place = document.createElement("div");
  #frames = 0;

  constructor() {
    this.place.style.cssText = "position: fixed; inset: 0; z-index: 9999; background: black";
    document.body.append(this.place);
  }

  get video(): HTMLVideoElement {
    return this.place.querySelector("video")!;
  }

  /** Once the picture is there. */
  countFrames(): void {
    const count = () => {
      this.#frames++;
      this.video?.requestVideoFrameCallback(count);
    };
    this.video.requestVideoFrameCallback(count);
  }

  /** An element that fails can't be listened to, and may do so after its address was renewed. */
  async filled(): Promise<void> {
    while (this.video.readyState < HTMLMediaElement.HAVE_FUTURE_DATA) {
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  }

  /** What is seen and heard from now on: new pictures, loudness, and the middle of the tones in Hz. */
  async perceive(seconds: number): Promise<{ frames: number; loudness: number; pitch: number }> {
    const context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 4096 });
    const stream = (this.video as HTMLVideoElement & { captureStream(): MediaStream }).captureStream();
    context.createMediaStreamSource(stream).connect(analyser);
    const [before, until] = [this.#frames, performance.now() + seconds * 1000];
    const levels = new Uint8Array(analyser.frequencyBinCount);
    const width = context.sampleRate / analyser.fftSize;
    let [loudness, weighted] = [0, 0];
    while (performance.now() < until) {
      await new Promise((resolve) => setTimeout(resolve, 50));
      analyser.getByteFrequencyData(levels);
      for (const [bin, level] of levels.entries()) {
        loudness += level;
        weighted += level * bin * width;
      }
    }
    await context.close();
    return { frames: this.#frames - before, loudness, pitch: Math.round(weighted / (loudness || 1)) };
  }

  clear(): void {
    render(null, this.place);
    this.place.remove();
  }
}

/** One controller of an engine, with its picture on the page. */
export class Playing extends Stage {
  readonly controller = new VideoController(defaultBuffering);
  readonly events: string[] = [];

  constructor() {
    super();
    this.controller.onEvent(({ eventType }) => this.events.push(eventType));
  }

  /** An address or a path. */
  async load(
    source: string,
    { headers = {}, formatHint = null, initialPosition = null }: SourceOptions = {},
  ): Promise<void> {
    const { controller } = this;
    const ready = source.startsWith("/")
      ? controller.setFileDataSource(source)
      : controller.setNetworkDataSource(source, {
          headers: new Map(Object.entries(headers)),
          formatHint,
          initialPosition,
        });
    await ready;
    render(controller.platform.buildView(controller.textureId!), this.place);
    this.countFrames();
  }

  async end(): Promise<void> {
    await this.controller.dispose();
    this.clear();
  }
}

type SourceOptions = {
  headers?: Record<string, string>;
  formatHint?: "hls" | "dash" | null;
  initialPosition?: number | null;
};
