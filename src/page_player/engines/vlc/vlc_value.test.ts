/*
 * Checks how valueAfter() merges one event into the value before it: what is carried over, what is
 * reset and what is refused.
 */
import { expect, test } from "vitest";
import { idleVlcValue, type VlcPlaybackValue, valueAfter } from "./vlc_value.ts";

const size = { width: 16, height: 9 };
const playing: VlcPlaybackValue = { ...idleVlcValue, state: "playing", isReady: true, videoSize: size, position: 7 };
const failed = { ...playing, error: { code: "x", message: "y", details: null } };

// Each row holds the value before, the event and the fields expected after it; other fields are
// not compared. "Paused" fails on its capital letter, -1 on its sign and "9" for being a string,
// so the old values stay, while 99.6 is rounded to 100.
test.each<[VlcPlaybackValue, unknown, Partial<VlcPlaybackValue>]>([
  [idleVlcValue, { state: "playing" }, { isReady: true }],
  [{ ...playing, bufferedPosition: 9 }, { state: "opening" }, { isReady: false, videoSize: null, bufferedPosition: 0 }],
  [playing, { state: "paused", bufferingProgress: 0.5 }, { bufferingProgress: null }],
  [playing, { state: "buffering", bufferingProgress: 1.7 }, { bufferingProgress: 1, videoSize: size }],
  [playing, { videoSize: { width: 0, height: 9 } }, { videoSize: null }],
  [
    playing,
    { state: "Paused", position: -1, duration: "9", volume: 99.6 },
    { state: "playing", position: 7, volume: 100 },
  ],
  [playing, { subtitleDelay: 1500 }, { subtitleDelay: 1.5 }],
  [playing, { errorDescription: "y" }, { error: { code: "playback_error", message: "y", details: null } }],
  [failed, { position: 8 }, { error: null, position: 8 }],
])("after %o comes %o", (value, event, expected) => {
  expect(valueAfter(value, event)).toMatchObject(expected);
});

test("an event that changes nothing wakes nobody", () => {
  // 7.2 is rounded to 7, the position already held, so the same object must come back.
  expect(valueAfter(playing, { state: "playing", position: 7.2 })).toBe(playing);
  expect(valueAfter(playing, "playing")).toBe(playing);
});
