/*
 * Drives the dialog for cast tracks in a real page, built from cast_tracks_page.tsx, against a
 * small local server that plays both subtitle host and translation service. Each open() asks for a
 * choice and leaves the promise in the page's global answer; the test then works the dialog, and
 * selected() reads what came out. What one dialog remembers is carried to the next, so the order
 * of steps within a test matters.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { CastTrackSelection } from "../../src/cast_flow/tracks/track_choice.ts";
import { startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

declare const tracksPage: typeof import("../pages/cast_tracks_page.tsx");
declare global {
  // Lives in the page, not in the test's process, and holds the latest question until it is
  // answered.
  var answer: Promise<CastTrackSelection | null>;
}

let page: Page;
let service: Server;
let address: string;

beforeAll(async () => {
  // Translating means upper case here. A q of "a\nb" gives [[["A\n"],["B"]]]: one entry for each
  // line, with the line break kept on all but the last. A path without q, other than /film.srt,
  // gets [[]].
  service = createServer(({ url }, response) => {
    const lines = new URL(url!, "http://a").searchParams.get("q")?.split("\n") ?? [];
    const translated = lines.map((line, at) => [line.toUpperCase() + (at < lines.length - 1 ? "\n" : "")]);
    response.end(url === "/film.srt" ? "1\n00:00:01,000 --> 00:00:02,000\nhello\n" : JSON.stringify([translated]));
  });
  // Port 0 lets the system pick a free one, which can be read only once the server listens.
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  const script = await buildPageScript("cast_tracks_page.tsx", "tracksPage");
  ({ page } = await startApp({ locale: "en-US", viewport: { width: 390, height: 844 } }));
  await page.evaluate(script);
  // The address of the translation service is put in place before start(), so the page has it from
  // the beginning.
  await page.evaluate(async (address) => {
    await tracksPage.connect();
    tracksPage.put("translationService", address);
    tracksPage.start();
  }, address);
});
afterAll(() => void service.close());

/**
 * Dialogs can lie over each other, and the last one in the document is the one being worked.
 */
const dialog = () => page.getByRole("dialog").last();
const tap = (name: string) => dialog().getByRole("button", { name, exact: true }).click();
const chosen = () => dialog().getByRole("radio", { checked: true }).innerText();
const remember = () => dialog().getByRole("checkbox");
/**
 * evaluate waits for a promise it is given, so this returns only after the dialog has been
 * answered.
 */
const selected = () => page.evaluate(() => globalThis.answer);

/** The next episode, with the same names. */
async function open(): Promise<void> {
  // The braces matter: if the function returned the promise, evaluate would wait for an answer
  // that no one has given yet.
  await page.evaluate((address) => {
    const file = { mimeType: "application/x-subrip", isDefault: false };
    globalThis.answer = tracksPage.ask({
      audioTracks: [
        { id: "1", label: "Español", language: "es", isDefault: true },
        { id: "2", label: "English", language: "en", isDefault: false },
      ],
      subtitles: [{ ...file, url: `${address}/film.srt`, label: "English.srt", language: "en" }],
      hlsSubtitleTracks: [{ id: "3", label: "Español", language: "es", isDefault: true }],
    });
  }, address);
  await dialog().getByText("Chromecast tracks").waitFor();
}

test("sound and subtitles are chosen, and remembered for the next episode", async () => {
  await open();
  // Nothing has been touched yet, so this is the HLS track marked as default.
  expect(await chosen()).toMatch(/^Español\s+ES · HLS$/);
  await tap("Audio: Español · ES");
  await page.getByRole("menuitemradio", { name: "English · EN" }).click();
  await remember().click();
  await tap("Cast");
  expect(await selected()).toMatchObject({ audioTrackId: "2", hlsSubtitleTrackId: "3", disableHlsSubtitles: false });

  await open();
  await dialog().getByRole("button", { name: "Audio: English · EN" }).waitFor();
  expect(await remember().getAttribute("aria-checked")).toBe("true");
  await remember().click();
  // A subtitle file and an HLS track exclude each other: taking the file clears the track's id and
  // switches HLS subtitles off.
  await dialog().getByRole("radio", { name: "English.srt" }).click();
  await tap("Cast");
  expect(await selected()).toMatchObject({
    subtitles: [{ label: "English.srt", isDefault: true }],
    hlsSubtitleTrackId: null,
    disableHlsSubtitles: true,
  });
  // Casting with the box unticked overwrites the remembered choice with null.
  expect(await page.evaluate(() => [...tracksPage.stored])).toEqual([["castTrackPreferenceV1", null]]);
});

test("a subtitle comes from an address, and is translated once", async () => {
  await open();
  await tap("URL");
  await dialog().getByRole("textbox").fill(`${address}/film.srt`);
  await page.keyboard.press("Enter");
  await expect.poll(chosen).toBe("film.srt");
  // The second round asks for the same language again. The selection below still has three
  // subtitles, so the finished translation was used again and not added twice.
  for (const _ of ["first", "again"]) {
    // Index 1 is the second Translate button, which belongs to the film.srt just added.
    await dialog().getByRole("button", { name: "Translate", exact: true }).nth(1).click();
    await dialog()
      .getByRole("button", { name: /^Français/ })
      .click();
    await expect.poll(chosen).toMatch(/^film\.srt · Français\.srt\s+FR$/);
  }
  await tap("Cast");
  const selection = (await selected())!;
  expect(selection.subtitles.map(({ label, isDefault }) => [label, isDefault])).toEqual([
    ["English.srt", false],
    ["film.srt", false],
    ["film.srt · Français.srt", true],
  ]);
  expect(selection.subtitles[2]!.url).toMatch(/^file:.*lumora_cast_subtitles\/subtitle-\d+\.srt$/);

  await open();
  await tap("URL");
  // The server does answer this path, but with [[]], which holds no subtitle.
  await dialog().getByRole("textbox").fill(`${address}/gone.mkv`);
  await page.keyboard.press("Enter");
  await page.getByText("The subtitle could not be loaded.").waitFor();
  await tap("Cancel");
  // Cancelling resolves the question with null; it does not reject.
  expect(await selected()).toBeNull();
});
