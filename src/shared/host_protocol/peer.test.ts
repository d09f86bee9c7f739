/*
 * Plays both ends of a connection in one process: connectPeers joins them by wires that deliver in
 * a microtask, while messages still pass through the real frame encoding. The host registers
 * handlers and the page calls them. Faults of either end gather in one list, so a test sees which
 * failures no caller was meant to cause.
 */
import { expect, test } from "vitest";
import { ConnectionLostError, connectPeers, MissingMethodError, PlatformError } from "./peer.ts";

function pair() {
  const faults: unknown[] = [];
  const onFault = (error: unknown) => faults.push(error);
  const [page, host] = connectPeers({ onFault }, { onFault });
  return { page, host, faults };
}

test("a call ends in its answer, in a refusal or in an unknown method", async () => {
  const { page, host, faults } = pair();
  host.handle("files", {
    read: ({ from }: { from: number }) => new Uint8Array([from, 255]),
    refuse: () => {
      throw new PlatformError("denied", "Not allowed", { path: "a" });
    },
    crash: () => {
      throw new Error("boom");
    },
  });
  expect(await page.call("files", "read", { from: 7 })).toEqual(new Uint8Array([7, 255]));
  await expect(page.call("files", "refuse")).rejects.toMatchObject({ code: "denied", details: { path: "a" } });
  // Every object inherits toString, but only a handler's own properties count as methods.
  await expect(page.call("files", "toString")).rejects.toThrow(MissingMethodError);
  await expect(page.call("nowhere", "read")).rejects.toThrow(MissingMethodError);
  // Refusals and unknown methods go to the caller alone; the crash below is also reported as a
  // fault, by the host.
  expect(faults).toEqual([]);
  await expect(page.call("files", "crash")).rejects.toMatchObject({ code: "error", message: "boom" });
  expect(faults).toHaveLength(1);
});

test("cancelling a call and losing the connection stop the work on the other side", async () => {
  const { page, host } = pair();
  const reasons: unknown[] = [];
  host.handle("work", {
    wait: (_: never, signal: AbortSignal) =>
      new Promise((_resolve, reject) =>
        signal.addEventListener("abort", () => {
          reasons.push(signal.reason);
          reject(signal.reason);
        }),
      ),
  });
  const abort = new AbortController();
  const cancelled = page.call("work", "wait", null, abort.signal);
  const lost = page.call("work", "wait");
  await Promise.resolve();
  abort.abort(new Error("enough"));
  await expect(cancelled).rejects.toThrow("enough");
  // The page rejects at once, without waiting for the host, so the cancel frame gets time to
  // arrive.
  await new Promise((resolve) => setTimeout(resolve));
  expect(reasons).toHaveLength(1);
  // These wires don't tell one end that the other has closed, so each is closed by itself: the
  // host aborts its work, the page rejects its call.
  host.close();
  page.close();
  await expect(lost).rejects.toThrow(ConnectionLostError);
  expect(reasons).toHaveLength(2);
});

test("a message that the other side would not take fails alone", async () => {
  const onFault = () => {};
  const [page, host] = connectPeers({ onFault, largestMessage: 100 }, { onFault });
  host.handle("a", { echo: (value: unknown) => value });
  // The frame has 99 characters but 139 bytes, since ñ takes two: only counting bytes finds it too
  // large.
  await expect(page.call("a", "echo", "ñ".repeat(40))).rejects.toMatchObject({ code: "too_large" });
  const payload = new Uint8Array(100);
  expect(() => page.sendCore({ name: "A", payload, binary: payload })).toThrow("too long");
  expect(await page.call("a", "echo", "ñ")).toBe("ñ");
});

test("a frame that can't be read is a fault and leaves the connection working", async () => {
  const { page, host, faults } = pair();
  host.handle("a", { b: () => 1 });
  // In the third frame, 200 announces a name longer than the two bytes there are.
  for (const frame of ["{", '{"t":"nonsense"}', new Uint8Array([200, 1]), new Uint8Array()]) host.receive(frame);
  expect(faults).toHaveLength(4);
  expect(await page.call("a", "b")).toBe(1);
});
