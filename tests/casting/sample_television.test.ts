/*
 * Plays films on sample televisions of three protocols and reads the outcome from the video on the
 * television's screen. The first group steers a film, also after the page is reloaded. The second
 * disconnects, checks that the film plays on without the page's control, and then takes it up
 * again by connecting anew. Small helpers at the end send either a title or a torrent, so both
 * kinds share the same steps.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { inFront, startApp } from "../harness.ts";
import { magnetOfLandscapes } from "../landscapes_torrent.ts";
import { connectTo, sendTo, startTelevision, type Television } from "./television.ts";

let television: Television | null = null;
afterEach(() => television?.turnOff());

// One run for each protocol. The button differs because it bears the name of Google Cast there and
// a general word for the other two.
test.each([
  { protocol: "googleCast", button: "Google Cast" },
  { protocol: "airPlay", button: "Transmitir" },
  { protocol: "dlna", button: "Transmitir" },
])(
  "a film really plays on a television that speaks $protocol, and is steered from here, by the next page too",
  async ({ protocol, button }) => {
    // The protocol is part of the name, so a television from the run before can't be taken for
    // this one.
    const name = `TV ${process.pid} ${protocol}`;
    const app = await startApp({ settings: { castProtocols: protocol } });
    const { page } = app;
    television = await startTelevision(page, name);
    const { film, screen } = television;
    // Asks the television's video, so the slider counts only if its change arrives there.
    const volume = () => screen.locator("video").evaluate((video: HTMLVideoElement) => video.volume);
    await page.getByRole("button", { name: "Omitir" }).click();
    await connectTo(page, button, name);
    await sendTitleTo(page, name);

    await expect.poll(async () => (await film()).currentTime).toBeGreaterThan(1);
    // The new page knows the film only by finding it again, and the pause has to work from there.
    await page.reload();
    await page.getByRole("button", { name: "Pausar" }).click();
    await expect.poll(film).toMatchObject({ paused: true });
    await page.locator(".cast-mini-bar__open").click();
    const controls = page.getByRole("dialog", { name: "Controles de la transmisión" });
    // The film is paused, so this time stands still and any advance comes from the skip.
    const before = (await film()).currentTime;
    await controls.getByRole("button", { name: "Adelantar 10 s" }).click();
    // The skip begins where the television was said to be last, which may be some seconds ago
    await expect.poll(async () => (await film()).currentTime).toBeGreaterThan(before + 5);
    await controls.getByRole("slider", { name: "Volumen" }).press("ArrowLeft");
    // Within half a hundredth, as the volume may come back with a rounding error.
    await expect.poll(volume).toBeCloseTo(0.75);
    await controls.getByRole("button", { name: "Detener" }).click();
    await screen.locator("[data-state=rest]").waitFor();
    await page.locator(".cast-mini-bar").waitFor({ state: "detached" });
    await app.close();
  },
);

// The film column is only for the test's title; send does the work. The functions stand further
// down but can be named here already, because function declarations are hoisted.
test.each([
  { protocol: "googleCast", button: "Google Cast", film: "a title", send: sendTitleTo },
  { protocol: "googleCast", button: "Google Cast", film: "a torrent", send: sendTorrentTo },
  { protocol: "dlna", button: "Transmitir", film: "a title", send: sendTitleTo },
])(
  "a television that speaks $protocol plays on with $film when it is left, and is steered again by who connects to it",
  async ({ protocol, button, send }) => {
    const name = `TV ${process.pid} ${protocol}`;
    const app = await startApp({ settings: { castProtocols: protocol } });
    const { page } = app;
    television = await startTelevision(page, name);
    const { film } = television;
    await page.getByRole("button", { name: "Omitir" }).click();
    await connectTo(page, button, name);
    await send(page, name);
    await expect.poll(async () => (await film()).currentTime).toBeGreaterThan(1);

    // Once connected, the button's name also holds the television's, after the dot. It may be on
    // the page more than once, so the last is taken.
    await page
      .getByRole("button", { name: new RegExp(`${button} · `) })
      .last()
      .click();
    // Disconnecting, unlike stopping, takes away the bar but leaves the film running.
    await page.getByRole("button", { name: "Desconectar" }).click();
    await page.locator(".cast-mini-bar").waitFor({ state: "detached" });
    // Rids the test of what the old page still held, so the film can't owe its progress to that
    // page.
    await page.reload();
    const left = (await film()).currentTime;
    await expect.poll(async () => (await film()).currentTime).toBeGreaterThan(left + 2);
    // It may have had enough in hand for that
    const address = await television.screen.locator("video").evaluate((video: HTMLVideoElement) => video.currentSrc);
    // Asks for the first hundred bytes where the television gets them. Status 206 means that the
    // film is still served, and in parts.
    expect((await fetch(address, { headers: { range: "bytes=0-99" } })).status).toBe(206);

    await connectTo(page, button, name);
    // Nothing was sent again, so a working pause shows that connecting took over the film already
    // running.
    await page.getByRole("button", { name: "Pausar" }).click();
    await expect.poll(film).toMatchObject({ paused: true });
    await page.locator(".cast-mini-bar__open").click();
    await page.getByRole("button", { name: "Detener" }).click();
    await television.screen.locator("[data-state=rest]").waitFor();
    await app.close();
  },
);

/**
 * The common first step is the film's details page; sendTo then needs the name of a television
 * already connected.
 */
async function sendTitleTo(page: Page, name: string): Promise<void> {
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await sendTo(page, name);
}

async function sendTorrentTo(page: Page, name: string): Promise<void> {
  await page.getByRole("button", { name: "Biblioteca" }).click();
  await page.getByRole("button", { name: "Abrir contenido" }).click();
  // The last dialog is the one opened most recently, should another still be on the page.
  const dialog = page.getByRole("dialog").last();
  await dialog.getByRole("textbox").fill(await magnetOfLandscapes());
  await dialog.getByRole("button", { name: `Enviar a ${name}` }).click();
  // Without exact the name would match as a part, and "Enviar a" with the television's name would
  // fit as well.
  await page.getByRole("button", { name: "Enviar", exact: true }).click();
}
