/*
 * Drives the controller against a recorded platform, whose host side emits device lists and
 * session reports and whose call list shows what was sent. Each test gets a fresh, initialized
 * controller, with listeners that keep the device names and the latest state. Expectations
 * therefore look at two ends: the state that is published and the commands that reach the
 * platform. Preset answers stand for a platform that refuses or finds no session.
 */
import { setImmediate } from "node:timers/promises";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { channelNames } from "../../platform/index.ts";
import type { CastDevice } from "../models/cast_device.ts";
import type { CastSessionState } from "../models/cast_session_state.ts";
import { castRequest } from "../testing/cast_request.ts";
import { type RecordedPlatform, startRecordedPlatform } from "../testing/recorded_platform.ts";
import { GoogleCastController } from "./google_cast_controller.ts";

const film = castRequest({});
let device: RecordedPlatform;
let controller: GoogleCastController;
let lists: string[][];
let state: CastSessionState | null;

beforeEach(async () => {
  const commands = ["connect", "load", "play", "seek", "setVolume", "stopCasting"];
  device = await startRecordedPlatform(["initialize", "discover", "syncSession", ...commands]);
  controller = new GoogleCastController();
  lists = [];
  state = null;
  controller.deviceUpdates.listen((devices) => lists.push(devices.map(({ name }) => name)));
  controller.sessionStates.listen((next) => {
    state = next;
  });
  // The listeners are attached first, so nothing published from here on is missed.
  await controller.initialize(null);
});
afterEach(async () => {
  // The last test fakes the timers; restoring them here works even when that test fails halfway.
  vi.useRealTimers();
  await device.close();
});

/**
 * Waits a turn of the event loop after emitting, so that the report has reached the listeners
 * before the state is read.
 */
const report = async (fields: object) => {
  device.hostPeer.emit(channelNames.castSession, fields);
  await setImmediate();
  return state;
};
const chosen = { running: null, isReconnect: false };
const television = { id: "tv", name: "Salón", protocol: "googleCast" } as CastDevice;

test("receivers without id or name are left out; a report on an unknown one still names it", async () => {
  // Two entries share the id 1, and the later name replaces the earlier one.
  const found = [{ id: "1", name: "Uno" }, { id: "2" }, { name: "?" }, "nonsense", { id: "1", name: "Dos" }];
  device.hostPeer.emit(channelNames.castDevices, found);
  // What isn't a list is ignored and doesn't empty the devices, so just one list is expected.
  device.hostPeer.emit(channelNames.castDevices, "nonsense");
  await vi.waitFor(() => expect(lists).toEqual([["Dos"]]));
  await report({ deviceId: "9", connection: "connected" });
  expect(state?.device).toMatchObject({ id: "9", name: "Chromecast", address: null });
});

test("reports change what they tell, and those of an older connection nothing", async () => {
  await controller.connect(television, 8, chosen);
  await controller.load({ ...film, duration: 60_000 }, { generationId: 8, requestId: 3 });
  // Generation 7 is older than the connection's 8, so this failure must leave no trace.
  await report({ generationId: 7, connection: "failed" });
  expect(state).toMatchObject({ connection: "connecting", playback: "loading", requestId: 3, generationId: 8 });
  // A report without a generation counts for the current one.
  await report({ connection: "connected", playback: "playing", positionMs: 5000, durationMs: 60_000, volume: 0.5 });
  // An unknown playback state keeps "playing", and the missing duration and volume stay as they
  // were. The position isn't kept: without one it returns to 0.
  await report({ generationId: 8, playback: "whatever", errorCode: "odd" });
  expect(state).toMatchObject({
    ...{ connection: "connected", playback: "playing", position: 0, duration: 60_000, volume: 0.5, generationId: 8 },
    media: { mediaId: "film" },
    failure: { errorCode: "unknown", message: "Google Cast command failed.", retryable: false },
  });
});

test("a film of a page before this one is known by the receiver's session, also when it is connected again", async () => {
  const running = {
    ...{ device: television, sessionId: "one", media: film, gatewaySession: null, isLeft: false },
    position: 0,
    duration: 9,
  };
  const seen: (string | undefined)[] = [];
  // Initializing works once per controller, and the shared one has already been given null.
  const next = new GoogleCastController();
  next.sessionStates.listen(({ media }) => seen.push(media?.title));
  await next.initialize(running);
  // The session "other" doesn't match the running one and shows no film; "one" does.
  for (const sessionId of ["other", "one"]) await report({ connection: "connected", playback: "playing", sessionId });
  // Connecting publishes an idle state without media, which is the second undefined below. The
  // film comes back only because the running cast is handed over again.
  await next.connect(television, 0, { running, isReconnect: false });
  await report({ connection: "connected", playback: "playing", sessionId: "one" });
  expect(seen).toEqual([undefined, "Film", undefined, "Film"]);
});

test("an application that another sender ended, and which tells no session, has no film to take up", async () => {
  // Neither the report nor the controller has a session id here, so the two compare as equal, yet
  // there is no running cast to take a film from.
  await report({ connection: "connected", playback: "playing" });
  expect(state).toMatchObject({ playback: "playing", media: null });
});

test("commands go out as the platform expects them, and none for an older connection", async () => {
  await controller.connect(television, 1, chosen);
  // Forgets the calls of initialize and connect, so that only the commands below are compared.
  device.calls.length = 0;
  await controller.load({ ...film, startPosition: 1500.4 }, { generationId: 1, requestId: 1 });
  await controller.seek(2000.6, { generationId: 1, requestId: 2 });
  await controller.setVolume(1.4, { generationId: 1, requestId: 3 });
  // Positions are rounded to whole milliseconds, 1500.4 to 1500 and 2000.6 to 2001, and a volume
  // of 1.4 is cut to 1.
  expect(device.calls).toEqual([
    {
      method: "load",
      args: {
        ...{ requestId: 1, generationId: 1, mediaId: "film", url: film.url, mimeType: "video/mp4", title: "Film" },
        ...{ subtitle: null, imageUrl: null, subtitles: [], durationMs: null, positionMs: 1500 },
      },
    },
    { method: "seek", args: { requestId: 2, generationId: 1, positionMs: 2001 } },
    { method: "setVolume", args: { requestId: 3, generationId: 1, volume: 1 } },
  ]);
  // This command and the load without a URL fail before the platform is asked, so they add no
  // calls.
  await expect(controller.play({ generationId: 0, requestId: 4 })).rejects.toMatchObject({ errorCode: "cancelled" });
  await expect(controller.load({ ...film, url: null }, { generationId: 1, requestId: 5 })).rejects.toMatchObject({
    errorCode: "gatewayFailed",
  });
  device.answers.stopCasting = { ok: false, errorCode: "timeout", message: "No answer", retryable: true };
  await expect(controller.stop(2)).rejects.toMatchObject({
    errorCode: "timeout",
    message: "No answer",
    retryable: true,
  });
  // The refused stop throws before an idle state is published, so the state from connecting
  // remains.
  expect(state?.connection).toBe("connecting");
  // Three commands and the refused stop.
  expect(device.calls).toHaveLength(4);
});

test("back in front, the application looks for the session until it is found, once at a time", async () => {
  vi.useFakeTimers();
  // Finding no session is a proper answer, not a failure, so the looks go on.
  device.answers.syncSession = { ok: true, sessionPresent: false };
  const asked = () => device.calls.filter(({ method }) => method === "syncSession").map(({ args }) => args);
  device.browser.setLifecycle("paused");
  device.browser.setLifecycle("resumed");
  // The second return falls into the first one's looks and starts none of its own.
  device.browser.setLifecycle("paused");
  device.browser.setLifecycle("resumed");
  // The four waits add up to 5000 ms, so all looks are over by then.
  await vi.advanceTimersByTimeAsync(6000);
  // Only the last look accepts that there is no session.
  expect(asked()).toEqual([false, false, false, true].map((allowDisconnected) => ({ allowDisconnected })));
  device.answers.syncSession = { ok: true, sessionPresent: true };
  device.browser.setLifecycle("paused");
  device.browser.setLifecycle("resumed");
  await vi.advanceTimersByTimeAsync(6000);
  // One more than before: the first look finds the session and ends the series.
  expect(asked()).toHaveLength(5);
});
