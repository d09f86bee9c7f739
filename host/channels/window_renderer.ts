import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { type FrameMetrics, type RendererName, rendererNames } from "../../src/shared/channels/renderer_select.ts";
import { replaceFile } from "../storage/replace_file.ts";
import { StateFile } from "../storage/state_file.ts";

export interface RendererState {
  /** What the user chose for the next window; null leaves it to the host. */
  override: RendererName | null;
  /** The last measurements of each renderer. */
  frames: Partial<Record<RendererName, FrameMetrics>>;
}

export function openRendererState(dataDir: string, log: (line: string) => void) {
  const file = new StateFile(join(dataDir, "renderer.json"));
  const { override, frames } = (file.read(log) ?? {}) as Partial<RendererState>;
  const state: RendererState = {
    override: rendererNames.find((name) => name === override) ?? null,
    frames: typeof frames === "object" && frames !== null ? frames : {},
  };
  return { state, save: () => file.write(state) };
}

/** How the window that is about to open draws. */
export async function chooseRenderer(dataDir: string, log: (line: string) => void): Promise<RendererName> {
  const renderer = openRendererState(dataDir, log).state.override ?? "hardware";
  await replaceFile(windowFile(dataDir), renderer);
  return renderer;
}

/** Somebody else's browser shows the application now. */
export async function forgetWindow(dataDir: string): Promise<void> {
  await rm(windowFile(dataDir), { force: true });
}

/** Null when the window isn't the application's own: then there is nothing to choose. */
export async function rendererOfWindow(dataDir: string): Promise<RendererName | null> {
  const content = await readFile(windowFile(dataDir), "utf8").catch(() => "");
  return rendererNames.find((name) => name === content) ?? null;
}

/** Written by whoever opens the window, which may be another process than the host. */
function windowFile(dataDir: string): string {
  return join(dataDir, "host", "window_renderer");
}
