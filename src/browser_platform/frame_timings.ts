import type { FrameTiming } from "../platform/window.ts";

const batchSize = 30;

/**
 * Measures each frame from its first callback to its last, and from there to the first task after the paint.
 * A callback that is asked for early in a frame runs before the application's, one asked for after the paint runs
 * after them.
 */
export function measureFrames(listener: (frames: readonly FrameTiming[]) => void): () => void {
  const afterPaint = new MessageChannel();
  let batch: FrameTiming[] = [];
  let startedAt = 0;
  let builtAt = 0;
  let running = true;

  const first = () => {
    if (!running) return;
    startedAt = performance.now();
    requestAnimationFrame(first);
  };
  const last = () => {
    builtAt = performance.now();
    afterPaint.port2.postMessage(null);
  };
  afterPaint.port1.onmessage = () => {
    if (!running) return;
    const now = performance.now();
    batch.push({
      buildUs: Math.round(Math.max(0, builtAt - startedAt) * 1000),
      rasterUs: Math.round((now - builtAt) * 1000),
    });
    if (batch.length >= batchSize) {
      listener(batch);
      batch = [];
    }
    requestAnimationFrame(last);
  };
  requestAnimationFrame(first);
  requestAnimationFrame(last);
  return () => {
    running = false;
    afterPaint.port1.close();
  };
}

const measuredFrames = 30;

/** Frames per second that the display shows; 60 when the page isn't shown and so has none. */
export function measureRefreshRate(): Promise<number> {
  return new Promise((resolve) => {
    const gaps: number[] = [];
    let previous: number | null = null;
    const giveUp = setTimeout(() => resolve(60), 3000);
    const frame = (now: number) => {
      if (previous !== null) gaps.push(now - previous);
      previous = now;
      if (gaps.length < measuredFrames) return requestAnimationFrame(frame);
      clearTimeout(giveUp);
      const middle = gaps.sort((a, b) => a - b)[measuredFrames / 2]!;
      resolve(middle > 0 ? Math.round(1000 / middle) : 60);
    };
    requestAnimationFrame(frame);
  });
}
