/*
 * Walks through the application as a new user on a touch screen of phone size: filtering the
 * catalogue, searching all sites, marking a favourite and finding it again after the host has
 * restarted. The steps build on each other in one session.
 */
import { expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";

test("a new user browses, filters and searches every site; a favourite is there after a restart", async () => {
  const app = await startApp({ viewport: { width: 390, height: 844 }, touch: true });
  await app.page.locator(".poster-card img").first().waitFor();
  await app.page.getByRole("button", { name: "Omitir" }).click();

  const filtered = app.page.locator("[data-filtered]");
  await filtered.getByRole("button", { name: "Series", exact: true }).click();
  const kinds = filtered.locator(".poster-card[data-key] .media-info-row");
  // The last five characters of a card's text are its kind. Comparing sets demands that every card
  // shown is a series, and an empty list does not pass either.
  await expect
    .poll(async () => new Set((await kinds.allTextContents()).map((text) => text.slice(-5))))
    .toEqual(new Set(["Serie"]));

  await app.page.getByRole("button", { name: "Buscar" }).tap();
  await app.page.getByRole("button", { name: /En todos los sitios/ }).click();
  const field = inFront(app.page).getByRole("textbox", { name: "Buscar" });
  await field.fill("campamento");
  await field.press("Enter");
  // The screen keyboard is no remote control, and gives way to the results.
  expect(await app.page.locator("html").getAttribute("data-input")).not.toBe("keys");
  expect(await field.evaluate((element) => element === document.activeElement)).toBe(false);
  await inFront(app.page).getByRole("heading", { name: "World" }).waitFor();
  const own = inFront(app.page).getByRole("group", { name: "Lumora", exact: true });
  await own.getByRole("button", { name: "Campamento Luna" }).click();
  await inFront(app.page).locator("[data-key=details_fav_button]").click();
  // The restart must not overtake the click, so the button has to show its pressed state first.
  await inFront(app.page).locator("[data-key=details_fav_button][aria-pressed=true]").waitFor();

  await app.restartHost();
  // With a new host process and a reopened page, the favourite can't come from the memory of
  // either.
  await app.reopenPage();
  await app.page.getByRole("button", { name: "Favoritos" }).click();
  await inFront(app.page).getByRole("button", { name: "Campamento Luna" }).waitFor();
  await app.close();
});
