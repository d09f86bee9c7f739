/*
 * Runs two SteadyWires over a socket made of a queue: messages wait until the function returned by
 * connect delivers them, so the test decides which ones a break loses.
 */
import { expect, test } from "vitest";
import { SteadyWire } from "./steady_wire.ts";

test("what a broken socket lost comes over the next one, in order and once", () => {
  const arrived: Record<"page" | "host", unknown[]> = { page: [], host: [] };
  const page = new SteadyWire((message) => arrived.page.push(message));
  const host = new SteadyWire((message) => arrived.host.push(message));
  let isBroken = false;
  const connect = () => {
    isBroken = false;
    const waiting: (() => void)[] = [];
    const carry = (to: SteadyWire) => (message: string | Uint8Array) => {
      waiting.push(() => isBroken || to.receive(message));
    };
    page.connect(carry(host));
    host.connect(carry(page));
    return () => {
      while (waiting.length > 0) waiting.shift()!();
    };
  };
  const disconnect = () => {
    isBroken = true;
    page.disconnect();
    host.disconnect();
  };
  const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => String(from + index));

  page.send("0");
  const first = connect();
  first();
  // More than are confirmed at once
  for (const number of numbers(1, 100)) page.send(number);
  host.send(new Uint8Array([7]));
  first();
  // The host confirms after 64 messages, "0" to "63". The page keeps "64" to "99", 72 characters
  // instead of 190.
  expect(page.keptSize).toBeLessThan(100);

  page.send("100");
  host.send("a");
  disconnect();
  page.send("101");
  host.send("b");
  // The first queue never runs again, so "100" and "a" are lost with it. Now the host reports 100
  // received and the page 1, and each end resends only what follows.
  connect()();
  expect(arrived).toEqual({ host: numbers(0, 102), page: [new Uint8Array([7]), "a", "b"] });
});
