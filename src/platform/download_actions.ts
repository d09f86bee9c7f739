import { channelNames } from "../shared/channel_names.ts";
import { type Platform, platform } from "./platform.ts";

/** Gets the action that was chosen in a notice, such as "pauseAll". */
type ActionListener = (action: string) => unknown;
type NoticeMethod = "torrentDownloadAction" | "webDownloadAction";

const listeners = new Map<NoticeMethod, ActionListener>();
let handledPlatform: Platform | null = null;

// A later listener takes the place of the one before
export const onTorrentDownloadAction = (listener: ActionListener) => register("torrentDownloadAction", listener);
export const onWebDownloadAction = (listener: ActionListener) => register("webDownloadAction", listener);

function register(method: NoticeMethod, listener: ActionListener): void {
  listeners.set(method, listener);
  installDownloadActionHandler();
}

/** Answers the buttons of all notices about downloads; once is enough. */
function installDownloadActionHandler(): void {
  if (handledPlatform === platform()) return;
  handledPlatform = platform();
  handledPlatform.channel(channelNames.player).handle({
    torrentDownloadAction: (action) => handle("torrentDownloadAction", action),
    webDownloadAction: (action) => handle("webDownloadAction", action),
  });
}

/** Ends when the listener has done what was asked; whatever nobody listens to is ignored. */
async function handle(method: NoticeMethod, action: unknown): Promise<void> {
  if (typeof action === "string") await listeners.get(method)?.(action);
}
