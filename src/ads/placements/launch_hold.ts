import { platform } from "../../platform/index.ts";
import { errorText, log } from "../../shared/log.ts";

const holdKey = "ads.launch_hold_seconds";
const launchedKey = "ads.launched_before";
const longestSeconds = 10;

let release = () => {};

/** For how many seconds the last configuration wanted to wait for an ad; 0 at the very first start. Never fails. */
export async function readLaunchHold(): Promise<number> {
  const { preferences } = platform();
  try {
    const [wanted, hasLaunched] = await Promise.all([preferences.getInt(holdKey), preferences.getBool(launchedKey)]);
    return hasLaunched ? Math.min(wanted ?? 0, longestSeconds) : 0;
  } catch (error) {
    log(`LaunchAdHold: no wait (${errorText(error)})`);
    return 0;
  }
}

/** Holds back the first frame for an ad. */
export function applyLaunchHold(seconds: number): void {
  if (seconds < 1) return;
  releaseLaunchHold();
  const showFrame = platform().window.holdFirstFrame();
  const timer = setTimeout(releaseLaunchHold, seconds * 1000);
  release = () => {
    clearTimeout(timer);
    showFrame();
  };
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
