/*
 * Drives the application in its TV mode with the keyboard and checks after a press which control
 * has the focus, named by its key. Each test starts an application of its own, waits until a film
 * has the focus and closes the application at the end. Within a test the steps form one path: a
 * press starts where the one before it ended, so a step that is dropped or moved changes what the
 * later ones meet. Where a press sets off something slower, the test first waits for a text or an
 * element that shows the result.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startApp } from "./harness.ts";
import { expectFocus, focusedKey, press, pressUntil } from "./remote_control.ts";

/**
 * The start of the text and the hyphen both count: "provider-Lumora1" is no film, and neither is a
 * key that begins with "Lumora-", which belongs to the other provider.
 */
const film = /^Lumora1-/;

/** Null when the control with the focus can be seen; otherwise what is wrong. */
const focusFault = (page: Page) =>
  page.evaluate(() => {
    const focused = document.activeElement;
    if (!focused || focused === document.body) return "nothing has the focus";
    const { left, right, top, bottom } = focused.getBoundingClientRect();
    // One visible pixel is enough. With left at -50 and right at 10 the control is in view; with
    // right at 0 it is not.
    const isInView = right > 0 && bottom > 0 && left < innerWidth && top < innerHeight;
    return isInView ? null : `${focused.className} is out of view`;
  });

test("the remote's keys lead through the whole application, and back leads to where the focus was", async () => {
  const app = await startApp({ tv: true });
  const { page } = app;
  await expectFocus(page, film);
  await press(page, "ArrowDown", film);
  await press(page, "ArrowRight", film);
  // Which film this is depends on the list, so its key is read here and later steps compare with
  // it.
  const title = await focusedKey(page);
  await page.keyboard.press("Enter");
  await expectFocus(page, `${title}-1x1`);
  await pressUntil(page, "ArrowUp", /^favorite$/);
  await page.keyboard.press("Enter");
  await page.locator("[data-key=favorite]", { hasText: "En favoritos" }).waitFor();
  await press(page, "Escape", title);

  await pressUntil(page, "ArrowLeft", /^tv-menu-0$/);
  await press(page, "ArrowDown", "tv-menu-1");
  await press(page, "ArrowDown", "tv-menu-2");
  // The third menu entry leads to the title that was made a favorite above, so this step depends
  // on that one.
  await press(page, "Enter", title);
  await press(page, "ArrowUp", "tab-0");
  await press(page, "Escape", film);

  await pressUntil(page, "ArrowLeft", /^tv-menu-0$/);
  await press(page, "ArrowDown", "tv-menu-1");
  await press(page, "Enter", "search");
  await press(page, "ArrowDown", "search-all");
  await press(page, "Enter", "search");
  await page.keyboard.type("luna");
  await page.keyboard.press("Enter");
  // The results must be there before ArrowDown can lead to one of them.
  await page.getByRole("heading", { name: "World" }).waitFor();
  await press(page, "ArrowDown", /camp-moon$/);
  // Back goes in two steps: from the result to the control above the results, and only then out of
  // the search.
  await press(page, "Escape", "search-all");
  await press(page, "Escape", film);

  await pressUntil(page, "ArrowUp", /^provider-Lumora1$/);
  await press(page, "ArrowRight", "provider-Lumora");
  await page.keyboard.press("Enter");
  // The hyphen in the selector matters here too: cards of Lumora1 that are still on the page don't
  // end the wait.
  await page.locator(".poster-card[data-key^=Lumora-]").first().waitFor();
  await pressUntil(page, "ArrowRight", /^genres$/);
  await press(page, "Enter", "Aventura");
  await press(page, "Enter", /^Lumora-/);
  await press(page, "Escape", "Aventura");
  await press(page, "Escape", "genres");

  await pressUntil(page, "ArrowLeft", /^tv-menu-0$/);
  await pressUntil(page, "ArrowDown", /^tv-menu-3$/);
  await page.keyboard.press("Enter");
  await page.getByText("Configuración para TV").waitFor();
  await page.keyboard.press("ArrowRight");
  // Matches only while the tile with exactly this text has the focus, so its count is 1 or 0 and
  // can steer the loop below.
  const help = page.locator(".focus-tile:focus", { hasText: /^Ayuda$/ });
  // The limit of 15 presses lets a missing tile fail at the next step instead of looping without
  // end.
  for (let presses = 0; presses < 15 && !(await help.count()); presses++) await page.keyboard.press("ArrowDown");
  await press(page, "Enter", "help-site");
  await press(page, "ArrowDown", "help-search");
  await page.getByRole("heading", { name: "Buscar un título" }).waitFor();
  await page.keyboard.press("Escape");
  // The same locator now proves that back returned the focus to the tile that opened the help.
  await help.waitFor();
  await press(page, "Escape", "provider-Lumora1");
  await page.keyboard.press("Escape");
  await page.getByText("¿Salir de la aplicación?").waitFor();
  // Back closes the question instead of confirming it, and the focus is where it was before the
  // question came.
  await press(page, "Escape", "provider-Lumora1");
  await app.close();
});

test("a held key never loses the focus, and a long list stays small", async () => {
  const app = await startApp({ tv: true });
  const { page } = app;
  await expectFocus(page, film);
  for (const key of ["ArrowRight", "ArrowDown", "ArrowLeft", "ArrowDown", "ArrowUp"]) {
    // Nothing waits for the focus between these presses, so 40 of them can arrive while the page
    // still moves from earlier ones.
    for (let repeats = 0; repeats < 40; repeats++) await page.keyboard.press(key);
    // Polled, because the control may still be on its way into view after the last press.
    await expect.poll(() => focusFault(page)).toBeNull();
    // Counts the elements of the whole document. A list that kept all the cards it has passed
    // would grow with the presses.
    expect(await page.locator("*").count()).toBeLessThan(600);
  }
  await app.close();
});

test("arrow keys lead into the menu and out of it before page and menu have finished moving", async () => {
  const app = await startApp({ tv: true, viewport: { width: 1280, height: 800 } });
  const { page } = app;
  await expectFocus(page, film);
  // On a slow device the menu is often open before the page has begun to move
  const content = ".tv-main-layout__content { transform: none !important; }";
  // The content stays in place and the menu opens without a transition, so the keys below meet an
  // open menu beside a page that has not moved.
  await page.addStyleTag({ content: `${content} .tv-side-menu * { transition: none !important; }` });
  await press(page, "ArrowLeft", "tv-menu-0");
  await press(page, "ArrowRight", film);
  await app.close();
});

test("what fails, is asked for or changes its language has the focus as soon as it is there", async () => {
  const app = await startApp({ tv: true });
  const { page } = app;
  await expectFocus(page, film);
  await pressUntil(page, "ArrowUp", /^provider-Lumora1$/);
  await pressUntil(page, "ArrowRight", /^provider-semilla$/);
  await page.keyboard.press("Enter");
  await page.locator("[data-key^=semilla-]").first().waitFor();
  await press(page, "ArrowDown", /^semilla-/);
  const title = await focusedKey(page);
  await press(page, "Enter", "play");
  await page.keyboard.press("Enter");
  const retry = page.locator(".player-page :focus", { hasText: "Reintentar" });
  for (let presses = 0; presses < 3; presses++) {
    // The button has to come back with the focus after a failed try. Three presses make four
    // waits, the last one after the loop.
    await retry.waitFor();
    await page.keyboard.press("Enter");
  }
  await retry.waitFor();
  await press(page, "Escape", "play");
  await press(page, "Escape", title);

  await press(page, "ArrowLeft", "tv-menu-0");
  await pressUntil(page, "ArrowDown", /^tv-menu-3$/);
  await page.keyboard.press("Enter");
  await page.getByText("Configuración para TV").waitFor();
  await press(page, "ArrowRight", "look-0");
  // The keys lead from the first look to a language and choose it. The English heading below is
  // the proof that they arrived.
  for (const key of ["ArrowDown", "ArrowDown", "ArrowLeft", "Enter"]) await page.keyboard.press(key);
  await page.getByText("TV settings").waitFor();
  // The title still has its key after the change of language, so back finds it again.
  await press(page, "Escape", title);

  await press(page, "ArrowLeft", "tv-menu-0");
  await press(page, "ArrowDown", "tv-menu-1");
  await press(page, "Enter", "search");
  await page.getByText("Popular searches").waitFor();
  await press(page, "ArrowDown", "search-all");
  await page.keyboard.press("ArrowDown");
  await press(page, "Enter", /^semilla-/);
  await app.close();
});

test("a web page opens in the application, where the remote's keys lead back", async () => {
  const app = await startApp({ tv: true });
  const { page } = app;
  await expectFocus(page, film);
  await press(page, "ArrowLeft", "tv-menu-0");
  await pressUntil(page, "ArrowDown", /^tv-menu-3$/);
  await page.keyboard.press("Enter");
  await page.getByText("Configuración para TV").waitFor();
  await press(page, "ArrowRight", "look-0");
  const about = page.locator(":focus", { hasText: /^Acerca de$/ });
  for (let presses = 0; presses < 15 && !(await about.count()); presses++) await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.locator(":focus", { hasText: "Licencias" }).waitFor();
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.locator(".streamed-page").waitFor();
  // A second page in the browser would mean that the link had opened outside the application.
  expect(page.context().pages()).toHaveLength(1);
  await page.keyboard.press("Escape");
  await page.locator(":focus", { hasText: "Sitio web" }).waitFor();
  await app.close();
});
