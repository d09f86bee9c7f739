/*
 * Shows notifications through the browser's Notification API, both for the application's own
 * messages and for those pushed through the host. Both kinds end in one helper, which needs the
 * permission to be granted already and brings the window forward on a tap. Channels and listeners
 * live in closures, so they last no longer than the page. `initialise` comes first: before it,
 * taps on local notifications do nothing and no pushed message is heard.
 */
import type { LocalNotifications, PushMessage, PushMessaging } from "../platform/notifications.ts";
import { channelNames } from "../shared/channel_names.ts";
import type { PagePeer } from "../shared/channels/index.ts";
import { PlatformError } from "../shared/host_protocol/index.ts";

/** Asks the user when nobody did yet. */
export async function requestNotifications(): Promise<boolean> {
  return "Notification" in globalThis && (await Notification.requestPermission()) === "granted";
}

function areAllowed(): boolean {
  return "Notification" in globalThis && Notification.permission === "granted";
}

function show(title: string, options: NotificationOptions, onTap: () => void): void {
  if (!areAllowed()) throw new PlatformError("denied", "Notifications are not allowed");
  const notification = new Notification(title, options);
  notification.onclick = () => {
    notification.close();
    window.focus();
    onTap();
  };
}

export function createLocalNotifications(): LocalNotifications {
  const channels = new Set<string>();
  let tapped: (payload: string) => void = () => {};
  return {
    async initialise(_icon, onTap) {
      tapped = onTap;
    },
    async createChannel(id) {
      channels.add(id);
    },
    async show({ id, title, body, payload, channel }) {
      if (!channels.has(channel)) throw new PlatformError("unknown_channel", channel);
      // The same channel and id give the same tag, so a second notification replaces the first
      // instead of standing beside it. `tapped` is read at the tap, not when the notification is
      // shown.
      show(title, { body, tag: `${channel}-${id}` }, () => tapped(payload));
    },
    // A notification goes with the page that showed it, so it can't start one.
    launchedBy: async () => null,
  };
}

/** The messages come through the host's inbox, as long as the page is open. */
export function createPushMessaging(peer: PagePeer): PushMessaging {
  const foreground = new Set<(message: PushMessage) => void>();
  const opened = new Set<(message: PushMessage) => void>();

  // A visible page hands the message to its foreground listeners and shows nothing. A hidden one
  // shows it, if it has a notification part and permission is granted; otherwise the message is
  // dropped without an error.
  const receive = (message: PushMessage) => {
    if (document.visibilityState === "visible") {
      for (const listener of foreground) listener(message);
    } else if (message.notification && areAllowed()) {
      const { title, body } = message.notification;
      show(title ?? "", { body: body ?? "", tag: message.id ?? undefined }, () => {
        for (const listener of opened) listener(message);
      });
    }
  };
  return {
    async initialise() {
      // Messages that waited for a page come before the answer.
      const stop = peer.listen(channelNames.push, { data: receive });
      // After a failed call the listener is taken off, so that another attempt doesn't receive
      // each message twice.
      await peer.call(channelNames.push, "initialise").catch((error) => {
        stop();
        throw error;
      });
    },
    requestPermission: requestNotifications,
    subscribe: (topic) => peer.call(channelNames.push, "subscribe", { topic }),
    unsubscribe: (topic) => peer.call(channelNames.push, "unsubscribe", { topic }),
    onForegroundMessage(listener) {
      foreground.add(listener);
      return () => foreground.delete(listener);
    },
    onOpened(listener) {
      opened.add(listener);
      return () => opened.delete(listener);
    },
    launchedBy: async () => null,
  };
}
