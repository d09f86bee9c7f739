/*
 * Sends a film from the app to a sample television in a process of its own, once for each casting
 * protocol. The television prints the address of its screen, which the test opens in a second page
 * to read the real state of the video there. The app's page does the steering, so each command is
 * checked by its effect at the other end.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { resolve } from "node:path";
import { createInterface } from "node:readline";
import { afterEach, expect, test } from "vitest";
import { inFront, startApp } from "./harness.ts";

const main = resolve(import.meta.dirname, "../sample/receivers/main.ts");
/**
 * Does nothing until a television has been started, so the cleanup also works when a test fails
 * before that. Afterwards it ends the process even if the test breaks off.
 */
let stop: () => unknown = () => {};
afterEach(() => stop());

test.each([
  { protocol: "googleCast", button: "Google Cast" },
  { protocol: "airPlay", button: "Transmitir" },
  { protocol: "dlna", button: "Transmitir" },
])(
  "a film really plays on a television that speaks $protocol, and is steered from here",
  async ({ protocol, button }) => {
    // The process id keeps this television apart from those of other runs on the same network.
    const name = `TV ${process.pid} ${protocol}`;
    const television = spawn(process.execPath, ["--disable-warning=ExperimentalWarning", main, "--name", name], {
      stdio: ["pipe", "pipe", "inherit"],
    });
    stop = () => television.kill();
    // The first line of output is JSON with the address of the screen, so nothing can go on before
    // it arrives.
    const [line] = await once(createInterface(television.stdout), "line");
    const app = await startApp({ settings: { castProtocols: protocol } });
    const { page } = app;
    const screen = await page.context().newPage();
    await screen.goto(JSON.parse(line).url);
    await screen.getByText(name).waitFor();
    // The new page for the screen is in front until now.
    await page.bringToFront();

    // It may lie over what is to be pressed.
  const notice = page.getByRole("button", { name: "No volver a mostrar" });
  await page.addLocatorHandler(notice, () => notice.click());

  await page.getByRole("button", { name: "Omitir" }).click();
    await page.getByRole("button", { name: button }).click();
    await page.getByRole("button", { name: new RegExp(name) }).click();
    await page.getByRole("button", { name: "Entendido" }).click();
    await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
    await inFront(page).getByText("Ver ahora").click();
    await page.getByRole("button", { name: `Enviar a ${name}` }).click();
    await page.getByRole("button", { name: "Enviar", exact: true }).click();

    const film = () =>
      screen.locator("video").evaluate(({ paused, currentTime }: HTMLVideoElement) => ({ paused, currentTime }));
    await expect.poll(async () => (await film()).currentTime, { timeout: 30_000 }).toBeGreaterThan(1);
    await page.goBack();
    await page.getByRole("button", { name: "Pausar" }).click();
    await expect.poll(film).toMatchObject({ paused: true });
    await page.locator(".cast-mini-bar__open").click();
    const controls = page.getByRole("dialog", { name: "Controles de la transmisión" });
    // The film is paused, so its time can grow only by the jump: from 4 s it gets to about 14 s,
    // past the bound of 13 s.
    const before = (await film()).currentTime;
    await controls.getByRole("button", { name: "Adelantar 10 s" }).click();
    await expect.poll(async () => (await film()).currentTime, { timeout: 15_000 }).toBeGreaterThan(before + 9);
    await controls.getByRole("button", { name: "Detener" }).click();
    await screen.locator("[data-state=rest]").waitFor();
    await page.locator(".cast-mini-bar").waitFor({ state: "detached" });
    await app.close();
  },
);
