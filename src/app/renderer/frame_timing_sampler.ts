/*
 * Collects frame timings during one window after the start and reports a summary of them at most
 * once. The constructor arms the start delay, its end opens the window, and the window closes when
 * its time runs out or enough frames have come. Both ways end in `#finish`, which shuts off the
 * other before it reports.
 */
import { channelNames, type FrameTiming, platform } from "../../platform/index.ts";
import type { FrameMetrics } from "../../shared/channels/renderer_select.ts";

const startDelayMs = 10_000;
const windowMs = 180_000;
const frameLimit = 600;
const minimumFrames = 60;

interface SamplerServices {
  onFrameTimings(listener: (frames: readonly FrameTiming[]) => void): () => void;
  readRefreshRate(): Promise<number>;
  reportFrameMetrics(metrics: FrameMetrics): Promise<void>;
}

/** Measures once, after the start has calmed down, how smoothly the application draws. */
export class FrameTimingSampler {
  readonly #services: SamplerServices;
  readonly #frames: FrameTiming[] = [];
  /**
   * First the start delay, then the window; clearing this one handle stops whichever is pending.
   */
  #timer: ReturnType<typeof setTimeout>;
  #stopListening = () => {};

  constructor(services: SamplerServices = ownServices()) {
    this.#services = services;
    this.#timer = setTimeout(() => this.#begin(), startDelayMs);
  }

  dispose(): void {
    clearTimeout(this.#timer);
    this.#stopListening();
  }

  #begin(): void {
    this.#timer = setTimeout(() => void this.#finish(), windowMs);
    this.#stopListening = this.#services.onFrameTimings((frames) => {
      this.#frames.push(...frames);
      // Batches are kept whole, so the total may pass the limit: 590 frames and then 20 give 610.
      if (this.#frames.length >= frameLimit) void this.#finish();
    });
  }

  async #finish(): Promise<void> {
    // Must come before the first await, or the timer or another batch could start a second report
    // meanwhile.
    this.dispose();
    if (this.#frames.length < minimumFrames) return;
    try {
      const refreshHz = await this.#services.readRefreshRate();
      await this.#services.reportFrameMetrics(metricsOf(this.#frames, refreshHz));
    } catch {
      // Nobody waits for the figures.
    }
  }
}

export function metricsOf(frames: readonly FrameTiming[], measuredHz: number): FrameMetrics {
  // Zero means an unknown rate; `ownServices` also gives it when the call fails.
  const refreshHz = measuredHz > 0 ? measuredHz : 60;
  const budgetUs = 1_000_000 / refreshHz;
  const raster = frames.map(({ rasterUs }) => rasterUs).sort((a, b) => a - b);
  const build = frames.map(({ buildUs }) => buildUs).sort((a, b) => a - b);
  const slow = raster.filter((time) => time > budgetUs).length;
  return {
    frames: frames.length,
    rasterP50Us: quantile(raster, 0.5),
    rasterP90Us: quantile(raster, 0.9),
    buildP90Us: quantile(build, 0.9),
    slowPermille: frames.length === 0 ? 0 : Math.round((slow * 1000) / frames.length),
    refreshHz,
  };
}

/**
 * Needs ascending input and doesn't interpolate: ten values and 0.5 give index 5, the sixth
 * smallest. An empty list leads to index -1, and so to 0.
 */
function quantile(sorted: readonly number[], part: number): number {
  return sorted[Math.min(Math.floor(sorted.length * part), sorted.length - 1)] ?? 0;
}

function ownServices(): SamplerServices {
  const channel = platform().channel(channelNames.rendererSelect);
  return {
    onFrameTimings: platform().window.onFrameTimings,
    readRefreshRate: () => channel.invoke("refreshHz").catch(() => 0),
    reportFrameMetrics: (metrics) => channel.invoke("frames", metrics),
  };
}
