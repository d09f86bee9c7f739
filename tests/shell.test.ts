/*
 * Checks how the app starts, what it remembers and how it reports a start that fails. The tests
 * work through the page as a user would, and restart the host, reopen the page or damage the
 * stored data in between. Where the page alone can't tell, they read the startup log, the
 * downloaded diagnostics or the store's file.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { startApp } from "./harness.ts";

test("look, language and place outlive reloads and restarts; addresses lead to their pages", async () => {
  const app = await startApp({ viewport: { width: 390, height: 844 } });
  await app.page.getByRole("button", { name: "Omitir" }).click();
  await app.page.locator(".poster-card[data-key]").first().click();
  await app.page.waitForURL(/\/details\//);
  // Kept to be opened later in a page that didn't come to the title through the app.
  const title = app.page.url();
  await app.page.goBack();

  await app.page.getByRole("button", { name: "Configuración" }).click();
  await app.page.getByRole("radio", { name: "Océano" }).click();
  await app.page.getByRole("switch", { name: "Tema oscuro" }).click();
  await app.page.locator("[data-key=language]").click();
  await app.page.getByRole("menuitemradio", { name: "Inglés" }).click();
  await app.page.getByRole("heading", { name: "Settings" }).waitFor();
  // A reload leaves the host running; the restart further down shows that the choices were also
  // stored.
  await app.page.reload();
  await app.page.getByRole("heading", { name: "Settings" }).waitFor();

  await app.restartHost();
  await app.reopenPage();
  await app.page.getByRole("button", { name: "Settings" }).click();
  // Found by its English name, so this proves the language along with the look. The dark theme was
  // on before the click above, hence "false" below.
  expect(await app.page.getByRole("radio", { name: "Ocean" }).getAttribute("aria-checked")).toBe("true");
  expect(await app.page.getByRole("switch", { name: "Dark theme" }).getAttribute("aria-checked")).toBe("false");

  const link = await app.page.context().newPage();
  await link.goto(title);
  await link.locator(".title-details-page").waitFor();
  await link.goto(new URL("/nowhere", title).href);
  await link.getByText("Not found").waitFor();
  await link.getByRole("button", { name: "Back" }).click();
  await link.locator(".site-selector-chip").waitFor();
});

test("a start that another window cuts off says so, and is reported by the next one", async () => {
  const app = await startApp();
  await app.page.locator(".main-scaffold").waitFor();
  const cutOff = await app.page.context().newPage();
  // Resolves when the start has come to the message that is held back, so the other window takes
  // over halfway and not before or after.
  const reached = Promise.withResolvers<void>();
  // Has to be set before the page is opened, as only sockets opened later are caught. With a
  // handler for the page's messages, they reach the host only if passed on here; the one with
  // `isTelevision` is not.
  await cutOff.routeWebSocket(/\/link\?/, (page) => {
    const host = page.connectToServer();
    page.onMessage((message) => {
      if (String(message).includes("isTelevision")) reached.resolve();
      else host.send(message);
    });
  });
  await cutOff.goto(app.host.origin);
  await reached.promise;
  // Opens the app again while the other start is stuck, which cuts that one off. The new start
  // then writes the earlier one into the log, with the last milestone it reached.
  await app.reopenPage();
  const log = join(app.dataDir, "support", "diagnostics", "startup.log");
  await expect
    .poll(() => readFile(log, "utf8"))
    .toMatch(/PREVIOUS_STARTUP_INCOMPLETE\] session=\S+ milestone=native_core_started/);
  await app.page.locator(".main-scaffold").waitFor();
  // The button to go on here is the only one left in the window that was cut off.
  expect(await cutOff.getByRole("button").allTextContents()).toEqual(["Continuar aquí"]);
});

test("a store that can't be opened stops the start, stays as it is, and the remote control closes the screen", async () => {
  const dataDir = await mkdtemp(join(tmpdir(), "lumora-test-"));
  const store = join(dataDir, "support", "lumora_store.sqlite");
  await mkdir(join(dataDir, "support"));
  // These 8000 bytes don't begin with the header of an SQLite database, so it can't be opened as
  // one.
  await writeFile(store, "no store".repeat(1000));
  const { page, close } = await startApp({ tv: true, dataDir });
  await page.getByText("Lumora no pudo abrir todos los recursos persistentes.").waitFor();
  const focused = () => page.evaluate(() => document.activeElement?.textContent);
  expect(await focused()).toBe("Compartir diagnóstico");
  // Waiting begins before the key is pressed, or the download could start unnoticed.
  const download = page.waitForEvent("download");
  await page.keyboard.press("Enter");
  expect(await readFile(await (await download).path(), "utf8")).toContain(
    "lumora_resources_response initialized=false",
  );
  await page.keyboard.press("ArrowRight");
  expect(await focused()).toBe("Cerrar");
  // The unreadable store must be neither replaced nor repaired, so its content is compared whole.
  expect(await readFile(store, "utf8")).toBe("no store".repeat(1000));
  await page.keyboard.press("Enter");
  await page.getByText("Lumora se ha cerrado").waitFor();
  // The app is closed first, so that it no longer uses the folder when that is removed. As the
  // test made the folder itself, it also clears it away.
  await close();
  await rm(dataDir, { recursive: true });
});
