import { resolve } from "node:path";
import type { TestProject } from "vitest/node";
import { buildPageIfNeeded } from "../host/start/page_build.ts";
import { startSampleWorld } from "../host/start/sample_world.ts";
import { provideChromium } from "./chromium.ts";

declare module "vitest" {
  interface ProvidedContext {
    browserPath: string;
    sampleSettings: Readonly<Record<string, unknown>>;
  }
}

/** What the tests play. */
const playedMedia = [
  "films/sierra.mp4",
  "films/bahia.mkv",
  "films/viaje.mp4",
  "films/viaje.mkv",
  "film-5042-es/films/ciudad.mp4",
  "film-5042-es/films/ciudad-hevc.mkv",
  "film-5045-es/films/pradera.mp4",
  "film-5050-es/films/ciudad.mp4",
  "series-5063-es/films/ciudad.mp4",
  "films/orbita-hevc.mkv",
  "adaptive/master.m3u8",
];

/** What all browser tests of a run share: the built page, the browser program and the sample world. */
export default async function setUp(project: TestProject): Promise<() => void> {
  await buildPageIfNeeded(() => console.log("Building the page…"));
  project.provide("browserPath", provideChromium());
  const sample = await startSampleWorld(resolve(import.meta.dirname, "../.cache/sample"), console.error);
  project.provide("sampleSettings", sample.settings);
  await waitForMedia(new URL(String(sample.settings.engineUrl)).origin);
  return () => sample.close();
}

/** On a new machine they are made now, which takes many times as long beside busy tests. */
async function waitForMedia(origin: string): Promise<void> {
  const slow = setTimeout(() => console.log("Making the sample's films…"), 2000);
  for (const path of playedMedia) {
    const answer = await fetch(`${origin}/media/${path}`, { method: "HEAD" });
    if (!answer.ok) throw new Error(`The sample world has no ${path}: ${answer.status}`);
  }
  clearTimeout(slow);
}
