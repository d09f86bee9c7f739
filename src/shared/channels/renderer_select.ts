/** How the window's graphics are drawn. */
export const rendererNames = ["hardware", "software"] as const;
export type RendererName = (typeof rendererNames)[number];

export const frameMetrics = [
  "frames",
  "rasterP50Us",
  "rasterP90Us",
  "buildP90Us",
  "slowPermille",
  "refreshHz",
] as const;
export type FrameMetrics = Readonly<Partial<Record<(typeof frameMetrics)[number], number>>>;

export type RendererStatus = {
  renderer: RendererName;
  reason: "override" | "default";
  override: RendererName | null;
  pinned: null;
  trial: null;
  trialReason: null;
  graphicsKb: Readonly<Record<string, number>>;
  failedStarts: Readonly<Record<string, number>>;
  budgetKb: null;
  hardwareBackend: null;
  /** The last measurements of each renderer. */
  frames: Readonly<Partial<Record<RendererName, FrameMetrics>>>;
};

export type RendererCalls = {
  /** Null when the window isn't the application's own. */
  status: { args: null; result: RendererStatus | null };
  /** Applies to the next window; null leaves it to the host. */
  setOverride: { args: { renderer: RendererName | null }; result: null };
  frames: { args: FrameMetrics; result: null };
};

export type RendererPageCalls = {
  refreshHz: { args: null; result: number };
};
