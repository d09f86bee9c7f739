/*
 * Fills a folder with five thousand names for one film, opens the library in five pages one after
 * another, and scrolls it in the last. `approveFolder` sets the `folder` that `measure` fills, so
 * `withApplication` has to call it first. `timeOfLibrary` and `scrollLibrary` run inside the page,
 * where nothing of this module's scope exists: what they need must be passed in, as `scrollMs` is.
 */
import { link, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { withApplication } from "./application.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const films = 5000;
const perFolder = 125;
const openings = 5;
const openMs = 500;
/** Of sixty a second. */
const frameMs = 17;
const scrollMs = 4000;

/** A library of five thousand films: how long it takes to open, and how it scrolls while its pictures are being made. */
export async function run(): Promise<Measurement[]> {
  const times: number[] = [];
  let scrolled: Scrolled = { frames: [], workMs: 0 };
  let folder = "";
  const approveFolder = async (dataFolder: string) => {
    folder = join(dataFolder, "films");
    await mkdir(folder);
    const grants = [{ id: "films", path: folder, use: "media" }];
    await writeFile(join(dataFolder, "granted_places.json"), JSON.stringify(grants));
  };
  const measure: Parameters<typeof withApplication>[1] = async (browser, address, sampleOrigin) => {
    await fillFolder(folder, `${sampleOrigin}/media/films/sierra.mp4`);
    for (let opening = 0; opening < openings; opening++) {
      const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
      await page.goto(address);
      await page.locator(".poster-card img").first().waitFor();
      // Nobody goes there while the first page still loads
      await page.waitForTimeout(2000);
      times.push(await page.evaluate(timeOfLibrary));
      // Scrolling comes after the time of this opening is taken, so it can't slow down any of the
      // five that are counted.
      if (opening === openings - 1) scrolled = await scroll(page);
      await page.close();
    }
  };
  await withApplication({}, measure, approveFolder);
  return [
    againstAllowedTime(`library of ${films} films after the tap`, median(times), openMs),
    againstAllowedTime("its frames while it scrolls", median(scrolled.frames), frameMs),
    againstAllowedTime("the page's own work for each of them", scrolled.workMs, frameMs),
  ];
}

/** One film under many names, which are as good as many films. */
async function fillFolder(folder: string, address: string): Promise<void> {
  // The names are hard links to this file, so five thousand films take the disk space of one. Such
  // links can't cross file systems, which is why it lies in the same folder.
  const film = join(folder, ".film");
  await writeFile(film, new Uint8Array(await (await fetch(address)).arrayBuffer()));
  for (let start = 0; start < films; start += perFolder) {
    // With `start` at 250 this is `Shelf 2`, holding films 250 to 374. `films` has to stay a
    // multiple of `perFolder`, or the last shelf would go beyond it.
    const shelf = join(folder, `Shelf ${start / perFolder}`);
    await mkdir(shelf);
    for (let number = start; number < start + perFolder; number++) await link(film, join(shelf, `Film ${number}.mp4`));
  }
}

/** From the tap on the destination until its films are drawn. */
async function timeOfLibrary(): Promise<number> {
  const tab = [...document.querySelectorAll<HTMLElement>("[role=tab], nav button")].find(({ textContent }) =>
    /Biblioteca|Library/.test(textContent ?? ""),
  )!;
  const begin = performance.now();
  tab.click();
  while (!document.querySelector(".library-tile")) await new Promise(requestAnimationFrame);
  // Frame callbacks run before the browser paints, so tiles found after one callback have been
  // drawn only by the next.
  await new Promise(requestAnimationFrame);
  return performance.now() - begin;
}

interface Scrolled {
  readonly frames: readonly number[];
  /** For each frame, whatever else the machine does. */
  readonly workMs: number;
}

/** About five screens a second. */
async function scroll(page: Page): Promise<Scrolled> {
  const session = await page.context().newCDPSession(page);
  // In this time domain durations count the processor time of the thread, not the time that
  // passes, so waiting for a busy machine isn't included.
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  const workedMs = async () => {
    const { metrics } = await session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
  };
  const before = await workedMs();
  const frames = await page.evaluate(scrollLibrary, scrollMs);
  // The metric is a running total, so only its growth counts: from 900 to 2,900 ms over 240 frames
  // gives 8.3 ms for each.
  return { frames, workMs: ((await workedMs()) - before) / frames.length };
}

async function scrollLibrary(milliseconds: number): Promise<number[]> {
  const list = document.querySelector(".media-library")!;
  const frames: number[] = [];
  const begin = performance.now();
  // Each entry is the gap since the frame before. The loop ends with the first frame at or past
  // the limit, so the last gap may reach beyond it.
  for (let last = begin; last < begin + milliseconds; ) {
    // At sixty frames a second this makes 4,200 pixels, a little over five times the page's height
    // of 800.
    list.scrollTop += 70;
    const now = await new Promise<number>(requestAnimationFrame);
    frames.push(now - last);
    last = now;
  }
  return frames;
}
