/*
 * Checks how notification data is turned into a target, and how the notification service behaves
 * with a simulated device. The table of cases calls the parser directly; the other tests start the
 * services, register a notification service and drive it through the device's browser object,
 * which takes pushed messages and taps and records notifications and topics. The started services
 * are kept in one shared variable, so that they can be closed after each test.
 */
import { afterEach, expect, test } from "vitest";
import { find, put } from "../../services/registry.ts";
import { itemBoxToJson } from "../../shared/items/index.ts";
import { ItemBox } from "../../shared/messages/index.ts";
import { type RunningServices, startServices } from "../testing/running_services.ts";
import { NotificationService } from "./notification_service.ts";
import { parseNotificationPayload, parseNotificationTarget } from "./notification_target.ts";

const item = ItemBox.make({ id: "m1", title: "Marea", type: "movie", updatedAt: 1, idProvPairsSlug: "{}" });
const itemJson = itemBoxToJson(item);
const address = "https://example.org/news";

let services: RunningServices | null = null;
// The parser cases start no services, hence the optional call.
afterEach(async () => {
  await services?.close();
  services = null;
});

async function startNotifications(options?: { isTv: boolean }) {
  services = await startServices(options);
  return { service: put("notificationService", new NotificationService()), browser: services.device.browser };
}

test.each([
  ["a title before an address", { itemBox: itemJson, url: address }, "details"],
  ["a title in text form", { itemBox: JSON.stringify(itemJson) }, "details"],
  ["the address when the title has no id", { itemBox: { ...itemJson, id: "" }, url: ` ${address} ` }, "url"],
  ["nothing for a broken title", { itemBox: "{" }, "none"],
  ["nothing for another scheme", { url: "javascript:alert(1)" }, "none"],
  ["nothing for an address without a host", { url: "https:///news" }, "none"],
])("opens %s", (_, payload, kind) => {
  expect(parseNotificationTarget(payload).kind).toBe(kind);
  // The text form has to give the same target as the object, not just the same kind.
  expect(parseNotificationPayload(JSON.stringify(payload))).toEqual(parseNotificationTarget(payload));
});

test("a message in front becomes a notification whose tap opens the title, once the splash page is left", async () => {
  const { service, browser } = await startNotifications();
  void find("navigator").toNamed("/");
  await service.initialize();
  const message = { id: "1", notification: { title: "Estreno", body: null }, data: { itemBox: itemJson } };
  browser.pushMessage(message);
  // Has no notification part, so the list below must still hold a single entry.
  browser.pushMessage({ ...message, notification: null });
  await expect.poll(() => browser.notifications).toMatchObject([{ title: "Estreno", body: "", channel: "general" }]);

  browser.tapNotification(browser.notifications[0]!.payload);
  // Gives pending work time to finish, since a route that must not change is nothing to poll for.
  // The tap has to wait while the route is "/".
  await find("persistentBox").flush();
  expect(find("navigator").currentRoute.value).toBe("/");
  // Leaving "/" lets the waiting tap through, and the title's id "m1" ends up in the route.
  void find("navigator").offAllNamed("/mainlayout");
  await expect.poll(() => find("navigator").currentRoute.value).toBe("/details/m1");

  await service.setPushEnabled(false);
  // A new id, so that the message can't be taken for a repeat of the first one.
  browser.pushMessage({ ...message, id: "2" });
  await find("persistentBox").flush();
  expect(browser.notifications).toHaveLength(1);
});

test("topics follow the switch and the kind of device", async () => {
  const { service, browser } = await startNotifications({ isTv: true });
  // A topic left over from another kind of device: initializing on a TV has to remove it as well
  // as add "all" and "tv".
  browser.topics.add("mobile");
  await service.initialize();
  expect([...browser.topics]).toEqual(["all", "tv"]);
  await service.setPushEnabled(false);
  expect([...browser.topics]).toEqual([]);
  expect(await find("persistentBox").get("pushEnabled")).toBe(false);
});

test("without a push service only the switch is kept", async () => {
  const { service, browser } = await startNotifications();
  // Replaced before the service is initialized, so that its first contact with push fails.
  services!.device.platform.push.initialise = async () => {
    throw new Error("not configured");
  };
  await service.initialize();
  await service.setPushEnabled(false);
  await service.setPushEnabled(true);
  // The switch follows the last call and ends up on, while push stays not ready and no topic is
  // joined.
  expect([service.pushReady.value, service.pushEnabled.value, browser.topics.size]).toEqual([false, true, 0]);
});
