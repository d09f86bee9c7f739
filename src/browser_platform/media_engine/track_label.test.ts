/*
 * Checks how a track's label and audience become one name, with the locale set to English for the
 * expected words.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { labelOfTrack } from "./track_label.ts";

beforeAll(() => setPlatform({ device: { locale: "en" } } as Platform));
afterAll(() => setPlatform(null));

// "English CC" stays as it is, because the label already bears the mark.
test.each([
  [null, null, null],
  [null, "deaf", "SDH"],
  ["English", "deaf", "English (SDH)"],
  ["English CC", "deaf", "English CC"],
  [null, "commentary", "Commentary"],
] as const)("a track that is named %s and marked for %s is called %s", (label, audience, expected) => {
  expect(labelOfTrack({ label, audience })).toBe(expected);
});
