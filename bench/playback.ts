import { existsSync } from "node:fs";
import { mkdir, mkdtemp, rename, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { chromium } from "playwright-core";
import { makeTestMedia } from "../host/media/testing/test_media.ts";
import { buildPageIfNeeded } from "../host/start/page_build.ts";
import { startSampleWorld } from "../host/start/sample_world.ts";
import { provideChromium } from "../tests/chromium.ts";
import { launchHost } from "../tests/host_process.ts";
import { buildPageScript } from "../tests/page_script.ts";
import { againstAllowedTime, type Measurement } from "./measurement.ts";
import { median } from "./median.ts";

declare const playbackTimes: typeof import("../tests/pages/playback_times.ts");

const pairs = 21;
const rounds = 7;
const addedByControllerMs = 50;
/**
 * Two drawings of the screen. A film comes through the host, which a browser alone doesn't need: that takes the same few
 * milliseconds however fast the browser is, so they are measured, not their share of its time.
 */
const addedByPlayerMs = 33;
/** What the controller reads itself before it plays. */
const stream = "adaptive/master.m3u8";
const films = { mp4: "sierra.mp4", mkv: "viaje.mkv", hevc: "orbita-hevc.mkv" };
/** Beyond what is fetched ahead. */
const seekTargetsMs: Record<string, number> = { [films.mp4]: 40_000, [films.mkv]: 600_000, [films.hevc]: 40_000 };

/** A short loop over and over: it is made once and kept. */
async function provideLongFilm(): Promise<string> {
  const path = join(import.meta.dirname, "..", ".cache", "bench", "long.mkv");
  if (existsSync(path)) return path;
  console.log("Making a film of 90 minutes…");
  await mkdir(dirname(path), { recursive: true });
  const unfinished = path.replace("long", "unfinished");
  await makeTestMedia({
    path: unfinished,
    seconds: 20,
    repeats: 270,
    size: "1920x1080",
    // Key frames stand as far apart as the cuts of a film
    video: { codec: "libx264", options: { preset: "veryfast", g: 125, bf: 3, crf: 36 } },
    audio: [{ codec: "dca", language: "eng" }],
  });
  await rename(unfinished, path);
  return path;
}

/** How long a viewer waits for the picture, from the address on and after a seek. */
export async function run(): Promise<Measurement[]> {
  await buildPageIfNeeded(() => console.log("Building the page…"));
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  const sample = await startSampleWorld(join(folder, "sample"), console.error);
  const { origin } = new URL(String(sample.settings.engineUrl));
  const longFilm = await provideLongFilm();
  const host = await launchHost(folder, { settings: { downloadFolder: dirname(longFilm) } });
  const browser = await chromium.launch({ executablePath: provideChromium() });
  try {
    // So that the browser alone can play from the sample's address on the same page
    const page = await browser.newPage({ bypassCSP: true });
    await page.goto(host.address);
    await page.evaluate(await buildPageScript("playback_times.ts", "playbackTimes"));
    await page.evaluate(() => playbackTimes.connect());
    await page.mouse.click(2, 2);

    let visits = 0;
    // Another query each time, so that the browser's cache gives nothing away
    const address = (film: string) => `${origin}/media/films/${film}?visit=${++visits}`;
    const play = (film: string) => {
      const source = [address(film), seekTargetsMs[film]!] as const;
      return page.evaluate(([url, seekToMs]) => playbackTimes.timesOfPlayer(url, seekToMs), source);
    };
    const playAlone = (film: string) => page.evaluate((url) => playbackTimes.timeOfBareElement(url), address(film));

    // Films are made at first use, and the first of everything is slow
    for (const film of Object.values(films)) {
      await (await fetch(address(film))).arrayBuffer();
      await play(film);
    }
    const addedByPlayer: number[] = [];
    const times = { mkv: [], hevc: [] } as Record<"mkv" | "hevc", { first: number; seek: number }[]>;
    for (let pair = 0; pair < pairs; pair++) {
      const alone = await playAlone(films.mp4);
      addedByPlayer.push((await play(films.mp4)).first - alone);
    }
    for (let round = 0; round < rounds; round++) {
      for (const kind of ["mkv", "hevc"] as const) times[kind].push(await play(films[kind]));
    }

    const long: { first: number; seek: number }[] = [];
    for (let round = 0; round < rounds; round++) {
      // Each time at another distance from the key frame before it
      const source = [longFilm, 600_000 + round * 613_000] as const;
      long.push(await page.evaluate(([path, seekToMs]) => playbackTimes.timesOfPlayer(path, seekToMs), source));
    }

    const added = { film: [] as number[], stream: [] as number[] };
    const timeOf = (url: string, way: "engine" | "controller") =>
      page.evaluate(([url, way]) => playbackTimes.timeToPicture(url, way), [url, way] as const);
    for (let pair = 0; pair < pairs; pair++) {
      for (const [kind, next] of [
        ["film", () => address(films.mp4)],
        ["stream", () => `${origin}/media/${stream}?visit=${++visits}`],
      ] as const) {
        const engine = await timeOf(next(), "engine");
        added[kind].push((await timeOf(next(), "controller")) - engine);
      }
    }

    const middle = (kind: keyof typeof times, what: "first" | "seek") => median(times[kind].map((time) => time[what]));
    return [
      againstAllowedTime("what the player adds before an MP4", median(addedByPlayer), addedByPlayerMs),
      againstAllowedTime("what the controller adds before a film", median(added.film), addedByControllerMs),
      againstAllowedTime("what the controller adds before a stream", median(added.stream), addedByControllerMs),
      againstAllowedTime("first picture of a remuxed film", middle("mkv", "first"), 1000),
      againstAllowedTime("first picture of a converted 1080p film", middle("hevc", "first"), 2000),
      againstAllowedTime(
        "first picture of a 90-minute 1080p film with DTS",
        median(long.map(({ first }) => first)),
        800,
      ),
      againstAllowedTime("seek in a 90-minute 1080p film with DTS", median(long.map(({ seek }) => seek)), 250),
      againstAllowedTime("seek in a remuxed film", middle("mkv", "seek"), 1000),
      againstAllowedTime("seek in a converted 1080p film", middle("hevc", "seek"), 1000),
    ];
  } finally {
    await browser.close();
    await host.stop();
    sample.close();
    await rm(folder, { recursive: true, force: true });
  }
}
