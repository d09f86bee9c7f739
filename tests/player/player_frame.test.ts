/*
 * Checks the framed player with real clicks, keys and pointer moves: full screen, panels, the seek
 * bar and the hiding of controls. One page is started for the whole suite, and `watch` puts a new
 * film in one of three themes into the page's global `film`, which `afterEach` ends. The tests act
 * from outside through the browser and then read the result from the controller, the video element
 * or the document.
 */
import type { Page } from "playwright-core";
import { afterEach, beforeAll, expect, inject, test } from "vitest";
import { startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

declare const framePage: typeof import("../pages/player_frame_page.tsx");
declare global {
  var film: InstanceType<typeof framePage.FramedFilm>;
}

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
let page: Page;

beforeAll(async () => {
  const script = await buildPageScript("player_frame_page.tsx", "framePage");
  ({ page } = await startApp({ locale: "en-US" }));
  await page.evaluate(script);
  await page.evaluate(() => framePage.connect());
  // A browser plays nothing aloud before the page was touched
  await page.mouse.click(2, 2);
});
afterEach(() => page.evaluate(() => film.end()));

const watch = (theme: "premium" | "material" | "cupertino") =>
  page.evaluate(
    async ([url, theme]) => {
      globalThis.film = new framePage.FramedFilm(url, theme);
      // Waits for both, since the steps that follow need a film that has begun and a video element
      // to read from.
      while (!film.events.includes("play") || !film.video) await new Promise((resolve) => setTimeout(resolve, 50));
      // Without the hold the controls could hide while a test is still looking for a button. The
      // last test ends it to see them go.
      film.controller.beginControlsHold();
    },
    [`${sample}/media/films/bahia.mkv`, theme] as const,
  );

const button = (name: string) => page.locator(".page-player").getByRole("button", { name, exact: true });
const isFullScreen = () => page.evaluate(() => film.controller.state.isFullScreen.value);

test("full screen goes on with the same picture; back leads out of a panel, full screen and the page, one by one", async () => {
  await watch("premium");
  // A mark on the element itself. Were the video replaced on the way to full screen, the new
  // element would lack it and `isFirst` would come back false.
  await page.evaluate(() => Object.assign(film.video, { isFirst: true }));
  await button("Fullscreen").click();
  const inFullScreen = await page.evaluate(async () => {
    film.countFrames();
    const { frames } = await film.perceive(2);
    const { width, height } = document.querySelector(".page-player")!.getBoundingClientRect();
    return { frames, fills: width === innerWidth && height === innerHeight, isFirst: "isFirst" in film.video };
  });
  expect(inFullScreen).toEqual({ frames: expect.toSatisfy((frames) => frames > 20), fills: true, isFirst: true });
  expect(await page.evaluate(() => film.events)).not.toContain("pause");

  await button("More options").click();
  await page.getByRole("dialog").getByRole("button", { name: "Playback speed" }).click();
  await page.getByRole("dialog").getByRole("button", { name: "1.5 x" }).click();
  await expect.poll(() => page.evaluate(() => film.video.playbackRate)).toBe(1.5);
  // The panel is opened again so that the first Escape has something to close. Full screen must
  // survive that one and end with the second; going back then leaves the page.
  await button("More options").click();
  await page.keyboard.press("Escape");
  expect(await isFullScreen()).toBe(true);
  await page.keyboard.press("Escape");
  await expect.poll(isFullScreen).toBe(false);
  expect(await button("More options").evaluate((control) => control === document.activeElement)).toBe(true);
  await page.goBack();
  await page.locator(".page-player").waitFor({ state: "detached" });
  expect(await page.evaluate(() => film.controller.isDisposed)).toBe(true);
});

test("what was opened in full screen goes with it", async () => {
  await watch("material");
  await button("Fullscreen").click();
  await button("Subtitles").click();
  await page.getByRole("dialog").waitFor();
  // Left through the controller because Escape would take the panel first, as the test above
  // shows, and full screen would stay.
  await page.evaluate(() => film.controller.exitFullScreen());
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await page.evaluate(() => document.querySelectorAll(":popover-open").length)).toBe(0);
});

test("what the seek bar shows of another place stands where the subtitles do, which are hidden meanwhile", async () => {
  await watch("premium");
  await page.locator(".subtitles").waitFor();
  await page.getByRole("slider", { name: "Position" }).hover();
  await page.locator(".scrub-preview").waitFor();
  // `isVisible` answers at once without waiting, so it may be asked only after the preview has
  // appeared.
  expect(await page.locator(".subtitles").isVisible()).toBe(false);
  await page.mouse.move(400, 200);
  await page.locator(".subtitles").waitFor();
});

test("the film follows the pointer and the arrow keys; a drag that the browser takes away ends", async () => {
  await watch("cupertino");
  const bar = (await page.getByRole("slider", { name: "Position" }).boundingBox())!;
  // Turns a share of the bar into a point at half its height: with x 100 and width 800, `at(0.5)`
  // has x 500.
  const at = (share: number) => [bar.x + bar.width * share, bar.y + bar.height / 2] as const;
  const state = () => page.evaluate(() => [film.controller.displayValue.value.position / 1000, film.video.paused]);
  await page.mouse.move(...at(0.1));
  await page.mouse.down();
  await page.mouse.move(...at(0.5), { steps: 5 });
  // The button is still down here: the film already follows and is paused meanwhile. A precision
  // of 0 allows less than half a second of difference.
  expect(await state()).toEqual([expect.closeTo(50, 0), true]);
  await page.evaluate(() => {
    // Sent by script while the mouse button stays down, so nothing but the cancel can end the
    // drag. Afterwards the film plays on, hence the range from 50 to 51 s below.
    const cancel = new PointerEvent("pointercancel", { bubbles: true });
    document.querySelector(".seek-bar")!.dispatchEvent(cancel);
  });
  await expect.poll(state).toEqual([expect.closeTo(50.5, 0), false]);
  await page.mouse.up();

  // Paused first, so that the position changes through the arrow keys alone.
  await page.keyboard.press("k");
  await expect.poll(async () => (await state())[1]).toBe(true);
  for (let press = 0; press < 3; press++) await page.keyboard.press("ArrowRight");
  // From about 50.5 s three presses must add some 30 s: 80.5 / 10 rounds to 8. Anything from 75 to
  // just under 85 s passes.
  await expect.poll(async () => Math.round(Number((await state())[0]) / 10)).toBe(8);

  // To play on hides the controls, and hidden ones cost nothing
  await page.evaluate(() => film.controller.endControlsHold());
  await page.keyboard.press("k");
  const changes = await page.evaluate(async () => {
    // Gives the controls time to hide; their going changes the document and must not be counted.
    await new Promise((resolve) => setTimeout(resolve, 800));
    let changes = 0;
    const observer = new MutationObserver((records) => {
      changes += records.length;
    });
    const everything = { subtree: true, childList: true, attributes: true, characterData: true };
    observer.observe(document.querySelector(".page-player")!, everything);
    await new Promise((resolve) => setTimeout(resolve, 1500));
    observer.disconnect();
    return changes;
  });
  // The second value proves that the film was running: a paused one would change nothing either.
  expect([changes, (await state())[1]]).toEqual([0, false]);
});
