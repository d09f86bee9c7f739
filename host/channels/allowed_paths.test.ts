/*
 * Checks that outside names are split at both slashes and cleaned, with separate results for Linux
 * and for Windows, where device names need more.
 */
import { expect, test } from "vitest";
import { partsOfOutsideName } from "./allowed_paths.ts";

test.each([
  ["../Season 1./.a?b\\...\\CON.srt", ["Season 1.", ".ab", "CON.srt"], ["Season 1", ".ab", "CON_.srt"]],
  ["Console/com1 . /. ./x", ["Console", "com1 .", ". .", "x"], ["Console", "com1_", "x"]],
])("names from outside such as %s fit the system", (name, elsewhere, windows) => {
  expect(partsOfOutsideName(name, "linux")).toEqual(elsewhere);
  expect(partsOfOutsideName(name, "win32")).toEqual(windows);
});
