/*
 * Checks what is drawn over a film for the subtitles inside it and for a file that is picked by
 * hand. Each test opens the same film in a shared page, chooses a subtitle through the global
 * `reading`, and compares the lines and pictures at given times. The reading is ended after each
 * test, so the next one starts from a fresh one.
 */
import type { Page } from "playwright-core";
import { afterEach, beforeAll, expect, inject, test } from "vitest";
import { startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

declare const subtitlePage: typeof import("../pages/subtitle_page.tsx");
declare global {
  var reading: InstanceType<typeof subtitlePage.Reading>;
}

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
const film = `${sample}/media/films/viaje.mkv`;
let page: Page;

beforeAll(async () => {
  const script = await buildPageScript("subtitle_page.tsx", "subtitlePage");
  ({ page } = await startApp({ locale: "en-US" }));
  await page.evaluate(script);
  await page.evaluate(() => subtitlePage.connect());
  await page.mouse.click(2, 2);
});
afterEach(() => page.evaluate(() => reading.end()));

const open = () =>
  page.evaluate(async (url) => {
    globalThis.reading = new subtitlePage.Reading(url);
    await reading.begun();
  }, film);

test("each subtitle inside a film draws its own lines or pictures, which grow with the size; none draws nothing", async () => {
  await open();
  const shown = await page.evaluate(async () => {
    const tracks = await reading.embedded();
    const seen: unknown[] = [];
    for (const track of tracks) {
      await reading.choose(track);
      seen.push([track.name, await reading.shownAt(62_000, 1)]);
    }
    return seen;
  });
  expect(shown).toEqual([
    ["Español - [Spanish]", { lines: ["1:01 · ¿Y si nos quedamos?"], pictures: 0 }],
    ["English - [English]", { lines: ["1:01 · What if we stay?"], pictures: 0 }],
    ["Español (imagen) - [Spanish]", { lines: [], pictures: 1 }],
    ["English (picture) - [English]", { lines: [], pictures: 1 }],
  ]);
  // Relies on the loop above having ended with a picture subtitle, which is still the one chosen
  // and drawn.
  const heightAt = async (size: number) => {
    await page.evaluate((size) => reading.controller.setSubtitleFontSize(size), size);
    return (await page.locator(".subtitles__picture").boundingBox())!.height;
  };
  expect((await heightAt(48)) / (await heightAt(24))).toBeCloseTo(2);
  const none = await page.evaluate(async () => {
    await reading.choose(reading.controller.state.subtitleSources.value.find(({ type }) => type === "none")!);
    return reading.shownAt(62_000, 0);
  });
  expect(none).toEqual({ lines: [], pictures: 0 });
});

test("a picked file is fitted to the sound at two lines, which both show where they were heard", async () => {
  await open();
  const shown = await page.evaluate(async () => {
    // `at` is minutes and seconds; a cue lasts 0.9 s, so a wrong fit soon misses it.
    const cue = (at: string, text: string) => `1\n00:${at},000 --> 00:${at},900\n${text}\n\n`;
    await reading.pick("film", cue("01:00", "<i>first,\nin two lines</i><img src=x>") + cue("09:20", "second"));
    // The cues are 500 s apart in the file, at 60 and 560 s, but 525 s apart in the sound, at 70
    // and 595 s. That gives a factor of 1.05 and a shift of 70 - 63 = 7 s; the second line checks
    // out as 560 × 1.05 + 7 = 595.
    const factor = (595_000 - 70_000) / 500_000;
    reading.controller.setSubtitleSync(70_000 - 60_000 * factor, factor);
    // Just before the first line, then far ahead, then back again, so jumps in both directions are
    // covered.
    const shown = [
      await reading.shownAt(69_900, 0),
      await reading.shownAt(595_000, 1),
      await reading.shownAt(70_000, 1),
    ];
    return shown.map(({ lines }) => lines);
  });
  expect(shown).toEqual([[], ["second"], ["first,\nin two lines"]]);
  const lines = page.locator(".subtitles__lines");
  // The italics stay, while the `img` from the file must not reach the page.
  expect(await lines.innerHTML()).toBe("<p><i>first,\nin two lines</i></p>");
  // Height in units of the font size: two lines at 1.28 make 2.56. With no decimals the match
  // allows less than 0.5 either way, so one line (1.28) or three (3.84) would fail.
  expect(
    await lines.evaluate((box) => box.clientHeight / Number.parseFloat(getComputedStyle(box).fontSize)),
  ).toBeCloseTo(2 * 1.28, 0);
});
