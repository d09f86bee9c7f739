import { channelNames, MissingMethodError, PlatformError, platform } from "../../platform/index.ts";
import { rendererNames } from "../../shared/channels/renderer_select.ts";
import { isJsonObject } from "../../shared/json/ordered_json.ts";

/** In the order of the platform's own names. */
const renderers = ["engine1", "engine2"] as const;
export type GraphicsRenderer = (typeof renderers)[number];

export const rendererChoices = ["auto", ...renderers] as const;
/** What the user chose; "auto" leaves it to the platform. */
export type RendererChoice = (typeof rendererChoices)[number];

export interface RendererStatus {
  /** Running now. */
  readonly renderer: GraphicsRenderer | null;
  /** The user's choice, null for none. */
  readonly override: GraphicsRenderer | null;
}

/** Null when the platform has nothing to say about it. */
export async function readRendererStatus(): Promise<RendererStatus | null> {
  try {
    const status = await platform().channel(channelNames.rendererSelect).invoke("status");
    if (!isJsonObject(status)) return null;
    return { renderer: rendererNamed(status.renderer), override: rendererNamed(status.override) };
  } catch (error) {
    if (isRefusal(error)) return null;
    throw error;
  }
}

/** Applies at the next start; null goes back to automatic. False when the platform refuses. */
export async function setRendererOverride(renderer: GraphicsRenderer | null): Promise<boolean> {
  try {
    await platform()
      .channel(channelNames.rendererSelect)
      .invoke("setOverride", { renderer: renderer && rendererNames[renderers.indexOf(renderer)]! });
    return true;
  } catch (error) {
    if (isRefusal(error)) return false;
    throw error;
  }
}

export function choiceFromStatus(status: RendererStatus | null): RendererChoice {
  return status?.override ?? "auto";
}

export function overrideForChoice(choice: RendererChoice): GraphicsRenderer | null {
  return choice === "auto" ? null : choice;
}

function rendererNamed(name: unknown): GraphicsRenderer | null {
  return renderers[(rendererNames as readonly unknown[]).indexOf(name)] ?? null;
}

function isRefusal(error: unknown): boolean {
  return error instanceof PlatformError || error instanceof MissingMethodError;
}
