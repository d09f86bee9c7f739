export type Orientation = "portrait" | "landscape" | "all";

/** Durations in microseconds. */
export interface FrameTiming {
  /** Inside the application's own frame callbacks. */
  readonly buildUs: number;
  /** From there until the picture is painted. */
  readonly rasterUs: number;
}

export interface WindowControls {
  /** False when the browser refuses, as it does without a tap. */
  setFullscreen(on: boolean): Promise<boolean>;
  setOrientation(orientation: Orientation): Promise<void>;
  setWakelock(on: boolean): Promise<void>;
  /** 0 to 1; null gives the brightness back to the system. */
  setBrightness(value: number | null): void;
  readonly brightness: number;
  /** Hears how long the frames took, in batches, until the answered function is called. */
  onFrameTimings(listener: (frames: readonly FrameTiming[]) => void): () => void;
  /** Holds back the first frame until released; calls count. */
  holdFirstFrame(): () => void;
}
