/** Only a service worker hears of the buttons on a notification. It passes on what was chosen. */

export interface NoticeAction {
  /** The name of the notice. */
  readonly notice: string;
  readonly action: string;
}

interface Page {
  postMessage(message: NoticeAction): void;
  focus(): Promise<unknown>;
}

interface NotificationClick extends Event {
  readonly action: string;
  readonly notification: Notification;
  waitUntil(work: Promise<unknown>): void;
}

interface WorkerScope {
  readonly clients: { matchAll(options: { type: "window"; includeUncontrolled: true }): Promise<readonly Page[]> };
  addEventListener(type: "notificationclick", listener: (event: NotificationClick) => void): void;
}

const scope = self as unknown as WorkerScope;

scope.addEventListener("notificationclick", (event) => event.waitUntil(passOn(event)));

async function passOn({ action, notification }: NotificationClick): Promise<void> {
  const pages = await scope.clients.matchAll({ type: "window", includeUncontrolled: true });
  if (pages.length === 0) return notification.close();
  if (action === "") await pages[0]!.focus();
  else for (const page of pages) page.postMessage({ notice: notification.tag, action });
}
