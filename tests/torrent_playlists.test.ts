/*
 * Offers a torrent whose two .mp4 files are really playlists and plays both, first straight from
 * the magnet link and then from the finished download. "Trampa" names a service on this machine's
 * network address that writes down each request; "Lista" names a film that lies beside it. The
 * service, the files and the seeder are set up before the page opens, and the list of requests
 * must still be empty at the end.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Seeder } from "../host/core/torrents/testing/seeder.ts";
import { makeTestMedia } from "../host/media/testing/test_media.ts";
import { networkAddresses } from "../host/web/own_addresses.ts";
import { expectErrors, inFront, startApp } from "./harness.ts";

let folder: string;
let seeder: Seeder;
let magnet: string;
/** By whoever reached the service that the playlists name. */
const asked: string[] = [];
const service = createServer(({ url }, response) => {
  asked.push(url!);
  response.end();
});

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-playlists-"));
  const torrent = join(folder, "Cine");
  await mkdir(torrent);
  // Listens on all of the machine's addresses, because the trap uses a network address and not the
  // loopback one. The port is known only after this.
  await new Promise<void>((resolve) => service.listen(0, "0.0.0.0", resolve));
  const trap = `http://${networkAddresses()[0]}:${(service.address() as AddressInfo).port}/delete?all=1`;
  const film = { seconds: 9, video: { codec: "libx264" }, audio: [{ codec: "aac", language: "eng" }] } as const;
  // `as const` made the list of tracks read-only, so a copy that can be changed is handed over.
  await makeTestMedia({ path: join(torrent, "parte.ts"), ...film, audio: [...film.audio] });
  // One segment of nine seconds for each part, closed by an end mark, so a player takes it for a
  // finished film and not a live stream.
  const playlist = (...parts: string[]) =>
    `#EXTM3U\n#EXT-X-TARGETDURATION:9\n${parts.map((part) => `#EXTINF:9,\n${part}\n`).join("")}#EXT-X-ENDLIST\n`;
  await writeFile(join(torrent, "Trampa.mp4"), playlist(trap));
  await writeFile(join(torrent, "Lista.mp4"), playlist("parte.ts"));
  seeder = new Seeder();
  magnet = (await seeder.offer(torrent, folder)).magnet;
});
afterAll(async () => {
  service.close();
  seeder.close();
  await rm(folder, { recursive: true });
});

/**
 * Which of the two texts appears depends on how far playing got before it was refused.
 */
const refusal = /no entregó un video|ningún video reproducible/;

test("playlists in a torrent reach no service of the network, and a saved one plays its own files", async () => {
  const app = await startApp();
  const { page } = app;
  await page.getByRole("button", { name: "Omitir" }).click();
  await page.getByRole("button", { name: "Biblioteca" }).click();
  await page.getByRole("button", { name: "Abrir contenido" }).click();
  await page.getByRole("dialog").last().getByRole("textbox").fill(magnet);
  await page.getByRole("dialog").last().getByRole("button", { name: "Reproducir", exact: true }).click();
  await page.locator(".torrent-file", { hasText: "Trampa" }).click();
  // The player tells it, or the application when the player has gone
  const places = [page, page.frameLocator("iframe.native-player")];
  // The first place to show the text is enough; this fails only when neither does.
  await Promise.any(places.map((place) => place.getByText(refusal).waitFor()));

  await page.goto(`${app.host.origin}/torrents`);
  await page.getByRole("button", { name: "Agregar torrent" }).click();
  await page.getByRole("textbox").fill(magnet);
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Descargar", exact: true }).click();
  await page.getByText(/^Completado/).waitFor();
  await page.getByRole("button", { name: /^Cine/ }).click();
  await page.getByRole("tab").nth(1).click();
  const play = (name: string) => inFront(page).getByRole("button", { name }).first().click();
  await play("Lista.mp4");
  const film = inFront(page).locator("video");
  // A position beyond one second shows that the segment named in the playlist was really loaded
  // and decoded.
  await expect.poll(() => film.evaluate((video: HTMLVideoElement) => video.currentTime)).toBeGreaterThan(1);
  await page.goBack();
  await film.waitFor({ state: "detached" });
  await play("Trampa.mp4");
  await page.getByText(refusal).waitFor();
  // Checked last, so it covers both the streamed and the saved playlist.
  expect(asked).toEqual([]);
  // The refusals themselves leave errors in the browser, so these kinds are expected.
  expectErrors(app, /40\d|502|Content Security Policy/);
  await app.close();
});
