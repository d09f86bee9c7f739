/*
 * Opens title pages in a browser and checks that they hold still: while answers arrive, while a
 * source list grows, on the way back, and when keys move the focus. Most checks take a position or
 * height, cause the change, and compare. The first test also holds back the host's messages
 * through a gate, to see the page as it is before any answer.
 */
import type { Locator, Page } from "playwright-core";
import { expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";

/** Between the page and its host; while it is closed, nothing more arrives. */
async function putGate(page: Page): Promise<{ close(): void; open(): void }> {
  // Null while the gate is open; a list, even an empty one, means closed. Messages from the host
  // are kept in it in the order they came.
  let waiting: (() => void)[] | null = null;
  await page.routeWebSocket(/./, (toPage) => {
    // A routed socket reaches no server by itself, so both directions have to be passed on by
    // hand. Only the one towards the page can be held back; requests still reach the host.
    const toHost = toPage.connectToServer();
    toPage.onMessage((message) => toHost.send(message));
    toHost.onMessage((message) => {
      if (waiting) waiting.push(() => toPage.send(message));
      else toPage.send(message);
    });
  });
  return {
    close: () => (waiting = []),
    open: () => {
      const late = waiting ?? [];
      // Reset before the late messages go out, in their old order, so that those arriving from now
      // on are passed on directly.
      waiting = null;
      for (const send of late) send();
    },
  };
}

test("a title shows before any answer and moves little when it comes; person, series, tabs and back keep the place", async () => {
  const app = await startApp({ viewport: { width: 390, height: 844 } });
  const { page } = app;
  const gate = await putGate(page);
  // Routing takes hold only of sockets opened after it was set up, so the page has to connect
  // anew.
  await page.reload();
  await inFront(page).locator(".poster-card img").first().waitFor();
  await page.getByRole("button", { name: "Omitir" }).click();

  const poster = inFront(page).getByRole("button", { name: "Vértice" }).first();
  await poster.scrollIntoViewIfNeeded();
  await poster.locator("img").waitFor();
  // Closed only now that the poster's picture has loaded: what the title page shows next must come
  // from what the page already has.
  gate.close();
  await poster.click();
  await inFront(page).getByRole("heading", { name: "Vértice" }).waitFor();
  await inFront(page).locator(".details-hero__poster img").waitFor();
  const play = inFront(page).locator(".details-primary-action");
  expect(await play.textContent()).toBe("Actualizando fuentes...");
  const before = await play.boundingBox();
  gate.open();
  await expect.poll(() => play.textContent()).toBe("Ver ahora");
  // The whole box is compared, so the button may neither move nor change its size when its label
  // and the facts around it arrive.
  expect(await play.boundingBox()).toEqual(before);

  await inFront(page).locator(".actor-card", { hasText: "Paloma Treviana" }).click();
  const titles = inFront(page).getByRole("group", { name: "Títulos conocidos" });
  const series = titles.getByRole("button", { name: "Detectives de tejado" });
  // Brings the end of the row into view at once. A smooth scroll could still be running when the
  // position is taken below.
  await titles.locator("xpath=..").evaluate((row) => row.scrollTo({ left: row.scrollWidth, behavior: "instant" }));
  await series.scrollIntoViewIfNeeded();
  // Taken after both scrolls and just before leaving. The way back must restore the page's scroll
  // and the row's own to give the same box.
  const place = await series.boundingBox();
  await series.click();
  await inFront(page).getByRole("heading", { name: "Detectives de tejado" }).waitFor();
  const toEpisodes = inFront(page).getByRole("button", { name: "Episodios", exact: true });
  // Not `click`, which may scroll to the button's place in the page: that leads to the episodes too.
  await toEpisodes.dispatchEvent("click");
  await toEpisodes.waitFor({ state: "detached" });
  await inFront(page).locator(".series-seasons .media-grid").waitFor();
  const scroller = inFront(page).locator(".nested-scroll");
  const scrolled = () => scroller.evaluate((element) => element.scrollTop);
  await scroller.evaluate((element) => element.scrollTo({ top: element.scrollHeight, behavior: "instant" }));
  const endOfEpisodes = await scrolled();
  await inFront(page).getByRole("tab", { name: "Recomendaciones" }).click();
  // The other tab begins higher up, so the scroller must have moved before the return to the first
  // tab can prove anything.
  await expect.poll(scrolled).toBeLessThan(endOfEpisodes);
  await inFront(page).getByRole("tab", { name: "Detalles" }).click();
  // Late pictures and facts above may still move it a little.
  await expect.poll(scrolled).toBeGreaterThan(endOfEpisodes - 50);

  await page.goBack();
  await titles.waitFor();
  expect(await series.boundingBox()).toEqual(place);
  await app.close();
});

test("a double tap makes one favourite; the source list keeps its place while slow sites add to it", async () => {
  const { page } = await startApp({ viewport: { width: 390, height: 844 } });
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Configuración" }).click();
  await page.getByText("Mostrar opciones de video").click();
  await page.goBack();
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();

  await inFront(page).getByRole("button", { name: "Más opciones" }).click();
  const options = page.getByRole("dialog", { name: "Vértice" });
  // The second tap comes before the first is surely answered, and must not take the favourite away
  // again.
  await options.getByText("Añadir a favoritos").dblclick();
  await options.getByText("Eliminar de favoritos").waitFor();
  await page.keyboard.press("Escape");
  await inFront(page).locator(".details-primary-action").click();

  const sheet = page.getByRole("dialog", { name: "Elige una fuente" });
  await sheet.getByRole("button").first().waitFor();
  // Taken while only the first sources are there. The poll below waits for more buttons, and the
  // sheet must then be as high as before.
  const [heightOfFew, few] = [await heightOf(sheet), await sheet.getByRole("button").count()];
  await expect.poll(() => sheet.getByRole("button").count()).toBeGreaterThan(few);
  expect(await heightOf(sheet)).toBe(heightOfFew);
});

test("keys reach the play button of a phone that lies on its side, and the header opens around it", async () => {
  const { page } = await startApp({ viewport: { width: 844, height: 390 } });
  await page.getByRole("button", { name: "Omitir" }).click();
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  const play = inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" });
  await play.waitFor();
  const place = await play.boundingBox();
  const scroller = inFront(page).locator(".nested-scroll");
  const scrolled = () => scroller.evaluate((element) => element.scrollTop);
  await inFront(page).getByRole("tab", { name: "Detalles" }).focus();
  // Scrolls the header away while the focus stays on the tab, so that Shift+Tab has to bring the
  // play button back to where it first stood.
  await scroller.evaluate((element) => element.scrollTo({ top: 600, behavior: "instant" }));
  await expect.poll(scrolled).toBeGreaterThan(300);
  await page.keyboard.press("Shift+Tab");
  await expect.poll(() => play.boundingBox()).toEqual(place);
  expect(await play.evaluate((element) => element === document.activeElement)).toBe(true);
});

test("on a wide screen arrow keys pass the play button on their way between the way back and the tabs", async () => {
  const { page } = await startApp();
  await page.getByRole("button", { name: "Omitir" }).click();
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).waitFor();
  await inFront(page).locator("[data-key=back]").focus();
  // The last step goes up again, since the way to the tabs and the way back from them could lead
  // past the button differently.
  for (const [key, name] of [
    ["ArrowDown", "Ver ahora"],
    ["ArrowDown", "Detalles"],
    ["ArrowUp", "Ver ahora"],
  ]) {
    await page.keyboard.press(key!);
    await expect.poll(() => page.locator(":focus").textContent()).toBe(name);
  }
});

/**
 * The layout height, which a transform during an animation doesn't change.
 */
const heightOf = (view: Locator) => view.evaluate((element) => (element as HTMLElement).offsetHeight);
