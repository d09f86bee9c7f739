/*
 * Plays sample films in a real page and checks what can be seen and heard of them. A page script
 * is built and evaluated once, and the tests then share that one page. `watch` opens a film there
 * and leaves it in the page's global `watching`, where later `page.evaluate` calls and the
 * `afterEach` find it again. Results come back as plain numbers for frames, loudness and pitch,
 * which the tests compare here.
 */
import { setTimeout } from "node:timers/promises";
import type { Page } from "playwright-core";
import { afterEach, beforeAll, expect, inject, test } from "vitest";
import { type App, expectErrors, startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

declare const controllerPage: typeof import("../pages/controller_page.tsx");
declare global {
  var watching: InstanceType<typeof controllerPage.Watching>;
}

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
/**
 * Meant for `toMatchObject`, which ignores further fields such as `pitch`. Both bounds must hold:
 * a still picture with sound fails, and so does a silent film that moves.
 */
const moving = { frames: expect.toSatisfy((frames) => frames > 20), loudness: expect.toSatisfy((sum) => sum > 0) };
let app: App;
let page: Page;

beforeAll(async () => {
  const script = await buildPageScript("controller_page.tsx", "controllerPage");
  app = await startApp({ locale: "en-US" });
  page = app.page;
  await page.evaluate(script);
  await page.evaluate(() => controllerPage.connect());
  // A browser plays nothing aloud before the page was touched
  await page.mouse.click(2, 2);
});
afterEach(() => page.evaluate(() => watching.end()));

/** Opens a film and says what is seen and heard when it plays. */
const watch = (url: string) =>
  page.evaluate(async (url) => {
    // Has to be global, since functions given to `page.evaluate` run in the page and can't reach
    // variables of this test.
    globalThis.watching = new controllerPage.Watching(url);
    await watching.begun();
    return watching.perceive(2);
  }, url);

test("a stream has picture and sound, and the second sound that is chosen comes back the next time", async () => {
  const stream = `${sample}/media/adaptive/master.m3u8`;
  const first = await watch(stream);
  expect(first).toMatchObject(moving);
  const second = await page.evaluate(async () => {
    const { controller } = watching;
    await controller.selectAudioTrack(controller.state.manifestAudioTracks.value![1]!);
    // The result is dropped on purpose: what is perceived around the change of sound must not
    // count in the comparison.
    await watching.perceive(1);
    const heard = await watching.perceive(2);
    // Ended here because the next `watch` overwrites the global, and `afterEach` would then reach
    // the new film alone.
    watching.end();
    return heard;
  });
  expect(second).toMatchObject(moving);
  expect(second.pitch).toBeGreaterThan(first.pitch * 1.2);
  expect((await watch(stream)).pitch).toBeGreaterThan(first.pitch * 1.2);
});

test("a film that another engine takes over goes on in its place, with its sound and its subtitles", async () => {
  const first = await watch(`${sample}/media/films/bahia.mkv`);
  const { start, position, heard } = await page.evaluate(async () => {
    const { controller } = watching;
    await controller.seekTo(40_000);
    await watching.chooseTracks(1);
    await watching.perceive(1);
    const start = controller.displayValue.value.position;
    await controller.switchEngine("vlc", true);
    const { position } = controller.displayValue.value;
    // Comes after the switch, so the frames checked below are those of the engine that took over.
    watching.countFrames();
    await watching.perceive(1);
    return { start, position, heard: await watching.perceive(2) };
  });
  expect(start).toBeGreaterThan(40_000);
  expect(Math.abs(position - start)).toBeLessThan(1500);
  expect(heard).toMatchObject(moving);
  // The sample's English sound is the higher one
  expect(heard.pitch).toBeGreaterThan(first.pitch * 1.2);
  // This engine draws the lines in its own view
  await page.locator(".video-picture").getByText("This is where it all began.").waitFor();
});

test("an address that runs out in mid-play is told; with a new one the film goes on", async () => {
  const seconds = 8;
  const answer = await fetch(`${sample}/media/expiring/address?clip=viaje&seconds=${seconds}`);
  // Starts before the film is opened, so the time `watch` takes counts too: if that is 5 s,
  // awaiting `expiry` later takes just the remaining 3 s.
  const expiry = setTimeout(seconds * 1000);
  const { url } = (await answer.json()) as { url: string };
  expect(await watch(sample + url)).toMatchObject(moving);
  await expiry;
  const outcome = await page.evaluate(async (address) => {
    const { controller } = watching;
    // At once: the browser may fail at the refused address only afterwards
    const renewal = new Promise<string>((resolve) => {
      // Listens before the seek that provokes the refusal, or the event could be missed. The
      // promise settles with the outcome of `renewDataSource`; further events can't change it.
      controller.addEventsListener(({ type }) => {
        if (type === "sourceAuthFailure") resolve(controller.renewDataSource(address, new Map()));
      });
    });
    await controller.seekTo(600_000);
    await renewal;
    await watching.filled();
    const { frames } = await watching.perceive(3);
    const { position } = controller.displayValue.value;
    return { renewal: await renewal, moves: frames > 20, position, source: watching.video.currentSrc };
  }, `${sample}/media/films/viaje.mp4`);
  // The refusal doesn't make it a film that has to be converted
  expect(outcome).toMatchObject({ renewal: "applied", moves: true, source: expect.stringMatching(/\/source\b/) });
  expect(outcome.position).toBeGreaterThan(600_000);
  // The browser itself reports every request that was refused
  expectErrors(app, /^Failed to load resource/);
});
