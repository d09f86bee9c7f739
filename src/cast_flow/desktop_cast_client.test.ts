/*
 * Runs the client against a fake core that records the frames it is sent and posts answers or
 * events when a test says so. Messages pass through the real codecs and the real signal streams,
 * so command numbering, matching and decoding are covered too. One test follows commands to their
 * answers, the other follows events to what listeners receive.
 */
import { afterEach, expect, test, vi } from "vitest";
import { appCoreSignalHandlers, startNativeCore } from "../core_bridge/index.ts";
import { setPlatform } from "../platform/index.ts";
import type { CoreFrame } from "../shared/host_protocol/index.ts";
import { type FromCore, fromCore, toCore } from "../shared/messages/index.ts";
import { DesktopCastClient } from "./desktop_cast_client.ts";

afterEach(() => vi.useRealTimers());

/** A core that does nothing by itself. */
async function startClient() {
  const sent: CoreFrame[] = [];
  // Does nothing until the core bridge calls prepare and hands over its listener; from then on
  // tell reaches the client through it.
  let post: (frame: CoreFrame) => void = () => {};
  const core = {
    prepare: (listener: typeof post) => void (post = listener),
    start: async () => {},
    send: (frame: CoreFrame) => void sent.push(frame),
  };
  setPlatform({ core } as never);
  await startNativeCore(appCoreSignalHandlers());
  const tell = <K extends "DesktopCastResponse" | "DesktopCastEvent">(name: K, message: FromCore[K]) => {
    post({ name, payload: fromCore[name].toBytes(message as never), binary: new Uint8Array() });
  };
  const client = new DesktopCastClient();
  const events: unknown[] = [];
  client.events.listen((event) => events.push(event));
  const answer = { tag: 0n, ok: true, errorCode: "", message: "", payloadJson: "" };
  return {
    client,
    events,
    sent: () => sent.map(({ payload }) => toCore.DesktopCastCommand.fromBytes(payload)),
    answer: (requestId: bigint, more: object) => tell("DesktopCastResponse", { ...answer, requestId, ...more }),
    tellEvent: (event: object) => tell("DesktopCastEvent", { eventJson: JSON.stringify(event) }),
  };
}

test("answers find their commands in any order; one that doesn't come is a refusal", async () => {
  vi.useFakeTimers();
  const { client, sent, answer } = await startClient();
  const results = [
    client.sendDesktopCastCommand("airplayPlay", { generationId: 4 }),
    client.sendDesktopCastCommand("airplayPause", {}),
    client.sendDesktopCastCommand("airplaySeek", {}),
  ];
  // Request numbers count up from 1. The generation is lifted out of the arguments, 0 where they
  // have none, yet stays in the JSON as well.
  expect(sent().map(({ requestId, generationId, argsJson }) => [requestId, generationId, argsJson])).toEqual([
    [1n, 4n, '{"generationId":4}'],
    [2n, 0n, "{}"],
    [3n, 0n, "{}"],
  ]);
  // Answered before command 1 to show that the number decides, not the order. Its payload is
  // merged into the refusal, while the "[1]" below is no object and adds nothing.
  answer(2n, { ok: false, errorCode: "timeout", message: "No", payloadJson: '{"retryable":true}' });
  answer(1n, { payloadJson: "[1]" });
  // Exactly the client's time limit, so command 3 has already become a refusal when its answer
  // arrives and changes nothing.
  await vi.advanceTimersByTimeAsync(35_000);
  answer(3n, {});
  expect(await Promise.all(results)).toEqual([
    { ok: true },
    { ok: false, retryable: true, errorCode: "timeout", message: "No" },
    { ok: false, errorCode: "timeout", message: "Desktop Cast command timed out." },
  ]);
});

test("receivers are always told as a whole, and events as they come", async () => {
  const { events, tellEvent } = await startClient();
  // Both have the id "1", but the second names no protocol, so they are kept apart as "airPlay:1"
  // and "unknown:1".
  const [first, other] = [{ id: "1", protocol: "airPlay", name: "A" }, { id: "1" }];
  tellEvent({ kind: "deviceUpsert", device: first });
  tellEvent({ kind: "deviceUpsert", device: other });
  tellEvent({ kind: "deviceUpsert", device: { ...first, name: "B" } });
  tellEvent({ kind: "deviceUpsert", device: "nonsense" });
  // Without a protocol this means "unknown:1", which leaves the AirPlay receiver in the list.
  tellEvent({ kind: "deviceRemoved", id: "1" });
  tellEvent({ kind: "session", error: { code: "loadFailed", message: "No" } });
  tellEvent({ kind: "session", error: "No" });
  tellEvent({ kind: "other" });
  // Eight events are told and six come out: the device that is no object and the unknown kind are
  // dropped silently.
  await vi.waitFor(() => expect(events).toHaveLength(6));
  expect(events).toEqual([
    { type: "devices", devices: [first] },
    { type: "devices", devices: [first, other] },
    { type: "devices", devices: [{ ...first, name: "B" }, other] },
    { type: "devices", devices: [{ ...first, name: "B" }] },
    {
      ...{ kind: "session", type: "session", error: { code: "loadFailed", message: "No" } },
      ...{ errorCode: "loadFailed", message: "No" },
    },
    { kind: "session", type: "session", error: "No" },
  ]);
});
