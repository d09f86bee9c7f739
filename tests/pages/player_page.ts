import { render } from "preact";
import { createHostServices } from "../../src/platform/host_client/index.ts";
import { createRelayTransport } from "../../src/platform/host_client/relay_transport.ts";
import { type Platform, setPlatform } from "../../src/platform/index.ts";
import { connectToHost } from "../../src/platform/page/connection.ts";
import { createMediaServiceClient } from "../../src/platform/page/media_engine/index.ts";
import { pageKeyHeaders } from "../../src/platform/page/page_key.ts";
import { addPlayerChannel } from "../../src/platform/page/player/player_channel.ts";
import { defaultBuffering, VideoController } from "../../src/player/index.ts";

/** Playback calls in the order in which they crossed the channel, without questions for the position. */
export const calls: string[] = [];

export async function connect(): Promise<void> {
  const { peer } = await connectToHost({ onFault: console.error, onCore: () => {} });
  const services = await createHostServices(
    { peer, onCore: () => {} },
    createRelayTransport(location.origin, pageKeyHeaders()),
  );
  const { mediaVolume: volume } = services;
  const videoSurfaces = addPlayerChannel({ channels: services, service: createMediaServiceClient(peer), volume });
  const channel: Platform["channel"] = (name) => {
    const real = services.channel(name);
    return {
      ...real,
      invoke(method, args, signal) {
        if (!/position/i.test(method)) calls.push(method);
        return real.invoke(method, args, signal);
      },
    };
  };
  setPlatform({ ...services, channel, videoSurfaces } as Partial<Platform> as Platform);
}

/** One controller with its picture on the page. */
export class Playing {
  readonly controller = new VideoController(defaultBuffering);
  readonly events: string[] = [];
  readonly #place = document.createElement("div");
  #frames = 0;

  constructor() {
    this.controller.onEvent(({ eventType }) => this.events.push(eventType));
    this.#place.style.cssText = "position: fixed; inset: 0; z-index: 9999; background: black";
    document.body.append(this.#place);
  }

  get video(): HTMLVideoElement {
    return this.#place.querySelector("video")!;
  }

  /** An address or a path. */
  async load(source: string, { headers = {}, formatHint = null }: SourceOptions = {}): Promise<void> {
    const { controller } = this;
    const ready = source.startsWith("/")
      ? controller.setFileDataSource(source)
      : controller.setNetworkDataSource(source, { headers: new Map(Object.entries(headers)), formatHint });
    await ready;
    render(controller.platform.buildView(controller.textureId!), this.#place);
    const count = () => {
      this.#frames++;
      this.video?.requestVideoFrameCallback(count);
    };
    this.video.requestVideoFrameCallback(count);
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

  async end(): Promise<void> {
    await this.controller.dispose();
    render(null, this.#place);
    this.#place.remove();
  }
}

type SourceOptions = { headers?: Record<string, string>; formatHint?: "hls" | "dash" | null };
