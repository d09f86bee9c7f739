/*
 * Drives one brightness drag through a test player and checks three things apart: the level shown,
 * the level the window has been given, and the level saved. Only the timeout functions are faked,
 * so the throttle can be stepped by hand.
 */
import { afterEach, expect, test, vi } from "vitest";
import { defaultControlsConfiguration } from "../../configuration/controls_configuration.ts";
import { createTestPlayer, film } from "../../controller/testing/test_player.ts";
import { ScreenAdjustments } from "./screen_adjustments.ts";

afterEach(() => {
  vi.useRealTimers();
});

test("a drag changes the brightness step by step, tells the screen now and then, and is remembered", async () => {
  const player = await createTestPlayer();
  const { window, preferences } = player.platform;
  const controlsConfiguration = { ...defaultControlsConfiguration, initialBrightness: 0.5 };
  const { controller } = player.open(film("https://films.example/a.mp4"), { controlsConfiguration });
  const adjustments = new ScreenAdjustments(controller);
  await adjustments.initScreenAdjustments();
  expect(window.brightness).toBe(0.5);

  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  await adjustments.beginAdjustment("brightness", 300);
  // From 300, 298 is too short a move and 300 stays the reference, so 297 makes 3 px and one step
  // up. The 40 px to 257 are one step as well, and 260 is one step down.
  const levels = [298, 297, 257, 260].map((y) => {
    adjustments.updateAdjustment(y);
    return adjustments.changing.value?.level.toFixed(2);
  });
  expect(levels).toEqual(["0.50", "0.53", "0.56", "0.53"]);
  expect(window.brightness).toBe(0.5);
  await vi.advanceTimersByTimeAsync(75);
  expect(window.brightness).toBeCloseTo(0.53);
  // Forty steps of 0.03 from 0.53 would pass 1, so this also checks the upper limit. Ending the
  // drag passes the last level on without the 75 ms.
  for (let y = 250; y > 50; y -= 5) adjustments.updateAdjustment(y);
  adjustments.endAdjustment();
  await vi.advanceTimersByTimeAsync(0);
  expect([window.brightness, controller.state.brightness.value, adjustments.changing.value]).toEqual([1, 1, null]);
  vi.useRealTimers();
  // Saving isn't awaited by the end of the drag, so the stored value is polled for.
  await vi.waitFor(async () => expect(await preferences.getDouble("tarvix5.display.brightness")).toBe(1));
  await player.close();
});
