/*
 * Checks when the user may be asked for a review and how the card then appears. The first test
 * moves a clock of its own through the store's limits, one millisecond to either side. The second
 * runs the prompt on fake timers against a test platform, which is created anew for each test. The
 * record of what happened in this run lives in the prompt's module and isn't reset between tests.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  publishEngineConfiguration,
  readEngineConfiguration,
} from "../../content_engine/startup/engine_configuration.ts";
import { platform, setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { RatePrompt } from "./rate_prompt.ts";
import { RatePromptStore } from "./rate_prompt_store.ts";

const dayMs = 86_400_000;
const address = "https://store.example.org/lumora";

let device: TestPlatform;
beforeEach(async () => {
  device = await createTestPlatform();
  setPlatform(device.platform);
});
afterEach(async () => {
  vi.useRealTimers();
  await device.close();
  setPlatform(null);
});

test("asks from the fourth launch on, after three days, ten days after a refusal, and never once rated", async () => {
  let now = 1_800_000_000_000;
  const store = await RatePromptStore.load(() => now);
  const firstUse = now;
  for (let launch = 1; launch <= 3; launch++) await store.recordLaunch();
  // The three days are over, but only three launches are recorded; the fourth one tips the
  // balance.
  now = firstUse + 3 * dayMs;
  expect(await store.isEligible(address)).toBe(false);
  await store.recordLaunch();
  expect(await store.isEligible(address)).toBe(true);
  expect(await store.isEligible("  ")).toBe(false);
  // One millisecond short of three days since the first use.
  now--;
  expect(await store.isEligible(address)).toBe(false);

  // The ten days count from the moment of the refusal, so one millisecond less is still too early.
  await store.postpone();
  now += 10 * dayMs - 1;
  expect(await store.isEligible(address)).toBe(false);
  now++;
  expect(await store.isEligible(address)).toBe(true);
  await store.markDone();
  expect(await store.isEligible(address)).toBe(false);
});

test("the card waits for its page and the user, and shows once in a run", async () => {
  const { preferences } = platform();
  // Starting the prompt counts one more launch, which makes the four that are needed.
  await preferences.setInt("rate_prompt_launches", 3);
  await preferences.setInt("rate_prompt_first_use_ms", Date.now() - 4 * dayMs);
  publishEngineConfiguration(readEngineConfiguration({ remoteConfig: { urlPlayStore: address } })!);
  // Only the timeouts are faked; the date stays real, and with it the four days set above.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const times = { firstDelayMs: 180_000, displayMs: 25_000 };
  let isPageInFront = false;
  const prompt = new RatePrompt(times, () => isPageInFront);
  await prompt.start();
  const pass = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    // The check reads four preferences, one after the other.
    for (let read = 0; read < 4; read++) await preferences.keys();
  };

  // The first check finds the page behind another one and tries again 20 seconds later. That
  // second check finds the application paused, and the third shows the card.
  await pass(180_000);
  expect(prompt.visible.value).toBe(false);
  isPageInFront = true;
  device.browser.setLifecycle("paused");
  await pass(20_000);
  expect(prompt.visible.value).toBe(false);
  device.browser.setLifecycle("resumed");
  await pass(20_000);
  expect(prompt.visible.value).toBe(true);

  await prompt.rate();
  expect([prompt.visible.value, device.browser.opened]).toEqual([false, [address]]);
  expect(await preferences.getBool("rate_prompt_done")).toBe(true);

  // Without this the stored answer alone would keep the second prompt quiet. Now only the memory
  // of this run does, and the launch count stays at 4 for the same reason.
  await preferences.remove("rate_prompt_done");
  const next = new RatePrompt(times, () => true);
  await next.start();
  await pass(180_000);
  expect([next.visible.value, await preferences.getInt("rate_prompt_launches")]).toEqual([false, 4]);
});
