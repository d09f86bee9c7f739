import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { startApp } from "./harness.ts";

const questionText = "¿Salir de la aplicación?";

async function press(page: Page, ...keys: readonly string[]): Promise<void> {
  for (const key of keys) await page.keyboard.press(key);
}

const focusedKey = (page: Page) => page.evaluate(() => (document.activeElement as HTMLElement).dataset.key ?? null);

test("the first run shows the tour; the navigation follows width and scrolling; back asks before it leaves", async () => {
  const { page, host } = await startApp({ viewport: { width: 719, height: 800 } });
  const bar = page.locator(".main-navigation-bar");
  const rail = page.locator(".main-navigation-rail");
  const tour = page.getByRole("dialog", { name: "Cambiar de sitio" });
  await tour.getByRole("button", { name: "Omitir" }).click();

  await bar.getByRole("button", { name: "Settings" }).click();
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
    await expect.poll(async () => (await rail.boundingBox())?.width).toBe(railWidth);
    expect(await bar.count()).toBe(0);
  }

  await page.goBack();
  await page.locator(".site-selector-chip").waitFor();
  const question = page.getByText(questionText);
  await page.goBack();
  await question.waitFor();
  await page.goBack();
  await question.waitFor({ state: "detached" });
  await press(page, "Escape");
  await page.getByRole("button", { name: "Sí, salir" }).click();
  await page.getByText("Lumora se ha cerrado").waitFor();
  await expect.poll(() => host.process.exitCode).toBe(0);
});

test("a phone switched to the TV interface is switched back with arrow keys alone", async () => {
  const { page } = await startApp();
  await page.getByRole("button", { name: "Configuración" }).click();
  await page.getByText("Modo TV").click();
  await page.getByRole("radio", { name: "Interfaz de TV" }).click();
  await page.getByText("Se aplicará la próxima vez que abras la app.").waitFor();
  await page.reload();

  await page.locator(".tv-main-layout").waitFor();
  await page.locator(".tv-main-layout__content :focus").waitFor();
  await press(page, "ArrowLeft");
  expect(await focusedKey(page)).toBe("tv-menu-0");
  await press(page, "ArrowDown", "ArrowDown", "ArrowDown", "Enter");
  await page.getByText("Configuración para TV").waitFor();
  await press(page, "Escape", "ArrowLeft");
  expect(await focusedKey(page)).toBe("tv-menu-0");
  await press(page, "ArrowDown", "ArrowDown", "ArrowDown", "ArrowDown", "Enter");
  await expect.poll(() => focusedKey(page)).toBe("tv");
  await press(page, "ArrowDown", "Enter");
  await page.getByText("Se aplicará la próxima vez que abras la app.").waitFor();
  await page.reload();
  await page.locator(".main-navigation-rail").waitFor();
});

test("on a narrow screen back leads the arrow keys to the navigation and again asks to leave", async () => {
  const { page } = await startApp({ viewport: { width: 390, height: 844 } });
  await page.getByRole("button", { name: "Omitir" }).click();
  await press(page, "ArrowDown", "ArrowDown", "ArrowDown", "ArrowDown");
  const card = await focusedKey(page);
  await press(page, "Escape");
  expect(await focusedKey(page)).toBe("destination-0");
  await press(page, "ArrowUp");
  expect(await focusedKey(page)).toBe(card);
  await press(page, "Escape", "Escape");
  await page.getByText(questionText).waitFor();
});
