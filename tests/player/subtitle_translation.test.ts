/*
 * Has a film's subtitle translated by a local service that marks each line with the wanted
 * language and counts its requests. The test translates the Spanish subtitle during playback,
 * leaves the player, plays the film again and picks the translation from the list. The count has
 * to stay the same the second time, which shows that the kept translation was used.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { inFront, startApp } from "../harness.ts";

let service: Server;
let requests = 0;

beforeAll(async () => {
  service = createServer(({ url }, response) => {
    requests++;
    const { searchParams } = new URL(url!, "http://a");
    // The lookbehind splits after each line break and keeps it: with `tl` as `en`, "Uno\nDos"
    // gives "[en] Uno\n" and "[en] Dos", each paired with its source.
    const pieces = searchParams
      .get("q")!
      .split(/(?<=\n)/)
      .map((line) => [`[${searchParams.get("tl")}] ${line}`, line]);
    response.end(JSON.stringify([pieces, null, "es"]));
  });
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
});
afterAll(() => void service.close());

test("a subtitle is translated while its film plays, shows at once, and is offered with the title from then on", async () => {
  const translationUrl = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const app = await startApp({ settings: { translationUrl } });
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  const player = page.frameLocator("iframe.native-player");
  const openSubtitles = async () => {
    // The controls may have gone while the film was slow to start
    await page.mouse.move(200, 300);
    await page.mouse.move(220, 320);
    await player.getByRole("button", { name: "Subtítulos" }).click();
    return player.locator(".panel");
  };
  const play = async () => {
    await inFront(page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
    await player.locator("video").waitFor({ state: "attached" });
    await expect
      .poll(() => player.locator("video").evaluate((video: HTMLVideoElement) => video.currentTime))
      .toBeGreaterThan(0);
  };

  await inFront(page).locator(".poster-card[data-key]", { hasText: "Vértice" }).first().click();
  await play();
  const panel = await openSubtitles();
  // The entry may be a button or a radio; `first` keeps the locator from failing if both match.
  await panel
    .getByRole("button", { name: "Español" })
    .or(panel.getByRole("radio", { name: "Español" }))
    .first()
    .click();
  await panel.getByRole("button", { name: "Traducir" }).click();
  await panel.getByText("English").click();
  await player.locator(".subtitles__lines p", { hasText: "[en]" }).waitFor();
  // Has to be above zero, or the comparison at the end would hold even if the service had never
  // been asked.
  const made = requests;
  expect(made).toBeGreaterThan(0);

  await page.mouse.move(200, 300);
  await player.getByRole("button", { name: "Volver" }).click();
  await page.locator("iframe.native-player").waitFor({ state: "hidden" });
  await play();
  await (await openSubtitles()).getByText("(traducido)").click();
  await player.locator(".subtitles__lines p", { hasText: "[en]" }).waitFor();
  expect(requests).toBe(made);
  await app.close();
});
