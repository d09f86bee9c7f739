import { confirmDownloadNetworkUse } from "../../downloads/engine/network_notice.tsx";
import { find } from "../../services/registry.ts";
import { setOption, videoOptions } from "./video_options.ts";

/**
 * Switching on shows the notice on network use each time; without a yes, or when the switch has left the screen
 * meanwhile, everything stays as it was.
 */
export async function setMediaDownloadsEnabled(on: boolean, control: { readonly isConnected: boolean }): Promise<void> {
  const isOn = find("appStateController").mediaDownloadsEnabled.peek();
  if (on && !isOn && !((await confirmDownloadNetworkUse({ force: true })) && control.isConnected)) return;
  setOption(videoOptions.mediaDownloadsEnabled, on);
}
