export type Orientation = "portrait" | "landscape" | "all";

export interface WindowControls {
  /** False when the browser refuses, as it does without a tap. */
  setFullscreen(on: boolean): Promise<boolean>;
  setOrientation(orientation: Orientation): Promise<void>;
  setWakelock(on: boolean): Promise<void>;
  /** 0 to 1; null gives the brightness back to the system. */
  setBrightness(value: number | null): void;
  readonly brightness: number;
  /** Holds back the first frame until released; calls count. */
  holdFirstFrame(): () => void;
}
