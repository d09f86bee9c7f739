/*
 * Measures the time to the first picture in three cases: from a film's page, from the page of a
 * film whose first source is refused, and with the player opened directly on a file. The first
 * less the third is what the page adds, while the second is held against its limit as it stands.
 * timeOf drives each case through a start and an end, and watchForPicture runs inside the browser
 * page and looks for a drawn frame.
 */
import type { Page } from "playwright-core";
import { type Film, films } from "../sample/catalogue/titles.ts";
import { siteById, titleWithDeadSource } from "../sample/sites/site_list.ts";
import { sourcesOf } from "../sample/sites/sources.ts";
import { buildPageScript } from "../tests/page_script.ts";
import { withApplication } from "./application.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

declare const nativePlayerPage: typeof import("../tests/pages/native_player_page.ts");

/** The frames of closed players stay. */
const shownPlayer = "iframe.native-player:popover-open";
const runs = 11;
const addedByPageMs = 300;
const failoverMs = 2000;

/** How long a viewer waits for the picture after the press on play, also when the first source is refused. */
export async function run(): Promise<Measurement[]> {
  const filmWithDeadSource = films.find(({ slug }) => slug === titleWithDeadSource)!;
  let [onPage, afterRefusal, direct] = [0, 0, 0];
  await withApplication({}, async (browser, address, sampleOrigin) => {
    const { film, url } = filmWithFile(sampleOrigin);
    const context = await browser.newContext({ viewport: { width: 1280, height: 800 }, locale: "es-ES" });
    const first = await context.newPage();
    await first.goto(address);
    await first.getByRole("button", { name: "Omitir" }).click();
    onPage = await timeFromPress(first, film);
    const page = await context.newPage();
    await page.goto(address);
    afterRefusal = await timeFromPress(page, filmWithDeadSource);

    await page.evaluate(await buildPageScript("native_player_page.ts", "nativePlayerPage"));
    await page.evaluate(() => nativePlayerPage.connect());
    // Opens the same file that the first film begins with, so the subtraction leaves only the
    // page's share: 700 ms from the page and 500 ms directly would give 200 of the allowed 300.
    direct = await timeOf(page, {
      start: () => page.evaluate((url) => nativePlayerPage.call("open", nativePlayerPage.launch(url)), url),
      end: () => page.evaluate(() => nativePlayerPage.call("close")),
    });
  });
  return [
    againstAllowedTime("what the player page adds before the first picture", onPage - direct, addedByPageMs),
    againstAllowedTime("first picture after a refused source", afterRefusal, failoverMs),
  ];
}

/** One whose first source is a file, so that the player can be given the same. */
function filmWithFile(origin: string): { readonly film: Film; readonly url: string } {
  const site = siteById.get("Lumora1")!;
  for (const film of films) {
    const [source] = sourcesOf(site, film, { season: null, episode: null }, "es", origin);
    // Only the first source counts. A film that has an mp4 file further down its list is passed
    // over, because its page would begin with another source.
    if (source?.file && source.extension === "mp4") return { film, url: source.file };
  }
  throw new Error("No film has a file as its first source");
}

/** The film's page stays, and opens the player again each time. */
async function timeFromPress(page: Page, film: Film): Promise<number> {
  const title = film.title.es;
  await page.getByRole("button", { name: "Buscar" }).click();
  await page.getByRole("button", { name: /En todos los sitios/ }).click();
  // Layers that are inert lie behind the current one. The locator is resolved anew at each use, so
  // it follows from the search to the results and on to the film's details.
  const front = page.locator(".page-layer:not([inert])");
  const field = front.getByRole("textbox", { name: "Buscar" });
  await field.fill(title);
  await field.press("Enter");
  await front.locator(".poster-card[data-key]", { hasText: title }).first().click();
  const play = front.locator(".details-primary-action", { hasText: "Ver ahora" });
  await play.waitFor();
  return timeOf(page, { start: () => play.click(), end: () => page.goBack() });
}

/** Milliseconds until the first picture, of the middle run. The first one isn't counted: it loads the player. */
async function timeOf(page: Page, player: { start(): Promise<unknown>; end(): Promise<unknown> }): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run <= runs; run++) {
    // The watch has to run before the player starts. Its promise is wrapped in an object because
    // evaluateHandle would wait for a bare one, and the press that settles it would never come.
    const watch = await page.evaluateHandle(watchForPicture, shownPlayer);
    // Taken from the page's clock, as the end is. The clock of this process has another origin and
    // can't be subtracted.
    const start = await page.evaluate(() => performance.now());
    await player.start();
    times.push((await watch.evaluate(({ shown }) => shown)) - start);
    await player.end();
    // Detached means here that nothing matches the selector any more. Without this wait the next
    // watch could find the old player, whose frame count is already above zero, and end at once.
    await page.locator(shownPlayer).waitFor({ state: "detached" });
  }
  return median(times.slice(1));
}

function watchForPicture(player: string): { readonly shown: Promise<number> } {
  const { promise, resolve } = Promise.withResolvers<number>();
  const look = () => {
    const frame = document.querySelector<HTMLIFrameElement>(player);
    const video = frame?.contentDocument?.querySelector("video");
    // A missing frame, a missing video and a count of 0 all lead to another look at the next
    // animation frame.
    if (video?.getVideoPlaybackQuality().totalVideoFrames) resolve(performance.now());
    else requestAnimationFrame(look);
  };
  look();
  return { shown: promise };
}
