import { platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { errorText, log } from "../../shared/log.ts";

let wasAsked = false;

/** Playback can show in a notice of the device. The film doesn't wait for the viewer's answer. */
export function requestPlaybackNotificationPermission(): void {
  if (wasAsked || find("appStateController").isTv) return;
  wasAsked = true;
  ask().catch((error) => log(`Playback notifications are unavailable: ${errorText(error)}`));
}

async function ask(): Promise<void> {
  const { permissions } = platform();
  if ((await permissions.query("notifications")) !== "denied") return;
  const answer = await permissions.request("notifications");
  if (answer !== "granted") log(`Playback notification permission was not granted: ${answer}`);
}
