import type { Page } from "playwright-core";
import { expect } from "vitest";

/** Name of the control with the focus, or of the view around it. */
export const focusedKey = (page: Page) =>
  page.evaluate(() => (document.activeElement as HTMLElement).closest<HTMLElement>("[data-key]")?.dataset.key ?? "");

/** Waits for the focus to arrive. */
export const expectFocus = (page: Page, key: string | RegExp) =>
  expect.poll(() => focusedKey(page)).toMatch(typeof key === "string" ? new RegExp(`^${key}$`) : key);

export async function press(page: Page, key: string, arrivesAt: string | RegExp) {
  await page.keyboard.press(key);
  await expectFocus(page, arrivesAt);
}

/** `focused` says what to look at; by default, the name in the code. */
export async function pressUntil(page: Page, key: string, wanted: RegExp, focused = focusedKey) {
  for (let presses = 0; !wanted.test(await focused(page)); presses++) {
    if (presses === 12) throw new Error(`${key} doesn't lead to ${wanted} but to ${await focused(page)}`);
    await page.keyboard.press(key);
  }
}
