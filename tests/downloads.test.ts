/*
 * Downloads films through the application from a local server that can stop in the middle of a
 * file, and compares what reaches the disk with the original. The server reads isHeld at each
 * request and notes the ranges it was asked for; the tests change both, so they depend on running
 * in order. The first covers a title, a link, a killed host and resuming; the second covers
 * pausing and refusals.
 */
import { readdir, readFile } from "node:fs/promises";
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { DatabaseSync } from "node:sqlite";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { storeFileName } from "../host/core/store/store_database.ts";
import { allowDownloads, startButton } from "./download_steps.ts";
import { inFront, startApp } from "./harness.ts";

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
/**
 * Bytes sent before the silence. The application shows them as 1.9 MiB, since 2,000,000 /
 * 1,048,576 is about 1.907.
 */
const heldAt = 2_000_000;
let film: Buffer;
let server: Server;
/** Whether the server falls silent in the middle of the film. */
let isHeld = true;
/**
 * First and last byte of each request other than HEAD, both inclusive.
 */
const ranges: string[] = [];

beforeAll(async () => {
  film = Buffer.from(await (await fetch(`${sample}/media/films/sierra.mp4`)).arrayBuffer());
  server = createServer(({ method, headers }, response) => {
    // "bytes=2000000-" gives from 2,000,000 and, as the empty end counts as missing, the last byte
    // of the film as to. "bytes=0-0" gives a single byte. Without the header the whole film is
    // sent.
    const range = /bytes=(\d+)-(\d*)/.exec(headers.range ?? "");
    const from = Number(range?.[1] ?? 0);
    const to = Math.min(Number(range?.[2] || film.length), film.length - 1);
    response.writeHead(range ? 206 : 200, {
      "Content-Type": "video/mp4",
      "Content-Length": to - from + 1,
      ETag: '"1"',
      ...(range ? { "Content-Range": `bytes ${from}-${to}/${film.length}` } : {}),
    });
    if (method === "HEAD") return void response.end();
    ranges.push(`${from}-${to}`);
    // The end of subarray is exclusive, so a request from 0 gets exactly 2,000,000 bytes. The
    // response is then left open with less than its Content-Length, which looks like a stalled
    // network and not like a finished file. Short ranges before that point are answered in full.
    if (isHeld && to > heldAt) response.write(film.subarray(from, heldAt));
    else response.end(film.subarray(from, to + 1));
  }).listen(0, "127.0.0.1");
  await new Promise((listening) => server.once("listening", listening));
});
afterAll(() => {
  // A response that is still held would keep close() from ever finishing.
  server.closeAllConnections();
  server.close();
});

const tile = (page: Page, title: string) => page.locator(".web-download", { hasText: title });

async function addLink(page: Page, url: string): Promise<void> {
  await page.getByRole("button", { name: "Abrir contenido" }).click();
  await page.getByRole("textbox").fill(url);
  await page.locator(".dialog").getByRole("button", { name: "Descargar", exact: true }).click();
}

test("a film is downloaded from its title; a link survives the host's death in the middle and ends whole", async () => {
  const app = await startApp({ viewport: { width: 390, height: 844 } });
  await allowDownloads(app.page);
  await app.page.goBack();
  await inFront(app.page).getByRole("button", { name: "Vértice" }).first().click();
  await inFront(app.page).locator(".details-primary-action", { hasText: "Ver ahora" }).click();
  await app.page.getByRole("button", { name: "Descargar video" }).click();
  await app.page.getByRole("checkbox", { name: "Español" }).click();
  await startButton(app.page).click();
  await expect.poll(() => tile(app.page, "Vértice").getAttribute("data-state")).toBe("completed");

  const { port } = server.address() as AddressInfo;
  // The title should come from the decoded path: "Mi sierra.mp4", without the query.
  await addLink(app.page, `http://127.0.0.1:${port}/Mi%20sierra.mp4?pass=secret`);
  await startButton(app.page).click();
  const notice = app.page.locator(".download-notice");
  // The first digit can't be 0, so some of the film has arrived when this passes.
  await expect.poll(() => notice.textContent()).toMatch(/^[1-9]\d* %/);
  await app.page.getByRole("button", { name: "Abrir contenido" }).click();
  // Opening a torrent brings up a screen of its own. The notice has to go while that is shown, and
  // to return afterwards.
  await app.page.getByRole("textbox").fill(`magnet:?xt=urn:btih:${"1".repeat(40)}`);
  await app.page.locator(".dialog").getByRole("button", { name: "Reproducir", exact: true }).click();
  await app.page.getByRole("heading", { name: "Buscando una fuente disponible" }).waitFor();
  await notice.waitFor({ state: "detached" });
  await app.page.goBack();
  await notice.waitFor();
  // What is on the disk follows soon after what is on the screen
  const store = new DatabaseSync(join(app.dataDir, "support", storeFileName), { readOnly: true });
  // The host must not be killed before its progress is stored, or the download would resume from
  // an earlier byte than the one expected below.
  const progress = store.prepare("SELECT value FROM setting WHERE key = 'lumora.web_media_downloads.progress.v1'");
  await expect.poll(() => String(progress.get()?.value)).toContain(`"downloadedBytes":${heldAt}`);
  store.close();
  await app.restartHost("SIGKILL");
  await app.reopenPage();
  const { page } = app;
  await page.getByRole("button", { name: "Biblioteca" }).click();
  await page.getByRole("tab", { name: "Descargas web" }).click();
  const link = tile(page, "Mi sierra");
  expect(await link.textContent()).toMatch(/Mi sierra\.mp4.*Pausada al cerrar la aplicación\s.* 1\.9 MiB/);

  isHeld = false;
  // From here on only the requests made by resuming are counted.
  ranges.length = 0;
  await link.getByRole("button", { name: "Reanudar descarga" }).click();
  await expect.poll(() => link.getAttribute("data-state")).toBe("completed");
  // Requests for the single byte 0 are left aside. What remains must be one request from byte
  // 2,000,000 to the end, so nothing is fetched twice.
  expect(ranges.filter((range) => range !== "0-0")).toEqual([`${heldAt}-${film.length - 1}`]);
  const folder = join(app.dataDir, "downloads");
  // The recursive listing contains folders too; only names with an extension are kept.
  const files = (await readdir(folder, { recursive: true })).filter((name) => /[^/]\.\w+$/.test(name));
  // Two leading folders are cut from each path. Capitals sort before small letters, which puts
  // "subtitles" last.
  expect(files.map((name) => name.split("/").slice(2).join("/")).sort()).toEqual([
    "Mi sierra.mp4",
    "Vértice.mp4",
    expect.stringMatching(/^subtitles\/Español\.\w+$/),
  ]);
  const saved = files.find((name) => name.endsWith("Mi sierra.mp4"))!;
  // Comparing every byte shows that the part from before the kill and the part after it join
  // without a gap or an overlap.
  expect(film.equals(await readFile(join(folder, saved)))).toBe(true);
  await app.close();
});

test("the notice of running downloads pauses them; what can't be saved says why", async () => {
  // The first test has released the server. Holding it again keeps the download below running
  // until it is paused.
  isHeld = true;
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Biblioteca" }).click();
  await addLink(page, `${sample}/media/live/master.m3u8`);
  await page.getByRole("button", { name: "Continuar" }).click();
  await page.getByRole("alert").getByText("Es una emisión en directo.").waitFor();
  expect(await startButton(page).isDisabled()).toBe(true);
  await page.keyboard.press("Escape");

  const { port } = server.address() as AddressInfo;
  await addLink(page, `http://127.0.0.1:${port}/lenta.mp4`);
  await startButton(page).click();
  await page.locator(".download-notice").click();
  await page.locator(".dialog").getByRole("button", { name: "Pausar todo" }).click();
  await expect.poll(() => tile(page, "lenta").getAttribute("data-state")).toBe("paused");
  await page.locator(".download-notice").waitFor({ state: "detached" });
  // The query makes this another address, yet it has to be recognised as the download that is
  // already there.
  await addLink(page, `http://127.0.0.1:${port}/lenta.mp4?again`);
  await startButton(page).click();
  await page.getByRole("dialog", { name: "Ya está en Descargas web" }).getByText("está pausado").waitFor();
  await app.close();
});
