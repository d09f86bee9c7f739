import { type RendererName, rendererBackendKey, rendererNames } from "../../src/shared/channel_names.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import type { ChannelOptions } from "./channel_options.ts";
import { openRendererState, rendererOfWindow } from "./window_renderer.ts";

const metrics = ["frames", "rasterP50Us", "rasterP90Us", "buildP90Us", "slowPermille", "refreshHz"];

export function createRendererHandlers({ dataDir, log }: ChannelOptions) {
  const { state, save } = openRendererState(dataDir, log);
  return {
    async status() {
      const renderer = await rendererOfWindow(dataDir);
      return (
        renderer && {
          renderer,
          reason: renderer === state.override ? "override" : "default",
          override: state.override,
          pinned: null,
          trial: null,
          trialReason: null,
          graphicsKb: {},
          failedStarts: {},
          budgetKb: null,
          [rendererBackendKey]: null,
          frames: state.frames,
        }
      );
    },
    async setOverride({ renderer }: { renderer: RendererName | null }) {
      if (renderer !== null && !rendererNames.includes(renderer))
        throw new PlatformError("invalid", "Unknown renderer");
      if (!(await rendererOfWindow(dataDir)))
        throw new PlatformError("unsupported", "The browser decides how it draws");
      state.override = renderer;
      await save();
    },
    async frames(report: Record<string, number>) {
      const renderer = await rendererOfWindow(dataDir);
      if (!renderer) return;
      const kept = metrics.filter((name) => Number.isFinite(report[name])).map((name) => [name, report[name]!]);
      state.frames[renderer] = Object.fromEntries(kept);
      await save();
    },
  };
}
