/*
 * Takes the window into full screen and back in three awaited steps: cutout mode, full screen,
 * orientation. A step starts only once the one before it has finished, and a rejected window call
 * skips those that follow.
 */
import { channelNames, MissingMethodError, type Orientation, PlatformError, platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

/** What is around the film belongs to it, too: no bars of the system, and the display as it is wide. */
export async function enterFullScreenSystemUi(orientation: Orientation): Promise<void> {
  const { window } = platform();
  await applyDisplayCutoutMode(true);
  await window.setFullscreen(true);
  await window.setOrientation(orientation);
}

/**
 * The orientation to go back to comes from the caller; nothing is remembered from the way in.
 */
export async function restoreSystemUi(orientation: Orientation): Promise<void> {
  const { window } = platform();
  await applyDisplayCutoutMode(false);
  await window.setFullscreen(false);
  await window.setOrientation(orientation);
}

async function applyDisplayCutoutMode(fullscreen: boolean): Promise<void> {
  try {
    await platform().channel(channelNames.player).invoke("setDisplayCutoutMode", { fullscreen });
  } catch (error) {
    // The cutout is optional, so these two kinds of error are only logged and the next steps still
    // run. Any other error reaches the caller before full screen or orientation is touched.
    if (error instanceof MissingMethodError) {
      log(`Display cutout mode is unavailable on this platform: ${errorText(error)}`);
    } else if (error instanceof PlatformError) {
      log(`Failed to update Android display cutout mode: ${errorText(error)}`);
    } else throw error;
  }
}
