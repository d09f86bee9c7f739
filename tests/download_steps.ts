/*
 * Steps shared by the download tests: switching downloads on in the settings, and finding the
 * button that starts one.
 */
import type { Page } from "playwright-core";
import { expect } from "vitest";

/**
 * Expects the first start's dialog to be open, and ends on the settings page, which the caller has
 * to leave.
 */
export async function allowDownloads(page: Page): Promise<void> {
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Configuración" }).click();
  const allowed = page.getByRole("switch", { name: /^Habilitar descargas de video/ });
  await allowed.click();
  await page.getByRole("button", { name: "Continuar" }).click();
  // Whoever leaves the page sooner has not switched them on
  await expect.poll(() => allowed.isChecked()).toBe(true);
}

export const startButton = (page: Page) =>
  page.locator(".download-options").getByRole("button", { name: "Descargar video" });
