/*
 * Answers permission questions from two sources: the browser's own state for notifications, and
 * for any other name the folders that the host reports as granted for media. A request prompts if
 * needed and then runs the same query again, so its answer is the state afterwards.
 */
import type { PermissionAnswer, Permissions } from "../platform/permissions.ts";
import { channelNames } from "../shared/channel_names.ts";
import type { PagePeer } from "../shared/channels/index.ts";
import { approveFolder, showApprovedFolders } from "./folder_chooser.tsx";
import { requestNotifications } from "./notifications.ts";

/** Device media are the folders that the user approved for the library. */
export function createPermissions(peer: PagePeer): Permissions {
  const query: Permissions["query"] = async (name) => {
    if (name === "notifications") return notificationAnswer();
    const folders = await peer.call(channelNames.folders, "granted", { use: "media" });
    return folders.length > 0 ? "granted" : "denied";
  };
  return {
    query,
    async request(name) {
      if (name === "notifications") await requestNotifications();
      else if ((await query(name)) !== "granted") await approveFolder(peer);
      return query(name);
    },
    async openSettings() {
      await showApprovedFolders(peer);
    },
  };
}

function notificationAnswer(): PermissionAnswer {
  if (!("Notification" in globalThis)) return "permanentlyDenied";
  // Until the user has decided, the browser says "default", which becomes "denied" so that asking
  // still makes sense; its own "denied" is final for the page.
  const answers = { granted: "granted", default: "denied", denied: "permanentlyDenied" } as const;
  return answers[Notification.permission];
}
