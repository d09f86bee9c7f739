/*
 * Opens films that lie on the device or have an address, through the folder chooser and the
 * dialogs of the library. Before each test a temporary home folder is filled with a film, its
 * subtitle and a file that is no film, and HOME points there. The host is a child process that
 * copies the environment when it starts, so HOME must be set before startApp. The tests then play,
 * leave, resume and download, and take a film as playing when its video has both frames and a
 * place above 0.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { homedir, tmpdir } from "node:os";
import { basename, join } from "node:path";
import type { Page } from "playwright-core";
import { afterEach, beforeEach, expect, inject, test } from "vitest";
import { inFront, startApp } from "./harness.ts";

const { origin } = new URL(String(inject("sampleSettings").engineUrl));
/**
 * Read before any test changes HOME, because homedir() follows that variable on Unix-like systems.
 */
const usersHome = homedir();
let home: string;

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "lumora-home-"));
  process.env.HOME = home;
  await mkdir(join(home, "Cine/Verano"), { recursive: true });
  const film = await fetch(`${origin}/media/films/sierra.mp4`);
  await writeFile(join(home, "Cine/Verano/Sierra #1.mp4"), new Uint8Array(await film.arrayBuffer()));
  // One line of text from the start to 1:39, so it is on screen wherever the tests look for it.
  // The name differs from the film's only in its ending, with the language before it.
  await writeFile(join(home, "Cine/Verano/Sierra #1.es.srt"), "1\n00:00:00,000 --> 00:01:39,000\nEn la cumbre\n");
  await writeFile(join(home, "Cine/Verano/Nada.mp4"), "no film");
});
afterEach(async () => {
  process.env.HOME = usersHome;
  await rm(home, { recursive: true, force: true });
});

const openLibrary = (page: Page) => page.getByRole("button", { name: "Biblioteca" }).click();
const player = (page: Page) => page.frameLocator("iframe.native-player");
/**
 * Stays 0 until the video has produced a frame, so that a place above 0 isn't taken for playback
 * while there is no picture.
 */
const place = (page: Page) =>
  player(page)
    .locator("video")
    .evaluate((video: HTMLVideoElement) =>
      video.getVideoPlaybackQuality().totalVideoFrames > 0 ? video.currentTime : 0,
    );

test("a film in an approved folder appears with its picture, plays with the subtitle beside it, and goes on where it was left", async () => {
  const app = await startApp();
  await app.page.getByRole("button", { name: "Omitir" }).click();
  await openLibrary(app.page);
  await app.page.getByRole("button", { name: "Explorar contenido" }).click();
  await app.page.locator(".folder-chooser").getByText(basename(home)).click();
  await app.page.locator(".folder-chooser").getByText("Cine").click();
  await app.page.getByRole("button", { name: "Elegir esta carpeta" }).click();

  const film = () => inFront(app.page).getByRole("button", { name: /^Sierra #1\.mp4/ });
  await film().locator("img").waitFor();
  await film().click();
  await expect.poll(() => place(app.page)).toBeGreaterThan(0);
  await app.page.keyboard.press("k");
  await player(app.page).locator(".subtitles__lines", { hasText: "En la cumbre" }).waitFor();
  await player(app.page)
    .locator("video")
    .evaluate((video: HTMLVideoElement) => {
      video.currentTime = 65.2;
    });
  await player(app.page).locator("time", { hasText: "1:05" }).waitFor();
  await player(app.page).getByRole("button", { name: "Volver" }).click();
  // The player is gone before the host is stopped, so the place has been left in the ordinary way
  // and not by a crash.
  await app.page.locator("iframe.native-player").waitFor({ state: "hidden" });

  // With a new host process and a new page, the place can't come from the memory of either.
  await app.restartHost();
  await app.reopenPage();
  await openLibrary(app.page);
  await app.page.getByRole("button", { name: "Carpetas", exact: true }).click();
  await film().click();
  await expect.poll(() => place(app.page)).toBeGreaterThan(0);
  // The result 12 stands for 60 up to just under 65 seconds. The film was left at 65.2, which
  // would give 13, so it has to begin a little earlier than it was left, but not from the start.
  expect(Math.floor((await place(app.page)) / 5)).toBe(12);
  await app.close();
});

test("what has an address or lies on the device is opened from the downloads: played, or kept when it isn't yet", async () => {
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await openLibrary(page);
  const open = async (choose: () => Promise<void>, action: string) => {
    await page.getByRole("button", { name: "Abrir contenido" }).click();
    await choose();
    await page.getByRole("dialog").last().getByRole("button", { name: action, exact: true }).click();
  };
  // The dialog before may still be fading away
  const address = () => page.getByRole("dialog").last().getByRole("textbox").fill(`${origin}/media/films/viaje.mp4`);
  // The chooser begins where the last file was
  const folders = [basename(home), "Cine", "Verano"];
  const file = async () => {
    await page.getByRole("button", { name: "Explorar", exact: true }).click();
    // splice(0) empties the list as it reads it: the first call walks through the three folders to
    // the film, and later calls choose the film alone.
    for (const name of [...folders.splice(0), "Sierra #1.mp4"]) {
      await page.locator(".folder-chooser").getByText(name, { exact: true }).click();
    }
    // The name in the text field shows that the choice has arrived in the dialog, before the
    // action button is pressed.
    await expect.poll(() => page.getByRole("dialog").last().getByRole("textbox").inputValue()).toBe("Sierra #1.mp4");
  };

  for (const choose of [address, file]) {
    await open(choose, "Reproducir");
    await expect.poll(() => place(page)).toBeGreaterThan(0);
    // The subtitle lies beside the file on the device; the film with an address has none to wait
    // for.
    if (choose === file) await player(page).locator(".subtitles__lines", { hasText: "En la cumbre" }).waitFor();
    await page.goBack();
    await page.locator("iframe.native-player").waitFor({ state: "hidden" });
  }
  await open(file, "Descargar");
  await page.getByText("El archivo ya está guardado en el dispositivo.").waitFor();

  await open(address, "Descargar");
  await page.getByRole("button", { name: "Continuar" }).click();
  await page.getByRole("button", { name: "Descargar video" }).click();
  const download = page.locator(".web-download", { hasText: "viaje" });
  // Both conditions must hold for the same entry, so another completed download wouldn't do.
  await download.and(page.locator("[data-state=completed]")).waitFor();
  await page.getByRole("tab", { name: "Biblioteca" }).click();
  await page.getByRole("button", { name: /^viaje/ }).click();
  await expect.poll(() => place(page)).toBeGreaterThan(0);
  await app.close();
});
