/*
 * Takes torrents from being added to being downloaded, once with the keys of a remote control and
 * once from a title's page with the mouse. The first test also plays a film and deletes it, and
 * looks into the download folder to see that list and disk agree. It finds its way by the name of
 * the focused control, as many of these have no key that it could ask for. The second must first
 * allow downloads in the settings.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";
import { magnetOfLandscapes } from "./landscapes_torrent.ts";
import { expectFocus, press, pressUntil } from "./remote_control.ts";

/**
 * The label goes before the text, and with neither the answer is an empty string, so a pattern can
 * always be tried on it.
 */
const focusedName = (page: Page) =>
  page.evaluate(() => document.activeElement?.getAttribute("aria-label") ?? document.activeElement?.textContent ?? "");

/** Presses the key until the focus is on a control of that name. */
const pressTo = (page: Page, key: string, name: RegExp) => pressUntil(page, key, name, focusedName);

test("with a remote control alone, films of a torrent are chosen, downloaded, played and deleted", async () => {
  const app = await startApp({ tv: true });
  const { page } = app;
  await page.locator(".poster-card").first().waitFor();
  await page.goto(`${app.host.origin}/torrents`);
  await expectFocus(page, "new-torrent");
  await press(page, "Enter", "torrent-source");
  // Puts the whole link in at once, without a key press for each character.
  await page.keyboard.insertText(await magnetOfLandscapes());
  await press(page, "Enter", "add-torrent");

  await pressTo(page, "ArrowUp", /^CAMBIAR/);
  await pressTo(page, "ArrowDown", /^SELECCIONAR/);
  await page.keyboard.press("Enter");
  await pressTo(page, "ArrowDown", /Alba en la sierra/);
  await page.keyboard.press("Enter");
  // Down may lead to either of the two buttons; the step to the right then ends on the wanted one.
  await pressTo(page, "ArrowDown", /Cancelar|Aceptar/);
  await pressTo(page, "ArrowRight", /Aceptar/);
  await page.keyboard.press("Enter");
  // One of the three films was taken out of the choice, so two are left to download.
  await page.getByText("2 de 3").waitFor();
  await pressTo(page, "ArrowDown", /Cancelar|Descargar/);
  await pressTo(page, "ArrowRight", /Descargar/);
  await page.keyboard.press("Enter");
  await page.getByText(/^Completado · 4\.\d MiB \/ 4\.\d MiB$/).waitFor();

  await pressTo(page, "ArrowUp", /^Paisajes/);
  await page.keyboard.press("Enter");
  await expectFocus(page, "tab-0");
  await press(page, "ArrowRight", "tab-1");
  await page.keyboard.press("Enter");
  await pressTo(page, "ArrowDown", /^La bahía\.mp4/);
  await page.keyboard.press("Enter");
  const film = inFront(page).locator("video");
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(1);
  await page.keyboard.press("Escape");
  await film.waitFor({ state: "detached" });
  // Closing the player must give the focus back to the film it was opened from, or a remote
  // control would have lost its place.
  await expect.poll(() => focusedName(page)).toMatch(/^La bahía\.mp4/);

  await page.keyboard.press("Escape");
  await expect.poll(() => focusedName(page)).toMatch(/^Paisajes/);
  // The data folder is this test's own, so the first entry is the folder of the one torrent. It is
  // looked up now because the list no longer names it after the deletion.
  const folder = join(app.dataDir, "downloads", (await readdir(join(app.dataDir, "downloads")))[0]!);
  expect(await readdir(folder)).toHaveLength(1);
  await page.keyboard.press("ArrowRight");
  await page.keyboard.press("Enter");
  // Without this choice the check of the disk at the end would have nothing to prove, since
  // removing from the list and deleting files are separate things.
  await pressTo(page, "ArrowDown", /Eliminar también del disco/);
  await page.keyboard.press("Enter");
  await pressTo(page, "ArrowRight", /Aceptar/);
  await page.keyboard.press("Enter");
  await page.getByText(/^No hay descargas torrent/).waitFor();
  // Polled, because the files may go a little later than the entry in the list. The folder itself
  // has to remain, as reading a missing one fails.
  await expect.poll(() => readdir(folder)).toEqual([]);
  await app.close();
});

test("the torrent of a title leads from its page to the list of torrents", async () => {
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Biblioteca" }).click();
  await page.getByRole("tab", { name: "Descargas web" }).click();
  await page.getByRole("button", { name: "Abrir configuración" }).click();
  const allowed = page.getByRole("switch", { name: "Habilitar descargas de video" });
  await allowed.click();
  await page.getByRole("button", { name: "Continuar" }).click();
  // The switch turns on only after the question has been answered, so its state is polled and not
  // read at once.
  await expect.poll(() => allowed.isChecked()).toBe(true);
  await page.getByRole("button", { name: "Inicio" }).click();
  await page.locator(".poster-card[data-key]", { hasText: "Corre, Abril" }).first().click();
  await inFront(page).getByRole("button", { name: "Más opciones" }).click();
  await page.getByRole("button", { name: "Descargar video" }).click();
  const dialog = page.getByRole("dialog", { name: "Agregar torrent" });
  await dialog.getByRole("heading", { name: "Corre, Abril" }).waitFor();
  await dialog.getByRole("button", { name: "Descargar" }).click();
  await inFront(page)
    .getByText(/^Completado/)
    .waitFor();

  await page.getByRole("button", { name: "Abrir contenido" }).click();
  // A well-formed link with a made-up hash of forty ones. The dialog shows its status while it
  // looks for the torrent, and Cancel must close it during that time.
  await page.getByRole("textbox").fill(`magnet:?xt=urn:btih:${"1".repeat(40)}`);
  await page.locator(".dialog").getByRole("button", { name: "Descargar", exact: true }).click();
  await dialog.getByRole("status").waitFor();
  await dialog.getByRole("button", { name: "Cancelar" }).click();
  await dialog.waitFor({ state: "detached" });
  await app.close();
});
