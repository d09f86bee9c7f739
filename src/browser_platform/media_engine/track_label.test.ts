import { afterAll, beforeAll, expect, test } from "vitest";
import { setPlatform } from "../../platform/index.ts";
import { createTestPlatform, type TestPlatform } from "../../platform/testing/index.ts";
import { labelOfTrack } from "./track_label.ts";

let tested: TestPlatform;
beforeAll(async () => {
  tested = await createTestPlatform();
  setPlatform(tested.platform);
});
afterAll(() => tested.close());

test.each([
  [null, null, null],
  [null, "deaf", "SDH"],
  ["English", "deaf", "English (SDH)"],
  ["English CC", "deaf", "English CC"],
  [null, "commentary", "Commentary"],
] as const)("a track that is named %s and marked for %s is called %s", (label, audience, expected) => {
  expect(labelOfTrack({ label, audience })).toBe(expected);
});
