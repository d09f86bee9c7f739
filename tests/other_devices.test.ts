/*
 * Hands a film from one device to another and back, with two browser contexts on one host. Each
 * device leaves the film at a place of its own, and the other must begin near it. Opening the
 * application on one takes it away from the other, which gets it back with "Continuar aquí".
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { networkAddresses } from "../host/web/own_addresses.ts";
import { filmIsBeyond, inFront, startApp } from "./harness.ts";

const playerIn = (page: Page) => page.frameLocator("iframe.native-player");
const film = (page: Page) => playerIn(page).locator("video");

/** In seconds. */
async function playedPlace(page: Page): Promise<number> {
  // Waits for playback to begin, then reads the place anew, so the result is a little later than
  // the place that ended the wait.
  const place = () => film(page).evaluate((video: HTMLVideoElement) => video.currentTime);
  await expect.poll(place).toBeGreaterThan(0);
  return place();
}

async function leaveAt(page: Page, seconds: number): Promise<void> {
  await film(page).evaluate((video: HTMLVideoElement, place) => {
    video.currentTime = place;
  }, seconds);
  await filmIsBeyond(playerIn(page), seconds);
}

test("a film that is left at 1:13 begins there on the next device, and on the first one when it takes over again", async () => {
  const app = await startApp({ settings: { listenAddress: "0.0.0.0" } });
  const address = new URL(app.host.address);
  // A machine without a network has only its own
  address.hostname = networkAddresses()[0] ?? address.hostname;
  const openLumora = async (page: Page) => {
    await page.goto(address.href);
    await page.waitForURL((url) => url.pathname !== "/open");
  };
  const play = async (page: Page) => {
    await inFront(page).getByRole("button", { name: "Vértice" }).first().click();
    await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  };

  const { page: phone } = app;
  await openLumora(phone);
  await phone.getByRole("button", { name: "Omitir" }).click();
  await play(phone);
  await playedPlace(phone);
  await leaveAt(phone, 73);

  // A context of its own shares no cookies or storage with the phone, so the place has to come
  // through the host.
  const context = await phone.context().browser()!.newContext({ locale: "es-ES" });
  const tablet = await context.newPage();
  await openLumora(tablet);
  await phone.getByRole("button", { name: "Continuar aquí" }).waitFor();
  await play(tablet);
  // Eight seconds of tolerance below 73, as the film may begin somewhat earlier.
  expect(await playedPlace(tablet)).toBeGreaterThan(65);

  await leaveAt(tablet, 85);
  await phone.getByRole("button", { name: "Continuar aquí" }).click();
  // Again eight seconds below, now from 85. As 77 lies above 73, the phone's own old place
  // wouldn't pass.
  expect(await playedPlace(phone)).toBeGreaterThan(77);
  await context.close();
  await app.close();
});
