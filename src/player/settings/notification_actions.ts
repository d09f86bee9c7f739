import { channelNames, type Platform, platform } from "../../platform/index.ts";

/** Gets the action that was chosen in a notice, such as "pauseAll". */
type ActionListener = (action: string) => unknown;

const listeners = new Map<string, ActionListener>();
let handledPlatform: Platform | null = null;

export const onTorrentDownloadAction = (listener: ActionListener) => register("torrentDownloadAction", listener);
export const onWebDownloadAction = (listener: ActionListener) => register("webDownloadAction", listener);

/** Ends when the listener has done what was asked; whatever nobody listens to is ignored. */
export async function handleNotificationAction(method: string, action: unknown): Promise<void> {
  if (typeof action === "string") await listeners.get(method)?.(action);
}

function register(method: string, listener: ActionListener): void {
  listeners.set(method, listener);
  if (handledPlatform === platform()) return;
  handledPlatform = platform();
  const handler = (name: string) => (action: unknown) => handleNotificationAction(name, action);
  handledPlatform.channel(channelNames.player).handle({
    torrentDownloadAction: handler("torrentDownloadAction"),
    webDownloadAction: handler("webDownloadAction"),
  });
}
