import { mkdir, mkdtemp, readFile, rm } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { basename, join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, afterEach, beforeAll, beforeEach, expect, inject, test } from "vitest";
import { startApp } from "../harness.ts";
import { buildPageScript } from "../page_script.ts";

declare const framePage: typeof import("../pages/player_frame_page.tsx");
declare global {
  var film: InstanceType<typeof framePage.FramedFilm>;
}

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
let page: Page;
let service: Server;
let address: string;
const usersHome = process.env.HOME;
let home: string;

/** Far more lines than the film is long, one each 10 s. */
const subtitle = Array.from({ length: 100 }, (_, at) => {
  // Hours are fixed at 00, which is enough here: the last line ends at 1000 s, written as
  // 00:16:40.
  const time = (second: number) =>
    `00:${String(Math.floor(second / 60)).padStart(2, "0")}:${String(second % 60).padStart(2, "0")}`;
  return `${at + 1}\n${time(at * 10 + 1)},000 --> ${time(at * 10 + 10)},000\nline ${at}\n`;
}).join("\n");

const textPieces = `#EXTM3U
#EXT-X-TARGETDURATION:6
${Array.from({ length: 20 }, (_, piece) => `#EXTINF:6,\npiece${piece}.vtt`).join("\n")}
#EXT-X-ENDLIST`;
/**
 * Sound and picture come from the sample server by full address, while the relative `text.m3u8`
 * leads back to the service below.
 */
const stream = `#EXTM3U
#EXT-X-MEDIA:TYPE=AUDIO,GROUP-ID="a",NAME="Español",LANGUAGE="es",DEFAULT=YES,URI="${sample}/media/adaptive/audio-es/index.m3u8"
#EXT-X-MEDIA:TYPE=SUBTITLES,GROUP-ID="t",NAME="Spoken",LANGUAGE="en",URI="text.m3u8"
#EXT-X-STREAM-INF:BANDWIDTH=480000,RESOLUTION=426x240,CODECS="avc1.640015,mp4a.40.2",AUDIO="a",SUBTITLES="t"
${sample}/media/adaptive/video-240/index.m3u8`;

beforeAll(async () => {
  service = createServer(({ url }, response) => {
    // No match gives -1, because 0 is a real piece. Adding 10 to the number keeps the minutes at
    // two digits: piece 7 is shown from 00:17:00.
    const piece = Number(/^\/piece(\d+)\.vtt$/.exec(url!)?.[1] ?? -1);
    if (piece >= 0)
      return response.end(`WEBVTT\n\n00:${piece + 10}:00.000 --> 00:${piece + 10}:02.000\npiece ${piece}\n`);
    if (url === "/film.m3u8") return response.end(stream);
    if (url === "/text.m3u8") return response.end(textPieces);
    // The request holds just a path and a query, so a base is needed to parse it. Its host plays
    // no part.
    const { pathname, searchParams } = new URL(url!, "http://a");
    const lines = searchParams.get("q")?.split("\n") ?? [];
    // Each line but the last keeps its line break: "a\nb" is answered as [[["A\n"],["B"]]].
    const translated = lines.map((line, at) => [line.toUpperCase() + (at < lines.length - 1 ? "\n" : "")]);
    response.end(pathname === "/film.srt" ? subtitle : JSON.stringify([translated]));
  });
  // With port 0 the system picks a free one, so the address can be put together only once the
  // service listens.
  await new Promise<void>((resolve) => service.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  home = await mkdtemp(join(tmpdir(), "lumora-home-"));
  await mkdir(join(home, "Texts"));
  // Set before the app starts, so that the app finds the temporary folder from the beginning.
  // `afterAll` puts the earlier value back.
  process.env.HOME = home;
  const script = await buildPageScript("player_frame_page.tsx", "framePage");
  ({ page } = await startApp({ locale: "en-US" }));
  await page.evaluate(script);
  await page.evaluate(async (address) => {
    await framePage.connect();
    framePage.put("translationService", address);
  }, address);
  // A browser plays nothing aloud before the page was touched
  await page.mouse.click(2, 2);
});
beforeEach(() =>
  page.evaluate(async (url) => {
    globalThis.film = new framePage.FramedFilm(url, "premium");
    while (!film.events.includes("play") || !film.video) await new Promise((resolve) => setTimeout(resolve, 50));
  }, `${sample}/media/films/bahia.mkv`),
);
afterEach(() => page.evaluate(() => film.end()));
afterAll(async () => {
  service.close();
  process.env.HOME = usersHome;
  await rm(home, { recursive: true, force: true });
});

/**
 * Panels can lie over one another; the last dialog is taken as the one in use.
 */
const button = (name: string) => page.getByRole("dialog").last().getByRole("button", { name, exact: true });
const line = (text: string) => page.locator(".player-frame").getByText(text, { exact: true });
const pressKeys = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
const openSubtitles = async () => {
  await page.keyboard.press("s");
  // The button shows that the panel is ready; keys pressed earlier could go astray.
  await button("None").waitFor();
};

test("a subtitle from an address is fitted to the film by two lines, and translated", async () => {
  await openSubtitles();
  await button("Load subtitle from URL").click();
  await page.getByRole("textbox").fill(`${address}/film.srt`);
  await page.keyboard.press("Enter");
  await line("line 0").waitFor();

  await openSubtitles();
  // Takes the film to `position` and says which line is heard there. One such pair gives an
  // offset, two give the speed as well.
  const fit = async (name: string, position: number, heard: string) => {
    await page.evaluate((position) => film.controller.seekTo(position, false), position);
    await button(name).click();
    await button(heard).click();
  };
  const sync = () =>
    page.evaluate(() => {
      const { subtitleOffset, subtitleSpeedFactor } = film.controller.state;
      return [subtitleOffset.value, subtitleSpeedFactor.value, film.controller.isPlaying];
    });
  await fit("Sync with 2 lines", 20_000, "line 0 00:01");
  await button("OK").click();
  await fit("Set 2nd point", 64_000, "line 4 00:41");
  await expect.poll(sync).toEqual([expect.closeTo(18_900, -2), expect.closeTo(1.1), false]);
  await page.evaluate(() => film.controller.play());
  await button("Sync to a line").click();
  await button("line 4 00:41").click();
  // A single line gives no speed, so the factor returns to 1. The offset is at least 64,000 -
  // 41,000 = 23,000 ms, and more by the time the film has played on.
  await expect.poll(sync).toEqual([expect.toSatisfy((offset) => offset >= 23_000), 1, true]);
  await button("Reset").click();
  expect((await sync())[0]).toBe(0);

  await button("Translate").click();
  await button("Français fr").click();
  await page.getByText("Translated subtitle saved and selected.").waitFor();
  await page.evaluate(() => film.controller.seekTo(35_000));
  await line("LINE 3").waitFor();
  await openSubtitles();
  expect(await button("film.srt · Français").getAttribute("aria-pressed")).toBe("true");
  await page.keyboard.press("Escape");
});

test("a subtitle of a stream is listed once, and translated and saved with all its pieces", async () => {
  await page.evaluate(async (url) => {
    // Ends the film from `beforeEach` first: once the global is overwritten, `afterEach` can't
    // reach it any more.
    film.end();
    globalThis.film = new framePage.FramedFilm(url, "premium");
    while (!film.events.includes("play") || !film.video) await new Promise((resolve) => setTimeout(resolve, 50));
  }, `${address}/film.m3u8`);
  await openSubtitles();
  await expect
    .poll(() =>
      page
        .getByRole("dialog")
        .last()
        .getByRole("button", { name: /^Spoken/ })
        .count(),
    )
    .toBe(1);
  await button("Spoken").click();
  await openSubtitles();
  await button("Download synced").click();
  await button(basename(home)).click();
  await button("Texts").click();
  await button("Choose this folder").click();
  const message = await page.getByText(/^Saved to: /).textContent();
  const saved = await readFile(message!.slice("Saved to: ".length), "utf8");
  // Counts whole lines in the saved file. All 20 pieces must be there, even those the film hasn't
  // come to yet.
  expect(saved.match(/^piece \d+$/gm)).toHaveLength(20);
  await button("OK").click();
  await openSubtitles();
  await button("Translate").click();
  await button("Français fr").click();
  await page.getByText("Translated subtitle saved and selected.").waitFor();
  const translated = await page.evaluate(() => film.controller.state.selectedSubtitleSource.value!.content!);
  expect(translated.match(/^PIECE \d+$/gm)).toHaveLength(20);
});

test("a subtitle inside the film is chosen with keys, and looks as the viewer wants at once", async () => {
  await openSubtitles();
  // Nothing is clicked before, so the panel must have taken the focus by itself when it opened.
  await pressKeys("ArrowDown", "ArrowDown", "Enter");
  await page.locator(".player-frame").getByText("Nobody is in a hurry here.").waitFor();
  await openSubtitles();
  const size = page.getByRole("slider", { name: "Size" });
  await size.focus();
  const before = Number(await size.inputValue());
  await pressKeys("ArrowRight", "ArrowRight");
  await button("Yellow").click();
  const look = () =>
    page.evaluate(() => {
      const { subtitleFontSize, subtitleFontColor } = film.controller.state;
      return [subtitleFontSize.value, subtitleFontColor.value];
    });
  // Two presses make 4, so one step of the slider is 2: a size of 30 would become 34.
  expect(await look()).toEqual([before + 4, 0xffffeb3b]);
  await page.keyboard.press("Escape");
});

test("another medium takes the film's place, from its menu, with the qualities that it has", async () => {
  await page.evaluate(() => film.controller.beginControlsHold());
  const choose = async (name: string) => {
    await page.locator(".page-player").getByRole("button", { name: "More options" }).click();
    await button(name).click();
  };
  const source = () => page.evaluate(() => [film.controller.state.dataSource.value?.url, film.controller.isPlaying]);
  await choose("Open media");
  // An address of blanks must not be accepted: the dialog stays open, and the first round of the
  // loop fills in the same text box. That is why only the second round opens it anew.
  await page.getByRole("textbox").fill("  ");
  await button("Play").click();
  for (const list of ["master.m3u8", "manifest.mpd"]) {
    if (list === "manifest.mpd") await choose("Open media");
    const url = `${sample}/media/adaptive/${list}`;
    await page.getByRole("textbox").fill(url);
    await button("Play").click();
    await expect.poll(source).toEqual([url, true]);
    await choose("Quality");
    const panel = page.getByRole("dialog").last();
    // Polled because the qualities may be known only after playing has begun. The `s` flag lets
    // `.*` run across lines, so the order is checked too: Auto, then from low to high.
    await expect.poll(() => panel.innerText()).toMatch(/Auto\n.*240p\n.*480p\n.*720p\n/s);
    await page.keyboard.press("Escape");
  }
});
