import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type Browser, chromium } from "playwright-core";
import { buildPageIfNeeded } from "../host/start/page_build.ts";
import { startSampleWorld } from "../host/start/sample_world.ts";
import { provideChromium } from "../tests/chromium.ts";
import { launchHost } from "../tests/host_process.ts";

/**
 * Runs the application with the sample catalogue for as long as it is measured. `address` opens it; `sampleOrigin` is
 * that of the catalogue. `prepare` can leave data for the host before it starts.
 */
export async function withApplication(
  settings: Readonly<Record<string, unknown>>,
  measure: (browser: Browser, address: string, sampleOrigin: string) => Promise<void>,
  prepare: (dataFolder: string) => Promise<void> = async () => {},
): Promise<void> {
  await buildPageIfNeeded(() => console.log("Building the page…"));
  const folder = await mkdtemp(join(tmpdir(), "lumora-bench-"));
  const sample = await startSampleWorld(join(folder, "sample"), console.error);
  await prepare(folder);
  const host = await launchHost(folder, {
    settings: { ...sample.settings, downloadFolder: join(folder, "downloads"), ...settings },
  });
  const browser = await chromium.launch({ executablePath: provideChromium() });
  try {
    await measure(browser, host.address, new URL(String(sample.settings.engineUrl)).origin);
  } finally {
    await browser.close();
    await host.stop();
    sample.close();
    await rm(folder, { recursive: true, force: true });
  }
}
