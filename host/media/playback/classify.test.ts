/*
 * Checks that `classify` finds a DASH manifest behind a declaration and comments, and answers
 * "other" when 34 comments lead to a page.
 */
import { expect, test } from "vitest";
import { classify } from "./classify.ts";

test("a manifest may follow comments, and comments without one don't hold up the host", () => {
  const manifest = '<?xml version="1.0"?>\n<!-- a --> <!-- b -- c -->\n<MPD type="dynamic">';
  expect(classify(Buffer.from(manifest))).toMatchObject({ container: "dash", live: true });
  expect(classify(Buffer.from(`${"<!---->".repeat(34)}<html>`))).toBe("other");
});
