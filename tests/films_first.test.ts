/*
 * Plays videos while a download runs over the same slow connection, and reads the download's
 * status to see which of the two gives way. A local server offers a short film, the same film made
 * long by padding, and a channel. Requests for films put their answers into a shared set, from
 * which one timer sends at the current speed. The channel has a timer of its own and takes nothing
 * from that speed. The tests change the speed, so the second one sets it again before it starts.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { createServer, type Server, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { makeTestMedia } from "../host/media/testing/test_media.ts";
import { allowDownloads, startButton } from "./download_steps.ts";
import { expectErrors, startApp } from "./harness.ts";

const sample = new URL(String(inject("sampleSettings").engineUrl)).origin;
const tickMs = 20;
let server: Server;
let address: string;
let film: Buffer;
let long: Buffer;
let channel: Buffer;
const channelSeconds = 120;
/** Bytes a second, for all together. */
let speed = 400_000;
/**
 * Answers still being sent. Their bytes are views that get shorter with each part sent, so the
 * film buffers themselves stay whole for later requests.
 */
const waiting = new Set<{ response: ServerResponse; bytes: Buffer }>();

/** The line: all who are being sent something share it. */
const line = setInterval(() => {
  // Connections whose buffer is full sit out this tick, and the others divide the whole amount. At
  // 400,000 bytes a second a tick carries 8,000 bytes, which is 4,000 each for two transfers. With
  // none open, Math.max keeps the divisor at 1.
  const open = [...waiting].filter(({ response }) => !response.writableNeedDrain);
  const share = Math.ceil((speed * tickMs) / 1000 / Math.max(1, open.length));
  for (const transfer of open) {
    const part = transfer.bytes.subarray(0, share);
    transfer.bytes = transfer.bytes.subarray(share);
    if (transfer.bytes.length > 0) transfer.response.write(part);
    else {
      waiting.delete(transfer);
      transfer.response.end(part);
    }
  }
}, tickMs);

/** As it is broadcast, and some seconds of what came before. */
function sendChannel(response: ServerResponse): void {
  const aSecond = Math.ceil(channel.length / channelSeconds);
  // Ten seconds go out at once, so the player has something to begin with; then a second's worth
  // follows every second. Nothing here ends the response, not even when the 120 seconds are used
  // up.
  let sent = 10 * aSecond;
  response.writeHead(200, { "Content-Type": "video/mp2t" }).write(channel.subarray(0, sent));
  const broadcast = setInterval(() => {
    response.write(channel.subarray(sent, sent + aSecond));
    sent += aSecond;
  }, 1000);
  response.on("close", () => clearInterval(broadcast));
}

beforeAll(async () => {
  const folder = await mkdtemp(join(tmpdir(), "lumora-test-"));
  const path = join(folder, "channel.ts");
  const audio = [{ codec: "aac", language: "spa" }] as const;
  await makeTestMedia({ path, seconds: channelSeconds, video: { codec: "libx264" }, audio: [...audio] });
  channel = await readFile(path);
  await rm(folder, { recursive: true });
  film = Buffer.from(await (await fetch(`${sample}/media/films/sierra.mp4`)).arrayBuffer());
  const padding = Buffer.alloc(60_000_000);
  // The zeros become a "free" box, which MP4 players skip: four bytes of size, then the type. So
  // the long film stays playable, and at 400,000 bytes a second it needs more than 150 seconds,
  // which keeps the download unfinished while its status is checked.
  padding.writeUInt32BE(padding.length);
  padding.write("free", 4);
  long = Buffer.concat([film, padding]);
  server = createServer(({ method, headers, url = "" }, response) => {
    if (url.startsWith("/channel")) return sendChannel(response);
    const content = url.startsWith("/film") ? film : long;
    const range = /bytes=(\d+)-(\d*)/.exec(headers.range ?? "");
    const from = Number(range?.[1] ?? 0);
    // An open range such as "bytes=100-" leaves the second group empty, so || and not ?? falls
    // back to the length. Both ends are inclusive: "bytes=0-99" gives 100 bytes.
    const to = Math.min(Number(range?.[2] || content.length), content.length - 1);
    response.writeHead(range ? 206 : 200, {
      "Content-Type": "video/mp4",
      "Content-Length": to - from + 1,
      "Accept-Ranges": "bytes",
      ETag: '"1"',
      ...(range ? { "Content-Range": `bytes ${from}-${to}/${content.length}` } : {}),
    });
    if (method === "HEAD") return void response.end();
    const transfer = { response, bytes: content.subarray(from, to + 1) };
    waiting.add(transfer);
    response.on("close", () => waiting.delete(transfer));
  }).listen(0, "127.0.0.1");
  await new Promise((listening) => server.once("listening", listening));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => {
  clearInterval(line);
  // The channel's response has no end of its own, so connections are cut rather than waited for.
  server.closeAllConnections();
  server.close();
});

async function open(page: Page, url: string, action: string): Promise<void> {
  await page.getByRole("button", { name: "Abrir contenido" }).click();
  await page.getByRole("textbox").fill(url);
  await page.locator(".dialog").getByRole("button", { name: action, exact: true }).click();
}

const videoOf = (page: Page) => page.frameLocator("iframe.native-player").locator("video");

/** Of a long film, as the library shows it. */
async function startDownload() {
  const app = await startApp();
  const { page } = app;
  await allowDownloads(page);
  await page.goBack();
  await page.getByRole("button", { name: "Biblioteca" }).click();
  await open(page, `${address}/long.mp4`, "Descargar");
  await startButton(page).click();
  const status = () => page.locator(".web-download").textContent();
  await expect.poll(status).toContain("Descargando recursos");
  return { app, page, status };
}

test("a download waits for the film that plays, and goes on by itself when it is paused or closed", async () => {
  const { app, page, status } = await startDownload();
  await open(page, `${address}/film.mp4`, "Reproducir");
  await expect.poll(status).toContain("Esperando al reproductor");
  await expect
    .poll(() => videoOf(page).evaluate(({ currentTime }: HTMLVideoElement) => currentTime))
    .toBeGreaterThan(0);
  await page.keyboard.press("Space");
  await expect.poll(status).toContain("Descargando recursos");
  await page.keyboard.press("Space");
  await expect.poll(status).toContain("Esperando al reproductor");
  await page.goBack();
  await expect.poll(status).toContain("Descargando recursos");
  // A tick may now carry 2,000,000 bytes, so what is left of the long film no longer takes
  // minutes.
  speed = 100_000_000;
  await expect.poll(() => page.locator(".web-download").getAttribute("data-state")).toBe("completed");
  // The player was closed in the middle of a transfer
  expectErrors(app, /CONTENT_LENGTH_MISMATCH/);
  await app.close();
});

test("a download goes on beside a channel that comes as one file without an end", async () => {
  // The test before leaves the speed at 100,000,000, at which the download could be completed
  // before its status is read.
  speed = 400_000;
  const { app, page, status } = await startDownload();
  await open(page, `${address}/channel.ts`, "Reproducir");
  await expect
    .poll(() => videoOf(page).evaluate(({ currentTime }: HTMLVideoElement) => currentTime))
    .toBeGreaterThan(3);
  await expect.poll(status).toContain("Descargando recursos");
  await app.close();
});
