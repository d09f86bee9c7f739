/*
 * Runs each case on fake time: a first failure at 60 seconds, something in between, a wait, then a
 * second failure whose verdict is compared.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { BreakingPlace } from "./breaking_place.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const nothing = () => {};

// After the title come the seconds waited, what happens in between, the second position and the
// verdict. 61_500 is within 2000 ms of the first failure, 65_000 is not and starts a new place.
test.each<[string, number, (place: BreakingPlace) => void, number, boolean]>([
  ["at the same place", 45, nothing, 61_500, true],
  ["there again after its last seconds were shown once more", 45, (place) => place.pass(58_000), 59_000, true],
  ["at the same place, but only for a moment", 15, nothing, 60_000, false],
  ["further on", 45, nothing, 65_000, false],
  ["there, after it had played beyond", 45, (place) => place.pass(63_000), 60_000, false],
  ["there, for another reason before", 45, (place) => place.forget(), 60_000, false],
])("a medium that breaks off %s", (_, seconds, between, positionMs, isFinal) => {
  const place = new BreakingPlace();
  expect(place.isFinal(60_000)).toBe(false);
  between(place);
  vi.advanceTimersByTime(seconds * 1000);
  expect(place.isFinal(positionMs)).toBe(isFinal);
});
