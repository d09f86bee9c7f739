/*
 * Checks regions, underscores, older codes, languages without a two-letter code, and text that is
 * no tag.
 */
import { expect, test } from "vitest";
import { languageOfThreeLetters } from "./language_codes.ts";

test.each([
  ["es-419", "spa"],
  ["pt_BR", "por"],
  ["ger", "deu"],
  ["fil", "fil"],
  ["Latino, España", null],
  ["", null],
])("%j is written as %s", (tag, code) => {
  expect(languageOfThreeLetters(tag)).toBe(code);
});
