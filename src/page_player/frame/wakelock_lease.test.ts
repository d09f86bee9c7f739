/*
 * Drives two leases against a fake window that refuses its first call, and checks what the window
 * is told from then on.
 */
import { afterEach, expect, test, vi } from "vitest";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { setLogSink } from "../../shared/log.ts";
import { WakelockLease } from "./wakelock_lease.ts";

afterEach(() => setPlatform(null));

test("the screen may go off when the last view has let go, even after a failure", async () => {
  setLogSink(null);
  const states: boolean[] = [];
  // The refused call never gets to push, so `states` holds only the calls that succeeded.
  const setWakelock = vi.fn(async (on: boolean) => void states.push(on)).mockRejectedValueOnce(new Error("refused"));
  setPlatform({ window: { setWakelock } } as unknown as Platform);
  const [first, second] = [new WakelockLease(), new WakelockLease()];
  first.setActive(true);
  await vi.waitFor(() => expect(setWakelock).toHaveBeenCalledTimes(1));
  second.setActive(true);
  await vi.waitFor(() => expect(states).toEqual([true]));
  first.release();
  await vi.waitFor(() => expect(states).toEqual([true, true]));
  second.release();
  // A second release and an activation after the release must not change the count: just one false
  // may follow.
  second.release();
  first.setActive(true);
  await vi.waitFor(() => expect(states).toEqual([true, true, false]));
});
