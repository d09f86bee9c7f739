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

/** What all browser tests of a run share: the built page, the browser program and the sample world. */
export default async function setUp(project: TestProject): Promise<() => void> {
  await buildPageIfNeeded(() => console.log("Building the page…"));
  project.provide("browserPath", provideChromium());
  const sample = await startSampleWorld(resolve(import.meta.dirname, "../.cache/sample"), console.error);
  project.provide("sampleSettings", sample.settings);
  return () => sample.close();
}
