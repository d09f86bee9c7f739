import { join } from "node:path";
import { type RendererName, rendererBackendKey, rendererNames } from "../../src/shared/channel_names.ts";
import { PlatformError } from "../../src/shared/host_protocol/index.ts";
import type { ChannelOptions } from "./channel_options.ts";
import { StateFile } from "./state_file.ts";

interface RendererState {
  override: RendererName | null;
  /** The last measurements of each renderer. */
  frames: Partial<Record<RendererName, Readonly<Record<string, number>>>>;
}

const metrics = ["frames", "rasterP50Us", "rasterP90Us", "buildP90Us", "slowPermille", "refreshHz"];

function openState(dataDir: string, log: (line: string) => void): { file: StateFile; state: RendererState } {
  const file = new StateFile(join(dataDir, "renderer.json"));
  const { override, frames } = (file.read(log) ?? {}) as Partial<RendererState>;
  const state = {
    override: rendererNames.find((name) => name === override) ?? null,
    frames: typeof frames === "object" && frames !== null ? frames : {},
  };
  return { file, state };
}

/** What the user chose, for whoever opens the application's window. Null: the host decides. */
export function readRendererOverride(dataDir: string, log: (line: string) => void): RendererName | null {
  return openState(dataDir, log).state.override;
}

/** `window` is null when somebody else's browser shows the application: then there is nothing to choose. */
export function createRendererHandlers({ dataDir, log, window }: ChannelOptions) {
  const { file, state } = openState(dataDir, log);
  return {
    status: () =>
      window
        ? {
            renderer: window.renderer,
            reason: window.reason,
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
        : null,
    async setOverride({ renderer }: { renderer: RendererName | null }) {
      if (renderer !== null && !rendererNames.includes(renderer))
        throw new PlatformError("invalid", "Unknown renderer");
      if (!window) throw new PlatformError("unsupported", "The browser decides how it draws");
      state.override = renderer;
      await file.write(state);
    },
    async frames(report: Record<string, number>) {
      if (!window) return;
      const kept = metrics.filter((name) => Number.isFinite(report[name])).map((name) => [name, report[name]!]);
      state.frames[window.renderer] = Object.fromEntries(kept);
      await file.write(state);
    },
  };
}
