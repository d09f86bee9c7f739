/*
 * Plays films on a sample Google Cast television and follows the place at which each one goes on.
 * The first test switches between two films and reloads the page; the second moves one film from
 * the page to the television and back. Both read the time from the video elements themselves, and
 * their limits leave some seconds of room because playback runs on while the test waits.
 */
import { afterEach, expect, test } from "vitest";
import { inFront, startApp } from "../harness.ts";
import { connectTo, sendTo, startTelevision, type Television } from "./television.ts";

const name = `TV ${process.pid}`;
let television: Television | null = null;
// The second test turns its television off itself, so there this is a second call.
afterEach(() => television?.turnOff());

/**
 * Skips the introduction and connects, so each test begins with a television that is ready but has
 * no film yet. The answered television is never null, unlike the variable outside.
 */
async function start() {
  const app = await startApp({ settings: { castProtocols: "googleCast" } });
  television = await startTelevision(app.page, name);
  await app.page.getByRole("button", { name: "Omitir" }).click();
  await connectTo(app.page, "Google Cast", name);
  return { app, page: app.page, television };
}

test("past a dead source a film plays on the television, and each film goes on from its own place", async () => {
  const { app, page, television } = await start();
  const second = async () => (await television.film()).currentTime;
  // Opens the film by way of the search, which works from the different pages on which the test
  // needs it.
  const openFirst = async () => {
    await page.getByRole("button", { name: "Buscar" }).click();
    await page.getByText("En este sitio").click();
    await inFront(page).locator("input").fill("siete llaves");
    await page.keyboard.press("Enter");
    await inFront(page).locator(".poster-card[data-key$=seven-keys]").first().click();
  };
  await openFirst();
  await sendTo(page, name);
  await expect.poll(second).toBeGreaterThan(1);

  await page.locator(".cast-mini-bar__open").click();
  const controls = page.getByRole("dialog", { name: "Controles de la transmisión" });
  await controls.getByRole("tab", { name: "Fuentes" }).click();
  // The second of three sources is the current one, which shows that the first was passed over.
  await controls.locator("[aria-current]", { hasText: "2/3" }).waitFor();
  await controls.getByRole("tab", { name: "Controles" }).click();
  const forward = controls.getByRole("button", { name: "Adelantar 10 s" });
  // Waits after each press until the television has got there, so that the next skip starts from
  // the new place. Seven skips of ten seconds bring it past 70.
  for (let seconds = 10; seconds <= 70; seconds += 10) {
    await forward.click();
    await expect.poll(second).toBeGreaterThan(seconds);
  }
  await page.goBack();
  await controls.waitFor({ state: "detached" });

  await page.goBack();
  await page.goBack();
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await sendTo(page, name);
  // The other film must not take over the 70 seconds of the first; below 30 it can only have
  // started from its own place.
  await expect.poll(second).toBeLessThan(30);
  await page.goBack();
  await openFirst();
  await sendTo(page, name);
  // The first film was left beyond 70. The limit of 60 allows for a place noted a little earlier.
  await expect.poll(second).toBeGreaterThan(60);

  // The reloaded page has to find the running film again, and its pause button must still reach
  // the television.
  await page.reload();
  await page.locator(".cast-mini-bar__title", { hasText: "siete llaves" }).waitFor();
  await page.getByRole("button", { name: "Pausar" }).click();
  await expect.poll(() => television.film()).toMatchObject({ paused: true });
  await app.close();
});

test("a film that plays here goes on at the television, and here again from there when that is gone", async () => {
  const { app, page, television } = await start();
  const player = page.frameLocator("iframe.native-player");
  // The player sits in a frame of its own, so its video has to be asked for through that frame.
  const here = () =>
    player.locator("video").evaluate(({ paused, currentTime }: HTMLVideoElement) => ({ paused, currentTime }));
  await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
  await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  await page.getByRole("button", { name: "Reproducir video" }).click();
  await expect.poll(async () => (await here()).currentTime).toBeGreaterThan(0);
  await player.locator("video").evaluate((video: HTMLVideoElement) => {
    video.currentTime = 70;
  });
  // The clock shows 1:10 to 1:19 once the jump to 70 has reached the player's display. Without the
  // wait the film could be handed over from its old place.
  await player.locator("time", { hasText: "1:1" }).waitFor();
  await page.keyboard.press("i");

  await sendTo(page, name);
  await expect.poll(async () => (await television.film()).currentTime).toBeGreaterThan(64);
  // Read once and without polling: as soon as the television plays, the film here must already be
  // at rest.
  expect(await here()).toMatchObject({ paused: true });
  // Lets the television get clearly ahead of the place where the film stopped here, so that the
  // two can be told apart below.
  await expect.poll(async () => (await television.film()).currentTime).toBeGreaterThan(77);
  television.turnOff();
  await page.getByRole("button", { name: "Continuar aquí" }).click();
  await expect.poll(here).toMatchObject({ paused: false });
  // More than the 70 set here and a little less than the 77 reached there, so the place must have
  // come from the television.
  expect((await here()).currentTime).toBeGreaterThan(75);
  await app.close();
});
