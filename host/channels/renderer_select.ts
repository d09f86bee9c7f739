/*
 * Tells the page which renderer its window has, stores its wish for another and keeps the frame
 * figures it reports. Wish and figures share one state object that is changed in place and then
 * saved, while the window's renderer is asked for anew in each call. Without such a renderer
 * `status` has no details to give, `setOverride` refuses and `frames` does nothing.
 */
import type { Handlers } from "../../src/shared/channels/index.ts";
import { frameMetrics, type RendererCalls, rendererNames } from "../../src/shared/channels/renderer_select.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import type { ChannelOptions } from "./channel_options.ts";
import { openRendererState, rendererOfWindow } from "./window_renderer.ts";

export function createRendererHandlers({ dataDir, log }: ChannelOptions): Handlers<RendererCalls> {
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
          hardwareBackend: null,
          frames: state.frames,
        }
      );
    },
    async setOverride({ renderer }) {
      // Null is allowed and takes the wish back.
      if (renderer !== null && !rendererNames.includes(renderer))
        throw new PlatformError("invalid", "Unknown renderer");
      if (!(await rendererOfWindow(dataDir)))
        throw new PlatformError("unsupported", "The browser decides how it draws");
      state.override = renderer;
      await save();
    },
    async frames(report) {
      const renderer = await rendererOfWindow(dataDir);
      if (!renderer) return;
      // Only known names with finite numbers are kept; a missing value, NaN or Infinity is left
      // out.
      const kept = frameMetrics.filter((name) => Number.isFinite(report[name])).map((name) => [name, report[name]!]);
      // Replaces the former report for this renderer and leaves those for the others.
      state.frames[renderer] = Object.fromEntries(kept);
      await save();
    },
  };
}
