/*
 * Receives push messages, shows those that arrive while the application is open as local
 * notifications, and opens what a tapped one points to. initialize() registers the handlers,
 * starts the push service, creates the channel and then subscribes to topics. Whatever leads to
 * another page first waits until the splash page is left. Calls to the platform mostly run through
 * a guard that logs a failure and gives null, so one failure doesn't stop the next step.
 */
import { effect, type ReadonlySignal, signal } from "@preact/signals";
import { type PushMessage, platform } from "../../platform/index.ts";
import { find } from "../../services/registry.ts";
import { detailsRoutePath } from "../../shared/items/index.ts";
import { jsonText } from "../../shared/json/ordered_json.ts";
import { errorText, log } from "../../shared/log.ts";
import { pick } from "../../ui_kit/index.ts";
import { type NotificationTarget, parseNotificationPayload, parseNotificationTarget } from "./notification_target.ts";

declare module "../../services/registry.ts" {
  interface Services {
    notificationService: NotificationService;
  }
}

const icon = "ic_stat_notification";
const channelId = "general";
const splashRoute = "/";
const splashWaitMs = 120_000;

/** News and new titles, as push messages and as notifications on this device. */
export class NotificationService {
  readonly #box = find("persistentBox");
  readonly #push = platform().push;
  readonly #pushEnabled = signal(true);
  readonly #pushReady = signal(false);

  readonly localNotifications = platform().localNotifications;
  /** Whether the user wants push messages. */
  readonly pushEnabled: ReadonlySignal<boolean> = this.#pushEnabled;
  /** False where no push service is configured. */
  readonly pushReady: ReadonlySignal<boolean> = this.#pushReady;

  /** Never fails. */
  async initialize(): Promise<void> {
    // Just a stored false switches push off; with nothing stored it is on.
    this.#pushEnabled.value = (await this.#box.get("pushEnabled")) !== false;
    // Messages that waited for the application come before there is a channel to show them on.
    const { promise: channelCreated, resolve: showWaiting } = Promise.withResolvers<void>();
    // Each message waits for the promise, so those that arrive early are shown once the channel
    // exists.
    this.#push.onForegroundMessage((message) => void channelCreated.then(() => this.#showInFront(message)));
    this.#push.onOpened((message) => void this.openNotificationTarget(parseNotificationTarget(message.data)));
    try {
      await this.#push.initialise();
    } catch (error) {
      log(`[push] Firebase is not configured, no push: ${errorText(error)}`);
      // pushReady stays false, and the local notifications aren't set up either.
      return;
    }
    this.#pushReady.value = true;
    const tapped = (payload: string) => void this.openNotificationTarget(parseNotificationPayload(payload));
    await guardedPushCall(() => this.localNotifications.initialise(icon, tapped));
    await guardedPushCall(() =>
      this.localNotifications.createChannel(
        channelId,
        pick("Avisos", "Notices"),
        pick("Novedades y avisos de la app", "News and notices of the app"),
      ),
    );
    // Reached even when creating the channel failed, because the guard swallows the error.
    showWaiting();
    // Not awaited, since it may wait for the splash page. It comes before the check of the switch:
    // a tapped notification opens with push switched off too.
    void this.#openLaunchTarget();
    if (!this.#pushEnabled.value) return;
    void leaveSplashPage().then(() => this.#askPermissionOnce());
    await this.subscribePushTopics();
  }

  /** The user's switch. */
  async setPushEnabled(enabled: boolean): Promise<void> {
    this.#pushEnabled.value = enabled;
    void this.#box.set("pushEnabled", enabled);
    // The choice is stored by now, so it counts at the next start even without a push service.
    if (!this.#pushReady.value) return;
    if (enabled) {
      await guardedPushCall(() => this.#push.requestPermission());
      // Keeps the next start from asking again.
      void this.#box.set("pushPermissionAsked", true);
    }
    await this.subscribePushTopics();
  }

  /** Brings the topics in line with the switch and the kind of device. */
  async subscribePushTopics(): Promise<void> {
    // A TV gets "tv" as its own topic and "mobile" as the other.
    const [own, other] = find("appStateController").isTv ? ["tv", "mobile"] : ["mobile", "tv"];
    const isWanted = this.#pushEnabled.value;
    for (const topic of ["all", own]) {
      // On a phone with the switch off this leaves "all" and "mobile", and the line below the loop
      // leaves "tv" as well.
      await guardedPushCall(() => (isWanted ? this.#push.subscribe(topic) : this.#push.unsubscribe(topic)));
    }
    await guardedPushCall(() => this.#push.unsubscribe(other));
  }

  /** Waits until the application has left the splash page. */
  async openNotificationTarget(target: NotificationTarget): Promise<void> {
    if (target.kind === "none") return;
    await leaveSplashPage();
    if (target.kind === "url") {
      await guardedPushCall(() => platform().sharing.openOutside(target.address));
      return;
    }
    const { item } = target;
    await find("adsManager").navigateWithInterstitial({
      route: detailsRoutePath(item.id),
      screen: "details",
      arguments: item,
      kind: "toNamed",
    });
  }

  async #openLaunchTarget(): Promise<void> {
    const message = await guardedPushCall(() => this.#push.launchedBy());
    // A push message that launched the application comes first; the local notifications are asked
    // when there is none or the call failed.
    await this.openNotificationTarget(
      message
        ? parseNotificationTarget(message.data)
        : parseNotificationPayload(await guardedPushCall(() => this.localNotifications.launchedBy())),
    );
  }

  async #askPermissionOnce(): Promise<void> {
    if ((await this.#box.get("pushPermissionAsked")) === true) return;
    // Stored before the question is put, so it isn't repeated when the request fails.
    void this.#box.set("pushPermissionAsked", true);
    await guardedPushCall(() => this.#push.requestPermission());
  }

  async #showInFront({ id, notification, data }: PushMessage): Promise<void> {
    // A message that carries data alone shows nothing.
    if (!this.#pushEnabled.value || !notification) return;
    const { title, body } = notification;
    // The message's own id decides the number. Without one the text does, so two such messages
    // with equal text share a notification.
    await guardedPushCall(() =>
      this.localNotifications.show({
        id: hashOf(id ?? jsonText(notification)),
        title: title ?? "",
        body: body ?? "",
        payload: jsonText(data),
        channel: channelId,
      }),
    );
  }
}

/** Null when the call fails: notifications are never worth an error. */
async function guardedPushCall<T>(call: () => Promise<T>): Promise<T | null> {
  // The call is made inside the try block, so an error thrown before there is a promise is caught
  // too.
  try {
    return await call();
  } catch (error) {
    log(`[push] ${errorText(error)}`);
    return null;
  }
}

/** Ends as soon as another page is open, and after two minutes in any case. */
function leaveSplashPage(): Promise<void> {
  const { currentRoute } = find("navigator");
  return new Promise((left) => {
    const timer = setTimeout(end, splashWaitMs);
    const stop = effect(() => {
      // The effect runs once straight away, before "stop" has its value. If another page is
      // already open, calling end() here would fail on it; the microtask runs after the
      // assignment.
      if (currentRoute.value !== "" && currentRoute.value !== splashRoute) queueMicrotask(end);
    });
    function end() {
      clearTimeout(timer);
      stop();
      left();
    }
  });
}

/** The same number for the same text, so that a message sent twice shows once. */
function hashOf(text: string): number {
  let hash = 0;
  // "ab" gives 97, then 97 * 31 + 98 = 3105. The mask keeps the result between 0 and 2147483647,
  // so it is never negative; an empty text gives 0.
  for (const letter of text) hash = (Math.imul(hash, 31) + letter.codePointAt(0)!) & 0x7fffffff;
  return hash;
}
