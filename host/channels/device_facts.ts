import { release, totalmem } from "node:os";
import type { ChannelSettings } from "./channel_options.ts";

/** Below this much memory the application keeps fewer pictures, in megabytes. */
const lowRamMegabytes = 2048;

/** From this level on, videos and audio have a permission each; here both are folders that the user approved. */
const apiLevel = 35;

export function readDeviceFacts({ deviceKind }: ChannelSettings) {
  const ramMegabytes = Math.round(totalmem() / 1024 / 1024);
  return {
    isLowRam: ramMegabytes < lowRamMegabytes,
    ramMegabytes,
    features: deviceKind === "tv" ? ["android.software.leanback"] : [],
    apiLevel,
    systemVersion: `${process.platform} ${release()}`,
    // The host's own view; a page tells what holds for its browser.
    hasFiles: true,
    locale: Intl.DateTimeFormat().resolvedOptions().locale,
    userAgent: `Lumora/${process.platform}`,
  };
}
