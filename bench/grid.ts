/*
 * Scrolls through the gallery's large grid in Chromium and measures two things: the most elements
 * the document held at one time, and the time between frames. A Vite server delivers the gallery
 * from the sources, and `scrollGrid` runs inside the page.
 */
import { resolve } from "node:path";
import { chromium } from "playwright-core";
import { createServer } from "vite";
import { provideChromium } from "../tests/chromium.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { quantile } from "./median.ts";

const allowedElements = 600;
const allowedFrameMs = 50;
const scrollMs = 4000;

/** A grid of ten thousand titles that scrolls by. */
export async function run(): Promise<Measurement[]> {
  const configFile = resolve(import.meta.dirname, "../vite.config.ts");
  const root = resolve(import.meta.dirname, "../src");
  // Port 0 takes a free one, and without hot reloading no change to a file can disturb the run.
  const server = await createServer({ configFile, root, logLevel: "error", server: { port: 0, hmr: false } });
  await server.listen();
  const browser = await chromium.launch({ executablePath: provideChromium() });
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 } });
    await page.goto(`${server.resolvedUrls!.local[0]}ui_kit/gallery/index.html?part=grid`);
    await page.waitForSelector(".poster-card img");
    // The function is sent to the page as text, so it can't see this module's constants and gets
    // the duration as an argument.
    const { frames, elements } = await page.evaluate(scrollGrid, scrollMs);
    return [
      {
        name: "elements with 10,000 titles against the allowed number",
        ratio: elements / allowedElements,
        limit: 1,
        detail: `${elements} of ${allowedElements}`,
      },
      againstAllowedTime("95th percentile of their frames", quantile(frames, 0.95), allowedFrameMs),
    ];
  } finally {
    await browser.close();
    await server.close();
  }
}

/** Scrolls about five screens a second. */
async function scrollGrid(milliseconds: number): Promise<{ frames: number[]; elements: number }> {
  const list = document.querySelector(".media-grid__scroller")!;
  const frames: number[] = [];
  let elements = 0;
  const begin = performance.now();
  for (let last = begin; last < begin + milliseconds; ) {
    // At 60 frames a second this is 4,200 pixels, a little over five screens of 800.
    list.scrollTop += 70;
    const now = await new Promise<number>(requestAnimationFrame);
    frames.push(now - last);
    last = now;
    // The maximum counts, as the number may rise and fall while rows come and go.
    elements = Math.max(elements, document.querySelectorAll("*").length);
  }
  return { frames, elements };
}
