/*
 * Opens web pages inside the application and checks that clicks, text and scrolling reach them. A
 * small local server plays the web site: its page sends what happens on it to /said, the server
 * adds that to a list, and the tests poll the newest entry. This works the same whether the page
 * stands in a frame or is shown as pictures, where the test can't look into it. The last test does
 * without this site and follows a source of the application that needs a press on a page.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";

/**
 * Shared by the tests and not emptied between them, so an expected text should differ from the one
 * that was last before the step.
 */
const said: string[] = [];
/** Tells what was done on its page. */
const site = createServer((request, response) => {
  // A request carries only its path, and URL needs a base to read it; the host name given here is
  // not used.
  const { pathname, searchParams } = new URL(request.url!, "http://site");
  if (pathname === "/said") said.push(searchParams.get("text")!);
  // With this header a browser refuses to show the page in a frame. All other paths may be framed.
  if (pathname === "/unframed") response.setHeader("X-Frame-Options", "DENY");
  response.setHeader("Content-Type", "text/html");
  response.end(`<!doctype html><title>Site</title>
    <style>* { margin: 0; font: 24px sans-serif } button, input { display: block; width: 100%; height: 150px }</style>
    <script>const say = (text) => fetch("/said?text=" + encodeURIComponent(text))</script>
    <input onchange="say(value)">
    <button onclick="document.documentElement.requestFullscreen().then(() => say('full'))">Full screen</button>
    <div style="height: 3000px"></div><button onclick="say('end')">End</button>
    <script>onscroll = () => scrollY + innerHeight > document.body.scrollHeight - 2 && say("bottom")</script>
    <script>say("cookies " + document.cookie + "; framed " + (parent !== window))</script>`);
});

beforeAll(() => new Promise<void>((listening) => site.listen(0, listening)));
afterAll(() => {
  // Connections that browsers keep open would otherwise hold up the closing of the server.
  site.closeAllConnections();
  site.close();
});

/**
 * Gives back a polling expectation, so a caller has to add a matcher and await it.
 */
const lastSaid = () => expect.poll(() => said.at(-1));

/** As after a reload of a page that the application had opened. */
async function openWebPage(page: Page, path: string): Promise<void> {
  // The application has to be up first, because the list of pages read below is its own entry in
  // the history.
  await page.locator(".poster-card, .tv-main-layout").first().waitFor();
  const url = `http://localhost:${(site.address() as AddressInfo).port}${path}`;
  await page.evaluate((address) => {
    const { state } = history;
    const pages = [...state.pages, { name: "/webViewPage", arguments: { url: address } }];
    // The state of a history entry outlives a reload, so the application starts again with the web
    // page on top of the pages it had.
    history.replaceState({ ...state, pages }, "");
  }, url);
  await page.reload();
}

test("A page that allows it shows in a frame; another one as pictures that take clicks, text and full screen", async () => {
  const { page } = await startApp();
  await openWebPage(page, "/framed");
  await page.frameLocator(".web-view-tab__frame").getByRole("button", { name: "End" }).waitFor();
  await lastSaid().toBe("cookies ; framed true");
  await inFront(page).getByRole("button", { name: "Cerrar" }).click();
  // The closed page must be gone before the next one is opened, as openWebPage adds to the pages
  // that the history holds at that moment.
  await page.locator(".web-view-tab__frame").waitFor({ state: "detached" });

  await openWebPage(page, "/unframed");
  const surface = page.getByRole("textbox", { name: "Página web" });
  await lastSaid().toBe("cookies ; framed false");
  // The input and the button below it are 150 pixels high each, so y 60 meets the input and y 200,
  // further down, the button.
  await surface.click({ position: { x: 300, y: 60 } });
  await page.keyboard.type("Órbita 7");
  // Enter makes the input report its change; typing alone would send nothing.
  await page.keyboard.press("Enter");
  await lastSaid().toBe("Órbita 7");

  const notice = page.getByText("Esta página se ve aquí sin sonido.");
  await notice.waitFor();
  await surface.click({ position: { x: 300, y: 200 } });
  // The notice goes while the page is in full screen and returns when the application's own
  // document leaves it.
  await notice.waitFor({ state: "detached" });
  await page.evaluate(() => document.exitFullscreen());
  await notice.waitFor();
});

test("On a TV the arrow keys move a pointer that presses and scrolls, and back leads out", async () => {
  const { page } = await startApp({ tv: true });
  await openWebPage(page, "/framed");
  // On a TV even a page that allows frames is shown without one.
  await lastSaid().toBe("cookies ; framed false");
  await page.keyboard.down("ArrowDown");
  // The key is held until the page itself reports its end, so the test needs no number of presses.
  await lastSaid().toBe("bottom");
  await page.keyboard.up("ArrowDown");
  // From the notice below the page up to its last button.
  await page.keyboard.down("ArrowUp");
  const mark = page.locator(".tv-pointer__mark");
  // The pointer keeps moving between two looks. A short interval lets the key go before the
  // pointer has passed the button, which is 150 pixels high.
  await expect.poll(async () => (await mark.boundingBox())!.y, { interval: 20 }).toBeLessThan(920);
  await page.keyboard.up("ArrowUp");
  await page.keyboard.press("Enter");
  await lastSaid().toBe("end");
  await page.keyboard.press("Escape");
  await page.locator(".streamed-page").waitFor({ state: "detached" });
});

test("Without a browser to drive, a page that can't be framed says what is missing", async () => {
  const { page } = await startApp({ settings: { browserPath: "/nowhere/chromium" } });
  // The path that refuses frames is needed here, since a framed page would show without a browser
  // to drive.
  await openWebPage(page, "/unframed");
  await page.getByRole("heading", { name: "Falta un navegador" }).waitFor();
});

test("The engine asks for a press on a page: the dialog ends with it, or when the user closes it", async () => {
  const { page } = await startApp({ viewport: { width: 390, height: 844 } });
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Configuración" }).click();
  await page.getByText("Mostrar opciones de video").click();
  await page.goBack();
  await page.getByRole("button", { name: "Buscar" }).first().click();
  await page.getByText("En este sitio").click();
  await inFront(page).locator("input").fill("invernadero");
  await page.keyboard.press("Enter");
  await inFront(page).getByRole("button", { name: "Noche en el invernadero" }).first().click();

  const dialog = page.getByRole("dialog", { name: "Lumora" });
  const surface = dialog.getByRole("textbox", { name: "Lumora" });
  const playSourceOnPage = async () => {
    await inFront(page).locator(".details-primary-action").click();
    await page.getByRole("button", { name: /Alba.*Lumora · Web/ }).click();
    // Waits for the first picture, since before it there is nothing of the page to see or press.
    await dialog.locator("img[src]").waitFor();
  };
  await playSourceOnPage();
  await dialog.getByRole("button", { name: "Cerrar" }).click();
  await dialog.waitFor({ state: "detached" });
  // The other source plays instead, and waits while the dialog is above it again
  const player = page.frameLocator("iframe.native-player");
  const isPaused = () => player.locator("video").evaluate((video: HTMLVideoElement) => video.paused);
  await expect.poll(isPaused).toBe(false);
  await player.getByRole("button", { name: "Fuentes" }).click();
  await player.getByRole("button", { name: "Alba" }).first().click();
  await dialog.locator("img[src]").waitFor();
  // The field has the focus without a click, so keys go to the page at once.
  expect(await surface.evaluate((field) => field === document.activeElement)).toBe(true);
  expect(await isPaused()).toBe(true);
  await dialog.getByRole("button", { name: "Cerrar" }).click();
  // Closing the dialog without the press leaves the film that played before, and it goes on by
  // itself.
  await expect.poll(isPaused).toBe(false);
  await player.getByRole("button", { name: "Volver" }).click();
  await playSourceOnPage();
  // The page's button stands just below its middle.
  const { width, height } = (await surface.boundingBox())!;
  await surface.click({ position: { x: width / 2, y: height / 2 + 35 } });
  // Nobody presses "Cerrar" this time: the press on the page is what ends the dialog.
  await dialog.waitFor({ state: "detached" });
});
