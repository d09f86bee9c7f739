import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

const holdKey = "ads.launch_hold_seconds";
const launchedKey = "ads.launched_before";
const longestSeconds = 10;

let release = () => {};

/** Holds back the first frame for an ad, as long as the last configuration wanted; never at the very first start. */
export async function applyLaunchHold(): Promise<void> {
  const { preferences, window } = platform();
  try {
    const [wanted, hasLaunched] = [await preferences.getInt(holdKey), await preferences.getBool(launchedKey)];
    const seconds = hasLaunched ? Math.min(wanted ?? 0, longestSeconds) : 0;
    if (seconds < 1) return;
    releaseLaunchHold();
    const showFrame = window.holdFirstFrame();
    const timer = setTimeout(releaseLaunchHold, seconds * 1000);
    release = () => {
      clearTimeout(timer);
      showFrame();
    };
  } catch (error) {
    log(`LaunchAdHold: no wait (${errorText(error)})`);
  }
}

export function releaseLaunchHold(): void {
  release();
  release = () => {};
}

/** For the next start. */
export function keepLaunchHold(seconds: number): void {
  platform()
    .preferences.setInt(holdKey, seconds)
    .catch(() => {});
}

/** Answers whether this installation never started before. */
export async function consumeFirstLaunch(): Promise<boolean> {
  const { preferences } = platform();
  try {
    if (await preferences.getBool(launchedKey)) return false;
    await preferences.setBool(launchedKey, true);
    return true;
  } catch {
    return false;
  }
}
