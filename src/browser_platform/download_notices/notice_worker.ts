/** Only a service worker hears what the user does with a notification. It tells the page. */

export interface NoticeAction {
  /** The name of the notice. */
  readonly notice: string;
  /** Of the button that was pressed; null when the notice was put away. */
  readonly action: string | null;
}

interface Page {
  postMessage(message: NoticeAction): void;
  focus(): Promise<unknown>;
}

interface NotificationUse extends Event {
  readonly action: string;
  readonly notification: Notification;
  waitUntil(work: Promise<unknown>): void;
}

interface WorkerScope {
  readonly clients: { matchAll(options: { type: "window"; includeUncontrolled: true }): Promise<readonly Page[]> };
  addEventListener(type: "notificationclick" | "notificationclose", listener: (event: NotificationUse) => void): void;
}

const scope = self as unknown as WorkerScope;

const pages = () => scope.clients.matchAll({ type: "window", includeUncontrolled: true });

scope.addEventListener("notificationclick", (event) => event.waitUntil(passOn(event)));
scope.addEventListener("notificationclose", (event) => event.waitUntil(tell(event.notification, null)));

async function passOn({ action, notification }: NotificationUse): Promise<void> {
  const [page] = await pages();
  if (!page) notification.close();
  else if (action === "") await page.focus();
  else await tell(notification, action);
}

async function tell({ tag: notice }: Notification, action: string | null): Promise<void> {
  for (const page of await pages()) page.postMessage({ notice, action });
}
