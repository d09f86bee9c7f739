import type { Page } from "playwright-core";
import { withApplication } from "./application.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

const openings = 5;
const scriptKilobytes = 200;
const layoutMs = 1000;
const postersMs = 2000;
const filterMs = 100;
const titleMs = 100;
/** Nobody taps a poster sooner; until then the page fetches what a title's page needs. */
const firstLookMs = 2000;

/** What a viewer waits for: the first load, the first posters, and the answers to taps on a filter and on a poster. */
export async function run(): Promise<Measurement[]> {
  const layouts: number[] = [];
  const posters: number[] = [];
  const filters: number[] = [];
  const titles: number[] = [];
  let scriptBytes = 0;
  await withApplication({}, async (browser, address) => {
    for (let opening = 0; opening < openings; opening++) {
      // A new user each time, with nothing in the browser's cache.
      const page = await browser.newPage();
      const loadedScripts = await followScripts(page);
      await page.goto(address);
      layouts.push(await timeOf(page, ".main-scaffold"));
      scriptBytes = loadedScripts();
      posters.push(await timeOf(page, ".poster-card img"));
      await page.locator("[data-filtered] [aria-pressed=false]").first().waitFor();
      filters.push(await page.evaluate(timeOfFilter));
      await page.waitForTimeout(firstLookMs);
      titles.push(await page.evaluate(timeOfTitle));
      await page.close();
    }
  });
  return [
    {
      name: "compressed script of the main layout against the allowed size",
      ratio: scriptBytes / 1000 / scriptKilobytes,
      limit: 1,
      detail: `${(scriptBytes / 1000).toFixed(0)} KB of ${scriptKilobytes} KB`,
    },
    againstAllowedTime("first usable frame", median(layouts), layoutMs),
    againstAllowedTime("first posters", median(posters), postersMs),
    againstAllowedTime("answer to a chosen filter", median(filters), filterMs),
    againstAllowedTime("a title's page after the tap on its poster", median(titles), titleMs),
  ];
}

/** Bytes on the wire of all scripts so far. */
async function followScripts(page: Page): Promise<() => number> {
  const session = await page.context().newCDPSession(page);
  const scripts = new Set<string>();
  let bytes = 0;
  session.on("Network.responseReceived", ({ requestId, type }) => {
    if (type === "Script") scripts.add(requestId);
  });
  session.on("Network.loadingFinished", ({ requestId, encodedDataLength }) => {
    if (scripts.has(requestId)) bytes += encodedDataLength;
  });
  await session.send("Network.enable");
  return () => bytes;
}

/** Milliseconds from the start of the page's opening until the element is there. */
async function timeOf(page: Page, selector: string): Promise<number> {
  const element = await page.waitForSelector(selector, { state: "attached" });
  return element.evaluate(() => performance.now());
}

/** From the tap to the frame in which the titles have given way to others, or to their empty cards. */
async function timeOfFilter(): Promise<number> {
  const section = document.querySelector("[data-filtered]")!;
  const card = section.querySelector(".poster-card");
  const begin = performance.now();
  section.querySelector<HTMLElement>("[aria-pressed=false]")!.click();
  while (card?.isConnected) await new Promise(requestAnimationFrame);
  return performance.now() - begin;
}

/** From the tap to the frame that shows the title. */
async function timeOfTitle(): Promise<number> {
  const begin = performance.now();
  document.querySelector<HTMLElement>(".poster-card[data-key]")!.click();
  while (!document.querySelector(".details-hero h1")) await new Promise(requestAnimationFrame);
  return performance.now() - begin;
}
