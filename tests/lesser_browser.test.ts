/*
 * Runs the application in a browser from which newer functions have been removed, and goes through
 * downloads, torrents, playback and the television layout. The removal is an init script, so it is
 * repeated in every document, after reloads and inside the player's frame too. Closing the app at
 * the end of a test also fails it when the page has reported errors, such as a call to a missing
 * function.
 */
import { expect, test } from "vitest";
import { allowDownloads, startButton } from "./download_steps.ts";
import { expectErrors, filmIsBeyond, inFront, startApp } from "./harness.ts";
import { magnetOfLandscapes } from "./landscapes_torrent.ts";
import { takeAwayNewerFunctions } from "./lesser_browser.ts";

test("without newer functions a film is downloaded, and a torrent is added and its link copied", async () => {
  const app = await startApp({ viewport: { width: 390, height: 844 }, initScript: takeAwayNewerFunctions });
  const { page } = app;
  await allowDownloads(page);
  await page.goBack();
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  await page.getByRole("button", { name: "Descargar video" }).click();
  await page.getByRole("checkbox", { name: "Español" }).click();
  await startButton(page).click();
  await page.locator('.web-download[data-state="completed"]', { hasText: "Vértice" }).waitFor();

  await page.goto(`${app.host.origin}/torrents`);
  await page.locator("[data-key=new-torrent]").click();
  const magnet = await magnetOfLandscapes();
  await page.locator("[data-key=torrent-source]").fill(magnet);
  await page.locator("[data-key=add-torrent]").click();
  await page.getByRole("button", { name: "Descargar" }).click();
  await page.getByRole("button", { name: /opciones|acciones/i }).click();
  await page.getByRole("menuitem", { name: "Copiar enlace magnet" }).click();
  await page.getByText("Enlace magnet copiado.").waitFor();
  await page.locator("[data-key=new-torrent]").click();
  // Pasting with the keyboard shows what was really copied, without navigator.clipboard, which is
  // missing here.
  await page.locator("[data-key=torrent-source]").focus();
  await page.keyboard.press("Control+V");
  expect(await page.locator("[data-key=torrent-source]").inputValue()).toBe(magnet);
  await app.close();
});

test("without them films play past a dead source, on after each reload, and from the host's converter", async () => {
  const app = await startApp({ initScript: takeAwayNewerFunctions });
  const { page } = app;
  const player = page.frameLocator("iframe.native-player");
  const second = () => player.locator("video").evaluate((video: HTMLVideoElement) => video.currentTime);
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Buscar" }).click();
  await page.getByRole("button", { name: "Este sitio" }).click();
  await inFront(page).getByRole("textbox", { name: "Buscar" }).fill("siete llaves");
  await page.keyboard.press("Enter");
  await inFront(page).locator(".poster-card[data-key$=seven-keys]").click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  await expect.poll(second).toBeGreaterThan(0);
  // The dead source leaves a 404 among the page's errors. It is taken out after the film plays, or
  // close() would fail the test.
  expectErrors(app, /404/);

  await page.goto(app.host.origin);
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  await expect.poll(second).toBeGreaterThan(0);
  await page.keyboard.press("7");
  // Waits for the end of the seek, so that the first reload happens at a place beyond a minute.
  await filmIsBeyond(player, 60);
  // The second reload shows that a place which was itself resumed is kept as well.
  for (let reload = 0; reload < 2; reload++) {
    await page.reload();
    // A new document's video stands at 0 until it plays. Waiting for that first lets the next
    // check tell a resumed film from one that began again, which would be at a second or so.
    await expect.poll(second).toBeGreaterThan(0);
    expect(await second()).toBeGreaterThan(60);
  }

  await player.getByRole("button", { name: "Fuentes" }).click();
  await player.getByRole("button", { name: "Sauce" }).click();
  // A blob address means that the page feeds the video itself through a media source, here
  // ManagedMediaSource, as MediaSource has been removed.
  await expect.poll(() => player.locator("video").getAttribute("src")).toMatch("blob:");
  await expect.poll(second).toBeGreaterThan(0);
  await app.close();
});

test("without them what is enlarged for a television is where its rectangle says", async () => {
  const app = await startApp({ tv: true, initScript: takeAwayNewerFunctions });
  await app.page.locator(".poster-card:focus").waitFor();
  // Asks the page what lies at the centre of the focused card's rectangle. A rectangle of left 100
  // and width 200 is tried at 200. An element inside the card counts as the card, and a point
  // outside the window gives null and so false.
  const isThere = await app.page.evaluate(() => {
    const { left, top, width, height } = document.activeElement!.getBoundingClientRect();
    return document.activeElement!.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  });
  expect(isThere).toBe(true);
  await app.close();
});
