/*
 * Compares how many frames a second the browser draws while a viewer uses the player's controls
 * with the rate of an empty page in the same browser. openFilm starts the film in full screen and
 * returns the seek bar's box, then each round measures the idle page and three actions. The
 * medians over the rounds become the ratios. The film is kept as a global of the page, where later
 * evaluate calls find it.
 */
import type { Page } from "playwright-core";
import { buildPageScript } from "../tests/page_script.ts";
import { withApplication } from "./application.ts";
import type { Measurement } from "./measurement.ts";
import { median } from "./median.ts";

declare const framePage: typeof import("../tests/pages/player_frame_page.tsx");
declare const film: InstanceType<typeof framePage.FramedFilm>;

const rounds = 5;
const roundMs = 1200;
const filmPath = "/media/films/bahia.mkv";

/** How many frames are drawn over a film that fills the screen, against a page on which nothing happens. */
export async function run(): Promise<Measurement[]> {
  const rates: Record<string, number[]> = {};
  await withApplication({ deviceKind: "tv" }, async (browser, address, sampleOrigin) => {
    await (await fetch(sampleOrigin + filmPath)).arrayBuffer();
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 }, locale: "en-US" });
    await page.goto(address);
    await page.evaluate(await buildPageScript("player_frame_page.tsx", "framePage"));
    await page.evaluate(() => framePage.connect());
    await page.mouse.click(2, 2);
    const idle = await browser.newPage();
    const note = async (name: string, from: Page, action: () => Promise<unknown>) => {
      // Counting and action start together. The rate covers at least roundMs, so a short action is
      // measured along with the drawing that follows it.
      const [rate] = await Promise.all([framesPerSecond(from), action()]);
      rates[name] = [...(rates[name] ?? []), rate];
    };
    const bar = await openFilm(page, sampleOrigin + filmPath);
    for (let round = 0; round < rounds; round++) {
      // A page in the background gets few animation frames or none, so the page to be measured has
      // to be in front.
      await idle.bringToFront();
      await note("idle", idle, async () => {});
      await page.bringToFront();
      // To play on hides them
      await page.keyboard.press("k");
      await page.keyboard.press("k");
      await page.waitForTimeout(500);
      await note("showing the controls", page, () => page.mouse.move(600 + round * 10, 400, { steps: 3 }));
      await note("opening a panel", page, () => page.getByRole("button", { name: "Playback speed" }).click());
      await page.keyboard.press("Escape");
      await page.waitForTimeout(300);
      await note("dragging the seek bar", page, () => drag(page, bar));
    }
    await page.evaluate(() => film.end());
  });
  const { idle = [], ...others } = rates;
  // The idle rate goes on top, so slower drawing raises the ratio: 60 idle against 50 measured
  // gives 1.2, which is over the limit, and 60 against 57 gives 1.05.
  return Object.entries(others).map(([name, measured]) => ({
    name: `time for a frame while ${name} against an idle page`,
    ratio: median(idle) / median(measured),
    limit: 1.1,
    detail: `${median(measured).toFixed(0)} and ${median(idle).toFixed(0)} frames a second`,
  }));
}

async function openFilm(page: Page, url: string) {
  await page.evaluate(async (url) => {
    Object.assign(globalThis, { film: new framePage.FramedFilm(url, "premium") });
    while (!film.events.includes("play")) await new Promise((resolve) => setTimeout(resolve, 50));
    film.controller.enterFullScreen();
  }, url);
  await page.waitForTimeout(1000);
  return (await page.locator(".seek-bar").boundingBox())!;
}

async function drag(page: Page, { x, y, width, height }: { x: number; y: number; width: number; height: number }) {
  await page.mouse.move(x + width * 0.1, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + width * 0.9, y + height / 2, { steps: 60 });
  await page.mouse.up();
}

function framesPerSecond(page: Page): Promise<number> {
  return page.evaluate(async (roundMs) => {
    const nextFrame = () => new Promise<number>(requestAnimationFrame);
    const start = await nextFrame();
    let [frames, now] = [0, start];
    // The frame that gives the start isn't counted. The last one comes at or after the end of
    // roundMs, so the division uses the time that really passed: 72 frames in 1200 ms are 60 a
    // second.
    for (; now < start + roundMs; frames++) now = await nextFrame();
    return (frames * 1000) / (now - start);
  }, roundMs);
}
