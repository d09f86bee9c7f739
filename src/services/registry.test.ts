/*
 * Checks that following a service reports its arrival and its removal.
 */
import { effect } from "@preact/signals";
import { afterEach, expect, test } from "vitest";
import { follow, put, remove, removeAll, type Services } from "./registry.ts";

const name = "castProtocols" as keyof Services;
const service = {} as Services[typeof name];

afterEach(removeAll);

test("who follows a service hears when it comes and goes", () => {
  const seen: unknown[] = [];
  // The effect runs at once, before anything is registered, hence the leading null.
  const stop = effect(() => void seen.push(follow(name)));
  put(name, service);
  remove(name);
  stop();
  expect(seen).toEqual([null, service, null]);
});
