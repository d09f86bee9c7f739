/*
 * Runs the controller against a recorded platform and a link that merely notes its commands. Both
 * write into device.calls, which lets the tests check the order across the two. Reports of the
 * core are emitted by hand through events, and what the controller publishes lands in devices and
 * state. Time moves only as far as a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BroadcastStream } from "../models/broadcast_stream.ts";
import type { CastDevice } from "../models/cast_device.ts";
import type { CastSessionState } from "../models/cast_session_state.ts";
import { castRequest } from "../testing/cast_request.ts";
import { type RecordedPlatform, startRecordedPlatform } from "../testing/recorded_platform.ts";
import { AirPlayCastController } from "./airplay_cast_controller.ts";

const film = castRequest({});
let device: RecordedPlatform;
let controller: AirPlayCastController;
let devices: readonly CastDevice[];
let state: CastSessionState;
/**
 * Answers by command name, put in place of the usual { ok: true }; emptied before each test.
 */
let refused: Record<string, Record<string, unknown>>;
const events = new BroadcastStream<Readonly<Record<string, unknown>>>();

/**
 * What a receiver tells of itself when it can be sent to. Tests spread it and change single
 * fields.
 */
const able = { reachable: true, supportsVideoV2: true, supportsTransientPairing: true };
const chosen = { running: null, isReconnect: false };
const television = { id: "tv", name: "TV", protocol: "airPlay", address: "10.0.0.2", port: 7000, extra: able };

beforeEach(async () => {
  // The controller's timer and the clock it reads are faked together, so a tick and the time
  // passed agree. Other timers stay real, so that waiting for the platform still works.
  vi.useFakeTimers({ toFake: ["setInterval", "Date"] });
  device = await startRecordedPlatform([
    "startAirPlayVideoSession",
    "startAirPlayVideoProbe",
    "stopAirPlayVideoProducer",
  ]);
  // This port must turn up again as producerPort in airplayLoad.
  device.answers.startAirPlayVideoSession = { ok: true, port: 4000 };
  refused = {};
  controller = new AirPlayCastController({
    events,
    async sendDesktopCastCommand(method, args) {
      device.calls.push({ method, args });
      return refused[method] ?? { ok: true };
    },
  });
  controller.deviceUpdates.listen((next) => {
    devices = next;
  });
  controller.sessionStates.listen((next) => {
    state = next;
  });
  await controller.initialize(null);
});
afterEach(async () => {
  vi.useRealTimers();
  await device.close();
});

/**
 * Brings the controller to a loaded film in generation 1, then empties the record, so that a test
 * sees only the calls it causes itself.
 */
async function connectAndLoad(duration: number | null) {
  events.emit({ type: "devices", devices: [television] });
  await controller.connect(devices[0]!, 1, chosen);
  events.emit({ type: "session", protocol: "airPlay", generationId: 1, connection: "connected" });
  await controller.load({ ...film, duration }, { generationId: 1, requestId: 1 });
  device.calls.length = 0;
}
const called = () => device.calls.map(({ method }) => method);

test("only a receiver that answers, takes video and pairs without a code can be sent to", async () => {
  const mirroring = { ...able, supportsTransientPairing: false, requiredTransport: "airplayMirroring" };
  const old = { ...television, id: "old", description: "Solo duplica.", extra: mirroring };
  // Four entries go in and two come out: the one of another protocol and the one with nothing but
  // an id are dropped.
  events.emit({ type: "devices", devices: [television, old, { ...television, protocol: "googleCast" }, { id: "?" }] });
  expect(devices.map(({ id, extra, capabilities }) => [id, extra.requiredTransport, capabilities.canSeek])).toEqual([
    ["tv", "mediaCodecAirPlay2", true],
    ["old", "airplayMirroring", false],
  ]);
  // The refusal comes from the controller itself, and the receiver's own description is used as
  // its message.
  await expect(controller.connect(devices[1]!, 1, chosen)).rejects.toMatchObject({
    errorCode: "unsupportedMedia",
    message: "Solo duplica.",
  });
});

test("another place in the film is another video from there on, up to its end, and stays paused", async () => {
  await connectAndLoad(300_000);
  // Seeking loads the film anew, so the pause has to be asked for again; this report is what makes
  // it necessary.
  events.emit({ type: "session", protocol: "airPlay", playback: "paused", positionMs: 9000 });
  await controller.seek(500_000, { generationId: 1, requestId: 2 });
  expect(called()).toEqual(["stopAirPlayVideoProducer", "startAirPlayVideoSession", "airplayLoad", "airplayPause"]);
  // 500,000 lies beyond the film's 300,000 and is brought back to its end, for the producer and
  // the receiver alike.
  expect(device.calls[1]!.args).toMatchObject({ positionMs: 300_000 });
  expect(device.calls[2]!.args).toMatchObject({ producerPort: 4000, positionMs: 300_000, isLive: false });
});

test("no video is made for a receiver that refused the film, nor for one that was left meanwhile", async () => {
  await connectAndLoad(null);
  refused.airplayLoad = { ok: false, errorCode: "loadFailed" };
  const load = controller.load(film, { generationId: 1, requestId: 2 });
  // The refusal brought no message of its own, so a general one stands in.
  await expect(load).rejects.toMatchObject({ errorCode: "loadFailed", message: "The AirPlay command failed." });
  expect(called().at(-1)).toBe("stopAirPlayVideoProducer");

  device.calls.length = 0;
  // Not awaited on purpose: stop(2) changes the generation while this load still waits for its
  // producer. The load must then fail before any airplayLoad goes out.
  const late = controller.load(film, { generationId: 1, requestId: 3 });
  await controller.stop(2);
  await expect(late).rejects.toMatchObject({ errorCode: "cancelled" });
  expect(called()).not.toContain("airplayLoad");
  expect(called().at(-1)).toBe("stopAirPlayVideoProducer");
});

test("between reports the position moves on while the film plays, never beyond its end", async () => {
  await connectAndLoad(null);
  // Without a generationId a report counts for the current session.
  const tell = (more: object) => events.emit({ type: "session", protocol: "airPlay", durationMs: 12_000, ...more });
  tell({ playback: "playing", positionMs: 10_000 });
  vi.advanceTimersByTime(1000);
  // One second after the report at 10,000 gives 11,000. Five more would give 16,000, which is held
  // at the duration of 12,000.
  expect(state.position).toBe(11_000);
  vi.advanceTimersByTime(5000);
  expect(state.position).toBe(12_000);
  tell({ playback: "paused", positionMs: 3000 });
  vi.advanceTimersByTime(5000);
  // A paused film doesn't move, however much time goes by.
  expect(state.position).toBe(3000);
  // Generation 9 isn't the current one, so its failure leaves the state alone.
  tell({ generationId: 9, playback: "failed" });
  expect(state.playback).toBe("paused");
});

test("a diagnosis is read leniently, and its test video ends with it", async () => {
  device.answers.startAirPlayVideoProbe = { ok: true, port: 5000 };
  events.emit({ type: "devices", devices: [television] });
  // A stage with an unknown status becomes a warning and gets a text for its missing detail; the 3
  // is no stage and is dropped. The English label wins over the general one.
  refused.airplayProbe = { ok: true, stages: [{ status: "odd", english: { label: "Keys" }, label: "Claves" }, 3] };
  expect(await controller.probeCompatibility(devices[0]!)).toEqual({
    ...{ summary: "Diagnosis completed.", nextStep: "", readyForMediaTrial: false },
    stages: [{ label: "Keys", status: "warning", detail: "No details." }],
  });
  refused.airplayProbe = { ok: false, errorCode: "timeout" };
  await expect(controller.probeCompatibility(devices[0]!)).rejects.toMatchObject({ errorCode: "timeout" });
  // One stop for each of the two probes, the refused one included.
  expect(called().filter((method) => method === "stopAirPlayVideoProducer")).toHaveLength(2);
});
