/*
 * Takes one limit of 10 bytes through waiting, giving up and giving back.
 */
import { expect, test } from "vitest";
import { MemoryLimit } from "./memory_limit.ts";

test("memory is shared in the order of asking, and who gives up holds up nobody", async () => {
  const memory = new MemoryLimit(10);
  const got: string[] = [];
  const take = (name: string, bytes: number, signal = new AbortController().signal) =>
    memory.take(bytes, signal).then(
      () => got.push(name),
      () => got.push(`${name} gave up`),
    );
  const impatient = new AbortController();
  // The first leaves 4 bytes free. The third would fit into them but has to wait behind the
  // second, which needs 6.
  const all = [take("first", 6), take("second", 6, impatient.signal), take("third", 4), take("fourth", 6)];
  await all[0];
  expect(got).toEqual(["first"]);
  impatient.abort();
  await Promise.all(all.slice(1, 3));
  expect(got.toSorted()).toEqual(["first", "second gave up", "third"]);
  memory.giveBack(6);
  await all[3];
  // A signal that has already aborted fails before it joins the queue.
  await take("too late", 1, impatient.signal);
  expect(got.slice(3)).toEqual(["fourth", "too late gave up"]);
});
