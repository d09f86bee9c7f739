/*
 * Runs the sample receivers program as a child process and opens the screen it announces in a
 * second page of the application's browser context. The returned object reads the film from that
 * page and ends the process. The two other functions click through the application's own dialogs
 * to connect and to send.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { resolve } from "node:path";
import { createInterface } from "node:readline";
import type { Page } from "playwright-core";
import { inFront } from "../harness.ts";

const main = resolve(import.meta.dirname, "../../sample/receivers/main.ts");

/** A sample television in the network, with its screen in a page beside the application's. */
export interface Television {
  readonly screen: Page;
  /** Seconds. */
  film(): Promise<{ readonly paused: boolean; readonly currentTime: number }>;
  turnOff(): void;
}

export async function startTelevision(page: Page, name: string): Promise<Television> {
  const receivers = spawn(process.execPath, ["--disable-warning=ExperimentalWarning", main, "--name", name], {
    stdio: ["pipe", "pipe", "inherit"],
  });
  // The first line the child prints is JSON holding the url of the screen, so nothing can be
  // opened before it arrives.
  const [line] = await once(createInterface(receivers.stdout), "line");
  const screen = await page.context().newPage();
  await screen.goto(JSON.parse(line).url);
  await screen.getByText(name).waitFor();
  // The new page has come to the front, and the steps that follow belong to the application's
  // page.
  await page.bringToFront();
  return {
    screen,
    film: () =>
      screen.locator("video").evaluate(({ paused, currentTime }: HTMLVideoElement) => ({ paused, currentTime })),
    turnOff: () => void receivers.kill(),
  };
}

/** From the page in front. */
export async function connectTo(page: Page, button: string, name: string): Promise<void> {
  await page.getByRole("button", { name: button }).click();
  // A pattern lets the button carry other text around the name.
  await page.getByRole("button", { name: new RegExp(name) }).click();
  await page.getByRole("button", { name: "Entendido" }).click();
}

/** The title whose page is in front. */
export async function sendTo(page: Page, name: string): Promise<void> {
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  await page.getByRole("button", { name: `Enviar a ${name}` }).click();
  // Without exact, "Enviar" would also match "Enviar a …".
  await page.getByRole("button", { name: "Enviar", exact: true }).click();
}
