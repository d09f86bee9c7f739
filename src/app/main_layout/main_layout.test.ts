/*
 * Checks the layout controller against running services, which start anew for each test with three
 * sites on offer. The tests publish state first, then open the layout and look at the controller,
 * the application state and the stored values. The order matters: the controller copies the
 * offered sites when it is constructed and keeps that copy until an engine reload succeeds.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ContentEngineStartup } from "../../content_engine/startup/content_engine_startup.ts";
import { find, put } from "../../services/registry.ts";
import { catalogueSiteFromJson } from "../../shared/items/index.ts";
import { overlays } from "../../ui_kit/index.ts";
import { type RunningServices, startServices } from "../testing/running_services.ts";
import { layoutFormFor } from "./layout_form.ts";
import { MainLayoutController } from "./main_layout_controller.ts";

let services: RunningServices;
beforeEach(async () => {
  services = await startServices();
  offerSites("one", "two", "three");
});
afterEach(() => services.close());

/**
 * Replaces the sites in the application state; a layout that is already open doesn't notice.
 */
function offerSites(...ids: string[]): void {
  const { sites } = find("appStateController");
  sites.clear();
  for (const id of ids) sites.set(id, site(id));
}

function site(id: string, name = `Site ${id}`) {
  return catalogueSiteFromJson({ id, name, enabled: true });
}

/**
 * Makes the layout's route the current one, which handleBack() and the tour compare with, and
 * registers a fresh controller under its usual name.
 */
function openLayout() {
  void find("navigator").offAllNamed("/mainlayout");
  return put("mainLayoutController", new MainLayoutController());
}

// The sites on offer are named "Site one" to "Site three". In the first row the id points to "two"
// and the name to "three", and the id wins; in the second no id matches, so the name decides.
test.each([
  ["the one with the stored id", site("two", "Site three"), "two"],
  ["the one of the same name", site("renamed", "Site three"), "three"],
  ["the first when the current one is gone", site("gone"), "one"],
  ["the first when there was none", null, "one"],
])("shows %s", async (_, current, expected) => {
  find("appStateController").publishCurrentSite(current);
  const layout = openLayout();
  layout.restoreSelectedSite();
  expect(layout.sites[layout.selectedSiteIndex.value]?.id).toBe(expected);
  expect(find("appStateController").currentSite.value?.id).toBe(expected);
  expect(await find("persistentBox").get("currenSiteId")).toBe(expected);
});

test("a chosen site is marked at once, and its catalogue follows", async () => {
  const layout = openLayout();
  layout.restoreSelectedSite();
  layout.selectSite(2);
  expect([layout.selectedSiteIndex.value, layout.nextSiteId.value]).toEqual([2, "three"]);
  // The catalogue changes on a timer 200 ms after the choice, hence the polling.
  await expect.poll(() => find("appStateController").currentSite.value?.id).toBe("three");
  expect(layout.nextSiteId.value).toBe(null);
});

test("the bar shows on every tab that is opened, whoever opens it", () => {
  const layout = openLayout();
  // Set after the constructor has run, because its subscription fires at once and would show the
  // bar again.
  layout.barHidden.value = true;
  // Goes past the controller's goToTab(), so it is the subscription that has to bring the bar
  // back.
  find("appStateController").changeTab(2);
  expect(layout.barHidden.value).toBe(false);
});

test("back leads to the home page, then asks, then takes the question back; other pages just close", () => {
  const layout = openLayout();
  const state = find("appStateController");
  layout.goToTab(1);
  layout.barHidden.value = true;
  // False means that the layout dealt with the request itself and the page in front must stay.
  expect(layout.handleBack()).toBe(false);
  expect([state.shellTabIndex.value, layout.barHidden.value, overlays.isAnyOpen.value]).toEqual([0, false, false]);

  expect(layout.handleBack()).toBe(false);
  expect(overlays.isOpen("dialog")).toBe(true);
  expect(layout.handleBack()).toBe(false);
  expect(overlays.isAnyOpen.value).toBe(false);

  void find("navigator").toNamed("/details/1");
  expect(layout.handleBack()).toBe(true);
});

test("the first run's tour leaves a user alone who has opened another page", async () => {
  const layout = openLayout();
  layout.goToTab(2);
  // The pushed page takes the front place, where the tour looks for the main layout's route.
  void find("navigator").push(() => null);
  await layout.startTourIfDue();
  expect(find("appStateController").shellTabIndex.value).toBe(2);
});

test("an engine reload brings the new sites; a failed one changes nothing; two at once are one", async () => {
  // Used up in this order: a reload that reports failure, one that throws, one that succeeds.
  const answers = [Promise.resolve(false), Promise.reject(new Error("offline")), Promise.resolve(true)];
  const reloadEngineOnce = vi.fn(() => answers.shift()!);
  put("contentEngineStartup", { reloadEngineOnce } as unknown as ContentEngineStartup);
  const layout = openLayout();
  layout.restoreSelectedSite();
  offerSites("four", "five");

  for (let failure = 0; failure < 2; failure++) {
    await layout.reloadEngineAction();
    expect(layout.sites.map(({ id }) => id)).toEqual(["one", "two", "three"]);
    expect([find("appStateController").homeReloadRequested.value, layout.reloading.value]).toEqual([false, false]);
  }
  await Promise.all([layout.reloadEngineAction(), layout.reloadEngineAction()]);
  // Two failures and one success make three: the second of the simultaneous calls finds the first
  // still running and returns at once.
  expect(reloadEngineOnce).toHaveBeenCalledTimes(3);
  expect(layout.sites.map(({ id }) => id)).toEqual(["four", "five"]);
  // "one" is no longer on offer, neither by id nor by name, so the first new site takes over.
  expect(find("appStateController").currentSite.value?.id).toBe("four");
  expect(find("appStateController").homeReloadRequested.value).toBe(true);
});

test("the navigation takes the form that the width allows", () => {
  // The widths lie on both sides of the limits 720 and 1100.
  expect([719, 720, 1099, 1100].map(layoutFormFor)).toEqual(["bar", "rail", "rail", "wide-rail"]);
});
