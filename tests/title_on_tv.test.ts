/*
 * Walks through title pages with the keys of a remote control alone and follows the focus by the
 * `data-key` of each control. `findTitle` brings a test from the main screen through the search to
 * a title. One test then explores where the arrows lead from Play and compares that with the
 * controls on the page; the other follows a fixed path through a series.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";
import { expectFocus, focusedKey, press, pressUntil } from "./remote_control.ts";

/** From the main screen to a title's page. */
async function findTitle(page: Page, name: string) {
  await page.locator(".poster-card img").first().waitFor();
  await pressUntil(page, "ArrowLeft", /^tv-menu/);
  await pressUntil(page, "ArrowDown", /^tv-menu-1/);
  await page.keyboard.press("Enter");
  await page.locator("input").waitFor();
  await page.keyboard.press("ArrowRight");
  // The text typed next goes to whatever has the focus, so the field must still have it after the
  // arrow key.
  await expect.poll(() => page.evaluate(() => document.activeElement?.tagName)).toBe("INPUT");
  await page.keyboard.type(name);
  await page.keyboard.press("Enter");
  await page.locator(".poster-card[data-key]:visible").first().waitFor();
  await press(page, "ArrowDown", /^Lumora/);
  await page.keyboard.press("Enter");
  await page.locator(".title-details-screen").waitFor();
}

const isCard = (key: string) => key.startsWith("Lumora");

/** Every control with a key that arrow keys lead to from the focused one, with the first card of each list. */
async function reachableKeys(page: Page): Promise<Set<string>> {
  const seen = new Set<string>();
  const waiting = [await focusedKey(page)];
  // Takes the key found last and tries its four arrows, until no key is left that wasn't seen.
  // Each is explored once, so loops between controls end.
  for (let key = waiting.pop(); key !== undefined; key = waiting.pop()) {
    if (seen.has(key)) continue;
    seen.add(key);
    // A card counts as reached but isn't explored, which keeps the walk from going through whole
    // lists.
    if (isCard(key)) continue;
    for (const arrow of ["ArrowUp", "ArrowDown", "ArrowLeft", "ArrowRight"]) {
      // The arrow before has moved the focus away, so it is put back before each press.
      await inFront(page).locator(`[data-key="${key}"]`).focus();
      await page.keyboard.press(arrow);
      waiting.push(await focusedKey(page));
    }
  }
  return seen;
}

test("a film opens with Play focused, and arrow keys lead to everything", async () => {
  const app = await startApp({ tv: true });
  await findTitle(app.page, "siete llaves");
  await expectFocus(app.page, "play");
  await inFront(app.page).locator(".poster-card").first().waitFor();
  const controls = await inFront(app.page)
    .locator(":is(button, [tabindex='0'])[data-key]")
    .evaluateAll((elements) => elements.map((element) => (element as HTMLElement).dataset.key!));
  const reached = await reachableKeys(app.page);
  // Cards are left out here because the walk stops at the first of a list; the next line asks for
  // at least one.
  expect(controls.filter((key) => !isCard(key) && !reached.has(key))).toEqual([]);
  expect([...reached].some(isCard)).toBe(true);
  expect(controls).toEqual(expect.arrayContaining(["back", "poster", "play", "favorite"]));
  await app.close();
});

test("a series is walked through by the remote's keys: seasons, episodes, a recommendation, and back", async () => {
  const app = await startApp({ tv: true });
  const { page } = app;
  await findTitle(page, "azafran");
  await inFront(page).locator(".media-list-card").first().waitFor();
  expect(await inFront(page).getByRole("tab").allTextContents()).toEqual([
    "Temporada 1 · Episodios 1-50",
    "Temporada 1 · Episodios 51-62",
    "Temporada 2",
  ]);
  await expectFocus(page, /1x1$/);
  await press(page, "ArrowUp", "season 0");
  await press(page, "ArrowRight", "season 1");
  await page.keyboard.press("Enter");
  await inFront(page).getByText("T1 · E51").waitFor();
  await press(page, "ArrowRight", "season 2");
  // Enter was pressed on season 1, and season 2 has only the focus, so the list below still shows
  // episodes 51 to 62.
  await press(page, "ArrowDown", /1x5\d$/);
  await press(page, "ArrowUp", "season 2");

  // Turned round, the chips stand elsewhere; the way back still leads to the one that had the focus.
  await page.keyboard.press("ArrowUp");
  await pressUntil(page, "ArrowRight", /^order/);
  await page.keyboard.press("Enter");
  await inFront(page).getByText("T1 · E62").waitFor();
  // The keys stay with their chips while the order turns: season 2 now stands to the left of
  // season 1. The episodes run downwards from 62, so the first ones below match 1x6 and a digit.
  await press(page, "ArrowDown", "season 1");
  await press(page, "ArrowLeft", "season 2");
  await press(page, "ArrowDown", /1x6\d$/);
  await press(page, "ArrowRight", /1x6\d$/);
  await press(page, "ArrowRight", /1x\d\d$/);
  await press(page, "ArrowUp", "season 2");

  await press(page, "ArrowDown", /1x\d\d$/);
  await press(page, "ArrowDown", /^Lumora.*series$/);
  const recommendation = await focusedKey(page);
  await page.keyboard.press("Enter");
  await expect.poll(() => decodeURIComponent(new URL(page.url()).pathname)).toBe(`/details/${recommendation}`);
  await inFront(page).getByRole("tab").first().waitFor();
  // It took the place of the series: one press leads back to where that was found
  await page.keyboard.press("Escape");
  await expect.poll(() => page.url()).not.toContain("/details/");
  await app.close();
});
