/*
 * Goes through the frame around the pages: the tour, the bar and the rail, the television menu,
 * and the way out of the application. Window width decides between bar and rail, scrolling hides
 * the bar, and back or Escape leads step by step to the question whether to leave. Steps build on
 * the page and focus that the ones before left behind, so their order matters. The tests don't
 * close their apps; the harness does so after the last one and reports page errors then.
 */
import { expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";
import { expectFocus, focusedKey, press, pressUntil } from "./remote_control.ts";

const questionText = "¿Salir de la aplicación?";

const film = /^Lumora1-/;

test("the first run shows the tour; the navigation follows width and scrolling; back asks before it leaves", async () => {
  // One pixel narrower than the 720 at which the rail is expected further down.
  const { page, host } = await startApp({ viewport: { width: 719, height: 800 } });
  const bar = page.locator(".main-navigation-bar");
  const rail = page.locator(".main-navigation-rail");
  const tour = page.getByRole("dialog", { name: "Cambiar de sitio" });
  await tour.waitFor();
  // Another window takes over: the tour isn't in the way, and comes again
  await (await page.context().newPage()).goto(host.origin);
  // The first page has lost its place to the new window, and takes it back with "Continuar aquí".
  await page.bringToFront();
  await page.getByRole("button", { name: "Continuar aquí" }).click();
  await tour.waitFor();
  // As when it was tapped just before
  await page.getByRole("button", { name: "Vértice" }).first().dispatchEvent("click");
  // The click is dispatched to the button itself, as the tour lies over it. Opening a film this
  // way removes the tour without finishing it, so it is there again after the reload.
  await tour.waitFor({ state: "detached" });
  await inFront(page).locator(".details-primary-action").waitFor();
  await page.goBack();
  await page.reload();
  await tour.getByRole("button", { name: "Omitir" }).click();

  // The home page changes its height when it is left; that is no scrolling.
  await page.setViewportSize({ width: 390, height: 844 });
  // Wheel events go to what is under the mouse, so it has to be over the list first.
  await page.getByRole("button", { name: "Recién llegadas" }).hover();
  await page.mouse.wheel(0, 1500);
  await expect.poll(() => bar.getAttribute("data-hidden")).toBe("true");
  await page.mouse.wheel(0, -60);
  await expect.poll(() => bar.getAttribute("data-hidden")).toBeNull();
  const height = () => page.locator(".sections-view").evaluate((home) => home.scrollHeight);
  const heightBefore = await height();
  await bar.getByRole("button", { name: "Biblioteca" }).click();
  await expect.poll(height).not.toBe(heightBefore);
  // Two frames give the page time to react to the new height. Checked sooner, the bar might still
  // be visible and be hidden a moment later.
  await page.evaluate(() => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))));
  expect(await bar.getAttribute("data-hidden")).toBeNull();
  await page.setViewportSize({ width: 719, height: 800 });
  await bar.getByRole("button", { name: "Configuración" }).click();
  await page.getByText("Modo TV").hover();
  await page.mouse.wheel(0, 300);
  await expect.poll(() => bar.getAttribute("data-hidden")).toBe("true");
  await page.mouse.wheel(0, -100);
  await expect.poll(() => bar.getAttribute("data-hidden")).toBeNull();

  for (const [width, railWidth] of [
    [720, 96],
    [1100, 220],
  ] as const) {
    await page.setViewportSize({ width, height: 800 });
    // While there is no rail the width is undefined, and the poll goes on until the layout has
    // changed.
    await expect.poll(async () => (await rail.boundingBox())?.width).toBe(railWidth);
    expect(await bar.count()).toBe(0);
  }

  // Back from the settings leads to the home page. There the next back asks, another one takes the
  // question away, and Escape brings it up again.
  await page.goBack();
  await page.locator(".site-selector-chip").waitFor();
  const question = page.getByText(questionText);
  await page.goBack();
  await question.waitFor();
  await page.goBack();
  await question.waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Sí, salir" }).click();
  await page.getByText("Lumora se ha cerrado").waitFor();
  // The exit code is null while the host runs, so 0 shows that leaving has ended the process, and
  // without a failure.
  await expect.poll(() => host.process.exitCode).toBe(0);
});

test("a phone switched to the TV interface is switched back with arrow keys alone", async () => {
  const { page } = await startApp();
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Configuración" }).click();
  await page.getByText("Modo TV").click();
  await page.getByRole("radio", { name: "Interfaz de TV" }).click();
  await page.getByText("Se aplicará la próxima vez que abras la app.").waitFor();
  // The chosen interface is used from the next load on.
  await page.reload();

  await expectFocus(page, film);
  await press(page, "ArrowLeft", "tv-menu-0");
  await pressUntil(page, "ArrowDown", /^tv-menu-3$/);
  await page.keyboard.press("Enter");
  await page.getByText("Configuración para TV").waitFor();
  await press(page, "Escape", film);
  await press(page, "ArrowLeft", "tv-menu-0");
  await pressUntil(page, "ArrowDown", /^tv-menu-mode$/);
  await press(page, "Enter", "tv");
  await press(page, "ArrowDown", "mobile");
  await page.keyboard.press("Enter");
  await page.getByText("Se aplicará la próxima vez que abras la app.").waitFor();
  await page.reload();
  await page.locator(".main-navigation-rail").waitFor();
});

test("on a narrow screen back leads the arrow keys to the navigation and again asks to leave", async () => {
  const { page } = await startApp({ viewport: { width: 390, height: 844 } });
  await page.getByRole("button", { name: "Omitir" }).click();
  for (let presses = 0; presses < 4; presses++) await page.keyboard.press("ArrowDown");
  // The focused card is remembered, because the way up from the navigation must lead back to the
  // same one.
  const card = await focusedKey(page);
  await press(page, "Escape", "destination-0");
  await press(page, "ArrowUp", card);
  // From a card the first Escape moves to the navigation, and the second one, pressed there, asks.
  await press(page, "Escape", "destination-0");
  await page.keyboard.press("Escape");
  await page.getByText(questionText).waitFor();
});
