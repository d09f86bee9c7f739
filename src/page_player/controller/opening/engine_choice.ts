import type { TarvixEngine } from "../../../player_kit/settings/engine_preference.ts";

/** Those that the viewer may ask for. */
export const availableEngines: readonly TarvixEngine[] = ["media3"];

/** Whatever is asked for, the platform's own player plays it; any other engine has to be forced. */
export function resolveEngine(): TarvixEngine {
  return "media3";
}
