/*
 * Checks when the bars come and go, and how jumps, the play button, mute and live films behave,
 * against a test player with an engine whose position, duration and calls can be set or read. Each
 * test gets a new player that is already playing. Timing is stepped by hand in the first test; the
 * others wait for the engine in real time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { createTestPlayer, film } from "../controller/testing/test_player.ts";
import { ControlsStateBase } from "./controls_state_base.ts";

let player: Awaited<ReturnType<typeof createTestPlayer>>;
let controller: TarvixController;
let controls: ControlsStateBase;
let events: readonly string[];
/**
 * Does nothing until a test starts the controls, so the clean-up can call it in any case.
 */
let stop = () => {};

beforeEach(async () => {
  // The tests run the controls without a browser window, so the global object stands in for it.
  vi.stubGlobal("window", globalThis);
  player = await createTestPlayer();
  ({ controller, events } = player.open(film("https://films.example/a.mp4")));
  // Waits until opening is over, so that its own events can't disturb what the tests count.
  await vi.waitFor(() => expect([controller.isPlaying, controller.state.isPreparing.value]).toEqual([true, false]));
  controls = new ControlsStateBase(controller);
});
afterEach(async () => {
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  await player.close();
});

test("bars come after a moment, leave 4.5 s after the last action, and wait for an open panel or a paused film", async () => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  stop = controls.start();
  // Lets time pass, then tells whether the bars are there. Pairs such as 199 and 1 pin a change to
  // the exact millisecond.
  const shownAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return controls.bars.areShown.value;
  };
  expect([await shownAfter(199), await shownAfter(1)]).toEqual([false, true]);
  await shownAfter(4000);
  // An action 4000 ms in starts the count again: without that, the bars would be gone 500 ms later
  // and not still there after 4499.
  controls.cycleFit();
  expect([await shownAfter(4499), await shownAfter(1)]).toEqual([true, false]);

  // A panel that stays open until resolved brings the bars back and holds them well past 4.5 s;
  // the full count begins only when it closes.
  const panel = Promise.withResolvers<void>();
  const closed = controller.holdControlsDuring(() => panel.promise);
  expect(await shownAfter(10_000)).toBe(true);
  panel.resolve();
  await closed;
  expect([await shownAfter(4499), await shownAfter(1)]).toEqual([true, false]);

  controls.togglePlay();
  controls.bars.show();
  expect(await shownAfter(10_000)).toBe(true);
  controls.togglePlay();
  expect(await shownAfter(4500)).toBe(false);
  // Whoever follows the bars hears of the end of their fading
  await shownAfter(300);
  expect(events.slice(-2)).toEqual(["controlsHiddenStart", "controlsHiddenEnd"]);
});

test("a jump with the bars away starts from where the film is now", async () => {
  stop = controls.start();
  controls.bars.hide();
  // Moves the engine without telling the controls. A skip of 10 seconds must then count from 60000
  // and arrive at 70000, not from an older position.
  player.engine.positionMs = 60_000;
  await vi.waitFor(() => expect(controller.displayValue.value.position).toBe(60_000));
  controls.scrubber.skip(10);
  await vi.waitFor(() => expect(player.engine.calls).toContain("seekTo 70000"));
});

test("at the end the button plays from the start with the bars away, and mute gives the volume back", async () => {
  stop = controls.start();
  await controller.seekTo(player.engine.durationMs);
  await controller.pause();
  expect([controls.isFinished.value, controls.bars.areShown.value]).toEqual([true, true]);
  controls.togglePlay();
  expect(controls.bars.areShown.value).toBe(false);
  await vi.waitFor(() => expect(player.engine.calls.slice(-3)).toEqual(["seekTo 0", "play", "play"]));
  // Asked again after the engine has answered, since the start of playback must not bring the bars
  // back.
  expect(controls.bars.areShown.value).toBe(false);

  const volumes = [];
  await controller.setVolume(0.7);
  // The first press silences, the second has to return to 0.7 and not to full volume.
  for (let press = 0; press < 2; press++) {
    controls.toggleMute();
    volumes.push(controller.displayValue.value.volume);
  }
  expect(volumes).toEqual([0, 0.7]);
});

test("a film that turns out to have no end is shown as live", async () => {
  expect(controls.isLive).toBe(false);
  // A duration of 0 from the engine is what marks the next film as live.
  player.engine.durationMs = 0;
  await controller.setupDataSource(film("https://films.example/radio.m3u8"));
  await vi.waitFor(() => expect(controls.isLive).toBe(true));
});
