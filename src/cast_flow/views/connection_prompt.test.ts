import { signal } from "@preact/signals";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BroadcastStream } from "../../cast/models/broadcast_stream.ts";
import type { CastConnectionState } from "../../cast/models/cast_session_state.ts";
import { idleCastSessionState } from "../../cast/models/cast_session_state.ts";
import { setPlatform } from "../../platform/index.ts";
import { currentSnackBar, hideSnackBar } from "../../ui_kit/overlays/messages.ts";
import { overlays } from "../../ui_kit/overlays/overlay_stack.ts";
import type { CastSessionController } from "../cast_session_controller.ts";
import type { CastConnectionChange } from "../session/cast_statuses.ts";
import { followConnection } from "./connection_prompt.ts";

const changes = new BroadcastStream<CastConnectionChange>();
const session = signal(idleCastSessionState("googleCast"));
let disconnects = 0;
let stop = () => {};

beforeEach(() => {
  // Comes before `followConnection`, so that the timers it starts are the fake ones.
  vi.useFakeTimers();
  // The expected messages are the English ones, so the locale is fixed.
  setPlatform({ device: { locale: "en" } } as never);
  disconnects = 0;
  session.value = idleCastSessionState("googleCast");
  const controller = { connectionChanges: changes, session, castBarsBottomInset: () => 0 };
  stop = followConnection(controller as unknown as CastSessionController, {
    disconnectCast: async () => void disconnects++,
  });
});

afterEach(() => {
  // Stops following first, then lets remaining timers run out while they are still fake, so
  // nothing reaches the next test.
  stop();
  hideSnackBar();
  vi.runAllTimers();
  vi.useRealTimers();
  setPlatform(null);
});

function report(connection: CastConnectionState, receiverName = "TV", keepsPreparing = false): void {
  // Read before the session changes. The session is updated before the event goes out, so a
  // listener finds both in agreement.
  const previous = session.value.connection;
  session.value = { ...session.value, connection };
  changes.emit({ connection, previous, receiverName, keepsPreparing });
}

test("the dialog comes once the connection takes a moment, and stays until the user has read it", () => {
  report("connecting");
  // The dialog is due at 140 ms: still absent at 139, there one later.
  vi.advanceTimersByTime(139);
  expect(overlays.isAnyOpen.value).toBe(false);
  vi.advanceTimersByTime(1);
  expect(overlays.isAnyOpen.value).toBe(true);
  report("connected");
  // Longer than the 45 seconds an attempt may take, which shows that being connected ends that
  // limit.
  vi.advanceTimersByTime(60_000);
  expect([overlays.isAnyOpen.value, disconnects]).toEqual([true, 0]);
  report("disconnected");
  expect([overlays.isAnyOpen.value, disconnects]).toEqual([false, 0]);
});

test("a connection that was there before needs no words", () => {
  report("connected");
  vi.advanceTimersByTime(1000);
  expect(overlays.isAnyOpen.value).toBe(false);
});

test("who goes back while it connects doesn't want the receiver any more", async () => {
  report("connecting");
  vi.advanceTimersByTime(140);
  overlays.closeTop();
  // Advances by no time, but lets pending promises settle, through which the closing is noticed.
  await vi.advanceTimersByTimeAsync(0);
  expect(disconnects).toBe(1);
});

test("after 45 seconds the attempt ends with a message; another receiver begins anew, the same one doesn't", () => {
  report("connecting", "TV");
  // "Other" starts at 30 s and is reported again at 60 s. Its 45 seconds end at 75 s, and the
  // message follows 1400 ms later, at 76.4 s. Had the first attempt's limit run on, there would be
  // a disconnect by then; had the repeat started anew, nothing would happen yet.
  vi.advanceTimersByTime(30_000);
  report("connecting", "Other");
  vi.advanceTimersByTime(30_000);
  report("connecting", "Other");
  vi.advanceTimersByTime(15_000 + 1399);
  expect([disconnects, currentSnackBar.value]).toEqual([0, null]);
  vi.advanceTimersByTime(1);
  expect([overlays.isAnyOpen.value, disconnects]).toEqual([false, 1]);
  expect(currentSnackBar.value?.options.text).toBe(
    "The connection is taking too long. Check the network and try again.",
  );
});

test.each([
  ["is told", false, "The connection could not be established. Check the network and try again."],
  ["is no matter while a film is prepared, which connects again", true, undefined],
])("a failure %s", (_what, keepsPreparing, text) => {
  report("connecting");
  // Past the 140 ms, so the dialog is open when the failure arrives.
  vi.advanceTimersByTime(200);
  report("failed", "TV", keepsPreparing);
  vi.advanceTimersByTime(1400);
  expect([overlays.isAnyOpen.value, currentSnackBar.value?.options.text]).toEqual([false, text]);
});

test("a new attempt right after a failure isn't ended by it", () => {
  report("connecting");
  report("failed");
  // The failure would take effect 1400 ms after it was reported; the new attempt comes at 1000 ms,
  // and the 5 seconds that follow go well beyond that point.
  vi.advanceTimersByTime(1000);
  report("connecting");
  vi.advanceTimersByTime(5000);
  expect([overlays.isAnyOpen.value, disconnects, currentSnackBar.value]).toEqual([true, 0, null]);
});
