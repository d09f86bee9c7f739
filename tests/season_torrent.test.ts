/*
 * Checks that each episode of a season torrent shows its own subtitle, in the full-screen player,
 * in the player on the page and on a television. The setup writes three copies of a season to a
 * temporary folder and offers each through a local seeder. Every subtitle is one line with its
 * episode's number, so a mix-up shows at once. The tests share the folder and the seeder, while
 * each starts an app with data of its own.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, inject, test } from "vitest";
import { Seeder } from "../host/core/torrents/testing/seeder.ts";
import { connectTo, startTelevision } from "./casting/television.ts";
import { expectErrors, startApp } from "./harness.ts";

const { origin } = new URL(String(inject("sampleSettings").engineUrl));
/**
 * Goes forwards and backwards and comes to episode 2 twice, so a subtitle kept from an earlier
 * episode would be noticed.
 */
const order = [2, 3, 1, 2] as const;
let folder: string;
let seeder: Seeder;
/** Of one season, but each time another episode is the longest, which plays unless somebody chooses. */
const magnets: string[] = [];

/** Three episodes with a subtitle each, which are named in three ways. */
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), "lumora-season-"));
  seeder = new Seeder();
  const film = Buffer.from(await (await fetch(`${origin}/media/films/bahia.mp4`)).arrayBuffer());
  const subtitles = ["Serie.S01E01.1080p.es.srt", "Subs/Serie 1x02.srt", "Subs/Serie.S01E03.1080p/2_Spanish.srt"];
  // Filled from place 1, so that a magnet's place is the number of its longest episode; place 0
  // stays empty.
  for (const longest of [1, 2, 3]) {
    const season = join(folder, `Serie #${longest}`);
    await mkdir(join(season, "Subs/Serie.S01E03.1080p"), { recursive: true });
    for (const [place, name] of subtitles.entries()) {
      const episode = place + 1;
      // The film is the same in all three, so the appended box decides which file is longest: for
      // `longest` 1 they grow by 1000, 10 and 11 bytes.
      const end = freeBox(episode === longest ? 1000 : 8 + episode);
      await writeFile(join(season, `Serie.S01E0${episode}.1080p.mp4`), Buffer.concat([film, end]));
      await writeFile(join(season, name), `1\n00:00:00,000 --> 00:10:00,000\nEpisodio ${episode}\n`);
    }
    magnets[longest] = (await seeder.offer(season, folder)).magnet;
  }
});
afterAll(async () => {
  seeder.close();
  await rm(folder, { recursive: true });
});

/** What players pass over. */
function freeBox(length: number): Buffer {
  // An MP4 box starts with its whole length as four big-endian bytes, followed by a type of four
  // letters, so `length` has to be at least 8. The rest stays zero.
  const box = Buffer.alloc(length);
  box.writeUInt32BE(length);
  box.write("free", 4);
  return box;
}

async function open(page: Page, magnet: string, action: string): Promise<void> {
  await page.getByRole("button", { name: "Abrir contenido" }).click();
  const dialog = page.getByRole("dialog").last();
  await dialog.getByRole("textbox").fill(magnet);
  await dialog.getByRole("button", { name: action, exact: true }).click();
}

async function startInLibrary(engine: string) {
  // Lies inside the shared folder, so it is removed together with it at the end.
  const dataDir = await mkdtemp(join(folder, "data-"));
  const preferences = { "tarvix5.playback.engine": { kind: "text", value: engine } };
  // Written before the app starts, so that the engine is already set when the preferences are
  // read.
  await writeFile(join(dataDir, "preferences.json"), JSON.stringify(preferences));
  const app = await startApp({ dataDir, settings: { castProtocols: "googleCast" } });
  await app.page.getByRole("button", { name: "Omitir" }).click();
  await app.page.getByRole("button", { name: "Biblioteca" }).click();
  return app;
}

test("each episode of a season has its own lines in the full-screen player, whichever comes first", async () => {
  const app = await startInLibrary("auto");
  const { page } = app;
  const player = page.frameLocator("iframe.native-player");
  for (const episode of order) {
    // The same magnet each time: here the episode is picked from the list of files, while the
    // other tests let the longest one play.
    await open(page, magnets[1]!, "Reproducir");
    await page.locator(".torrent-file", { hasText: `S01E0${episode}` }).click();
    await player.locator(".subtitles__lines", { hasText: `Episodio ${episode}` }).waitFor();
    await page.goBack();
    await page.locator("iframe.native-player").waitFor({ state: "hidden" });
  }
  // The film before still asks for more when its torrent gives way
  expectErrors(app, /404|CONTENT_LENGTH_MISMATCH/);
  await app.close();
});

test("and in the player on the page", async () => {
  const app = await startInLibrary("mediaKit");
  const { page } = app;
  for (const episode of order) {
    await open(page, magnets[episode]!, "Reproducir");
    await page.locator(".subtitles__lines", { hasText: `Episodio ${episode}` }).waitFor();
    await page.goBack();
    // Without this wait, the next round could begin with lines of the episode before still on the
    // page.
    await page.locator(".subtitles__lines").waitFor({ state: "detached" });
  }
  expectErrors(app, /404|CONTENT_LENGTH_MISMATCH/);
  await app.close();
});

test("and on a television", async () => {
  const app = await startInLibrary("auto");
  const { page } = app;
  const name = `TV ${process.pid}`;
  const television = await startTelevision(page, name);
  try {
    await connectTo(page, "Google Cast", name);
    for (const episode of order) {
      await open(page, magnets[episode]!, `Enviar a ${name}`);
      await page.getByRole("button", { name: "Enviar", exact: true }).click();
      const line = () =>
        television.screen.locator("video").evaluate((video: HTMLVideoElement) => {
          // `activeCues` is null for a track that is disabled, which counts as having no cues; the
          // first active cue of any track is taken.
          const [cue] = [...video.textTracks].flatMap(({ activeCues }) => [...(activeCues ?? [])]);
          return (cue as VTTCue | undefined)?.text;
        });
      // Polled, because the line of the episode before, or none, may be there until the new film
      // runs.
      await expect.poll(line).toBe(`Episodio ${episode}`);
    }
  } finally {
    // The television is turned off even when an episode fails.
    television.turnOff();
  }
  await app.close();
});
