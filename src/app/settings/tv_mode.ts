/*
 * Decides at the start whether the app runs as on a television: a stored override wins, and "auto"
 * leaves it to what the device reports. Both are asked at once, so the detection runs even when
 * the override settles the answer.
 */
import { channelNames, MissingMethodError, PlatformError, platform } from "../../platform/index.ts";

const tvModeOverrides = ["auto", "tv", "mobile"] as const;
export type TvModeOverride = (typeof tvModeOverrides)[number];

const overrideKey = "tvModeOverride";
const tvFeatures = ["android.software.leanback_only", "android.software.leanback"];

export async function readTvModeOverride(): Promise<TvModeOverride> {
  const stored = await platform().preferences.getString(overrideKey);
  // Nothing stored, or a value that is not in the list, reads as "auto".
  return tvModeOverrides.find((mode) => mode === stored) ?? "auto";
}

/** Applies at the next start. */
export function storeTvModeOverride(mode: TvModeOverride): Promise<void> {
  return platform().preferences.setString(overrideKey, mode);
}

/** Whether the application runs as on a television. */
export async function resolveTvMode(): Promise<boolean> {
  const [override, isTelevision] = await Promise.all([readTvModeOverride(), detectTelevision()]);
  return override === "auto" ? isTelevision : override === "tv";
}

async function detectTelevision(): Promise<boolean> {
  try {
    // Only a strict true settles it. Another answer, a platform error or a missing method leads on
    // to the device's feature list.
    if ((await platform().channel(channelNames.nativeUtilities).invoke("isTelevision")) === true) return true;
  } catch (error) {
    if (!(error instanceof PlatformError || error instanceof MissingMethodError)) throw error;
  }
  return platform().device.features.some((feature) => tvFeatures.includes(feature));
}
