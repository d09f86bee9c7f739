/*
 * Plays a film while the link between page and host is cut, frozen or lost with the host's
 * process, and checks that the player still obeys and keeps its place. The first test replaces the
 * page's WebSocket class to get hold of the connections; the second kills the host and waits for
 * the page to load itself again.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";

declare const sockets: WebSocket[];

/** As when a device has slept. */
const breakConnection = (page: Page) =>
  page.evaluate(() => void sockets.at(-1)!.dispatchEvent(new CloseEvent("close", { code: 1006 })));

test("a film, its player and the rest go on after a broken connection; only a silent host is told of", async () => {
  const app = await startApp();
  const { page } = app;
  // An init script runs before the page's own code at each load, hence the reload below. Every
  // load starts with an empty list.
  await page.addInitScript(() => {
    const kept: WebSocket[] = [];
    Object.assign(window, {
      sockets: kept,
      WebSocket: class extends WebSocket {
        constructor(...address: ConstructorParameters<typeof WebSocket>) {
          super(...address);
          kept.push(this);
        }
      },
    });
  });
  await page.reload();
  await page.getByRole("button", { name: "Omitir" }).click();
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  const player = page.frameLocator("iframe.native-player");
  const second = () => player.locator("video").evaluate((video: HTMLVideoElement) => video.currentTime);
  await expect.poll(second).toBeGreaterThan(1);

  await breakConnection(page);
  await page.keyboard.press("3");
  await expect.poll(second).toBeGreaterThan(31);

  // SIGSTOP freezes the process without ending it, so a new connection finds nobody to answer and
  // the dialog has to appear.
  app.host.process.kill("SIGSTOP");
  await breakConnection(page);
  const news = page.getByRole("dialog", { name: "Se perdió la conexión" });
  // A host that stands still can't be ended
  await news.waitFor().finally(() => app.host.process.kill("SIGCONT"));
  await news.waitFor({ state: "detached" });
  await page.keyboard.press("7");
  await expect.poll(second).toBeGreaterThan(71);

  await player.getByRole("button", { name: "Volver" }).click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).waitFor();
  // One socket from the load and at least one more after each of the two breaks make three.
  expect(await page.evaluate(() => sockets.length)).toBeGreaterThan(2);
  await app.close();
});

test("after a restart of the host a film goes on where it was", async () => {
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  const video = page.frameLocator("iframe.native-player").locator("video");
  const second = () => video.evaluate(({ currentTime }: HTMLVideoElement) => currentTime);
  await expect.poll(second).toBeGreaterThan(1);
  await page.keyboard.press("3");
  await expect.poll(second).toBeGreaterThan(31);

  // A mark on window is lost when the document is replaced, so its absence proves that the page
  // has loaded anew.
  await page.evaluate(() => Object.assign(window, { isOld: true }));
  // SIGKILL leaves the host no chance to save anything on its way out; the place must have been
  // kept before.
  await app.restartHost("SIGKILL");
  await page.waitForFunction(() => !("isOld" in window));
  await expect.poll(second).toBeGreaterThan(31);
  await app.close();
});
