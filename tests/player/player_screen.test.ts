/*
 * Goes through the whole app, from the posters to the player on the page and back, with remote
 * keys or the mouse. Every test gets a data directory of its own and starts the app through
 * `startWithPagePlayer`, which first writes the choice of engine there. The tests then find their
 * way by visible Spanish labels, `data-key` attributes and the focus, and read time, speed and
 * address from the video element. They close the app themselves, before `afterEach` removes the
 * directory.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, inject, test } from "vitest";
import { type AppOptions, expectErrors, inFront, startApp } from "../harness.ts";

let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), "lumora-test-"));
});
afterEach(() => rm(dataDir, { recursive: true, force: true }));

/** For a viewer who has chosen the player on the page. */
async function startWithPagePlayer(options: AppOptions) {
  // Must be on disk before the app starts, or it would begin without this choice.
  const engine = { "tarvix5.playback.engine": { kind: "text", value: "mediaKit" } };
  await writeFile(join(dataDir, "preferences.json"), JSON.stringify(engine));
  return startApp({ ...options, dataDir });
}

test("with a remote's keys alone: past a dead source, to another one and back out step by step", async () => {
  const app = await startWithPagePlayer({ tv: true });
  const { page } = app;
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // A locator is looked up anew at each use, so this one follows the focus wherever it goes.
  const focused = page.locator(":focus");
  const film = page.locator(".page-player");
  await page.locator(".poster-card img").first().waitFor();
  await page.locator("[data-key=tv-menu-1]").focus();
  await press("Enter");
  await inFront(page).locator("[data-key=search]").focus();
  await page.keyboard.type("siete llaves");
  await press("Enter");
  await inFront(page).locator(".poster-card[data-key$=seven-keys]").first().focus();
  await press("Enter");
  await inFront(page).locator("[data-key=play]").focus();
  await press("Enter");

  // The first source is dead
  await film.and(page.locator("[data-bars]")).waitFor();
  // Not being paused isn't enough: a video that is still loading has the time 0 and would pass.
  const plays = () =>
    page.locator("video").evaluate((video: HTMLVideoElement) => !video.paused && video.currentTime > 0);
  await expect.poll(plays).toBe(true);
  // On a busy machine the bars may be gone by now, and back would lead out of the page
  await press("ArrowUp", "Escape");
  await film.and(page.locator(":not([data-bars])")).waitFor();
  // With the bars hidden, one Enter does two things: it pauses the film and brings the bars back
  // with the focus on the play button.
  await press("Enter");
  await expect.poll(() => focused.getAttribute("aria-label")).toBe("Reproducir");
  expect(await plays()).toBe(false);
  await press("Enter");
  // Not only when they would go by themselves
  expect(await film.getAttribute("data-bars")).toBeNull();
  await expect.poll(plays).toBe(true);
  // Only the bar moves through the film, as long as it has the focus
  const place = () => page.locator("video").evaluate(({ currentTime }: HTMLVideoElement) => currentTime);
  // With the bars hidden this key just shows them, with the focus on the pause button. The way to
  // the seek bar is one further down.
  await press("ArrowRight");
  await expect.poll(() => focused.getAttribute("aria-label")).toBe("Pausa");
  await press("ArrowDown");
  await film.locator("time", { hasText: "00:01:40" }).waitFor();
  await focused.evaluate((bar: HTMLElement) => {
    const right = { key: "ArrowRight", bubbles: true };
    // Nine presses without a pause, after which the bar loses the focus at once. They must not
    // take effect, neither now nor together with the next press.
    for (let presses = 0; presses < 9; presses++) bar.dispatchEvent(new KeyboardEvent("keydown", right));
    bar.blur();
    bar.focus();
  });
  const before = await place();
  await press("ArrowRight");
  // A single press moves by about ten seconds: from 4 s the place must get past 13. It must also
  // stay under 80, which nine more steps would exceed.
  await expect.poll(place).toBeGreaterThan(before + 9);
  expect(await place()).toBeLessThan(80);
  await press("ArrowDown");
  await expect.poll(() => focused.textContent()).toBe("Subtítulos");
  await press("ArrowUp", "ArrowUp", "ArrowUp");
  await expect.poll(() => focused.textContent()).toBe("Fuente");

  await press("Enter");
  const sources = page.getByRole("dialog", { name: "Fuente de video" });
  const chosen = sources.getByRole("button", { pressed: true });
  // The list opens with the focus on the source in use, so one press up or down leads to its
  // neighbour.
  await expect.poll(() => chosen.evaluate((row) => row === document.activeElement)).toBe(true);
  // The row above is the dead source that was skipped at the start. Chosen by hand, it leads to
  // the message instead of on to the next source.
  await press("ArrowUp", "Enter");
  await sources.waitFor({ state: "detached" });
  await page.getByRole("alert").getByText("No se puede reproducir el video").waitFor();
  await expect.poll(() => focused.textContent()).toBe("Reintentar todas");
  await press("ArrowDown", "Enter");
  await sources.waitFor();
  // The list now opens on the dead source, so one step down is the one that played before.
  await press("ArrowDown", "Enter");
  await page.getByRole("alert").waitFor({ state: "detached" });
  await expect.poll(plays).toBe(true);

  await press("ArrowUp");
  await expect.poll(() => focused.getAttribute("aria-label")).toBe("Pausa");
  // The same way once more, now to leave from the message: down and right reach the button that
  // leads back to the title.
  await press("ArrowUp", "Enter");
  await expect.poll(() => chosen.evaluate((row) => row === document.activeElement)).toBe(true);
  await press("ArrowUp", "Enter");
  await page.getByRole("alert").waitFor();
  await press("ArrowDown", "ArrowRight");
  await expect.poll(() => focused.textContent()).toBe("Volver");
  await press("Enter");
  await film.waitFor({ state: "detached" });
  await inFront(page).locator("[data-key=play]").waitFor();
  expectErrors(app, /404/);
  await app.close();
});

test("the sheet of episodes marks the one that plays and leads to another", async () => {
  const app = await startWithPagePlayer({});
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.locator(".poster-card[data-key*=night-line]").first().click();
  await page.locator(".series-seasons .media-list-card", { hasText: "Parada solicitada" }).click();
  const film = page.locator(".page-player");
  await film.getByRole("heading", { name: "Parada solicitada" }).waitFor();
  await film.getByRole("button", { name: "Episodios" }).click();
  const sheet = page.getByRole("dialog", { name: "Episodios" });
  await sheet
    .locator("[aria-current]")
    .and(sheet.getByRole("button", { name: /reproducción: Parada/ }))
    .waitFor();
  await sheet.getByRole("button", { name: "Fin de trayecto" }).click();
  await film.getByRole("heading", { name: "Fin de trayecto" }).waitFor();
  await app.close();
});

test("another source keeps place and speed; what is opened over a title is told apart from it", async () => {
  const app = await startWithPagePlayer({});
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await inFront(page).locator(".poster-card[data-key]", { hasText: "Vértice" }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  const film = page.locator(".page-player");
  const video = page.locator("video");
  const state = () =>
    video.evaluate(({ currentTime, playbackRate }: HTMLVideoElement) => ({ at: currentTime, speed: playbackRate }));
  // In seconds, as the video element counts.
  const place = async () => (await state()).at;
  const press = (name: string) => film.getByRole("button", { name, exact: true }).click();
  await expect.poll(place).toBeGreaterThan(0);
  // Takes the film past 60 s, a place that a source starting from the beginning wouldn't have. The
  // same bound is used after each return to the title.
  await page.keyboard.press("6");
  await expect.poll(place).toBeGreaterThan(60);
  await page.mouse.move(300, 300);
  await press("Velocidad");
  await page.getByRole("button", { name: "1.5 x" }).click();

  const address = () => video.evaluate(({ currentSrc }: HTMLVideoElement) => currentSrc);
  const first = await address();
  const chooseSource = async (isPresent: boolean) => {
    // The pointer has to move for the bars to show, so neighbouring steps use different points:
    // 300, 310, 320 and then 310 again.
    await page.mouse.move(310, 300);
    await press("Fuente");
    const sources = page.getByRole("dialog", { name: "Fuente de video" });
    // Any source of these names that isn't in use. With `isPresent` the one marked as in use is
    // chosen instead.
    const other = { name: /Alba|Harbour/, pressed: false };
    await sources.getByRole("button", isPresent ? { pressed: true } : other).click();
  };
  await chooseSource(false);
  // Waits for the new address first; until then place and speed would still be those of the old
  // source.
  await expect.poll(address).not.toBe(first);
  await expect.poll(place).toBeGreaterThan(60);
  expect(await state()).toMatchObject({ speed: 1.5 });

  await page.mouse.move(320, 300);
  await press("Más opciones");
  await page.getByRole("button", { name: "Abrir contenido" }).click();
  const dialog = page.getByRole("dialog", { name: "Abrir contenido" });
  const { origin } = new URL(String(inject("sampleSettings").tmdbImageUrl));
  await dialog.getByRole("textbox").fill(`${origin}/media/films/sierra.mp4`);
  await dialog.getByRole("button", { name: "Reproducir" }).click();
  await film.getByRole("heading", { name: "sierra.mp4" }).waitFor();
  // This order matters: the old film stands past 60 s and would satisfy "more than 0" at once.
  // Under 30 shows that the new one began at its own start.
  await expect.poll(place).toBeLessThan(30);
  await expect.poll(place).toBeGreaterThan(0);
  // The speed of 1.5 was chosen for the title and must not pass to what is opened over it.
  expect(await state()).toMatchObject({ speed: 1 });

  // The source of the title is still marked while the other film plays; choosing it leads back to
  // the title at the place it had reached.
  await chooseSource(true);
  await film.getByRole("heading", { name: "Vértice" }).waitFor();
  await expect.poll(place).toBeGreaterThan(60);
  await app.close();
});

test("a film from a torrent fills the screen like any other", async () => {
  const app = await startWithPagePlayer({});
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.locator(".poster-card[data-key$=run-abril]").first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  // Nothing was clicked to fill the screen, so the attribute must appear by itself once the film
  // is opened.
  await page.locator(".page-player[data-full-screen]").waitFor();
  await app.close();
});
