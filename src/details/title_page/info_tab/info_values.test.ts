/*
 * Pins down which links may be opened and how lengths and amounts are worded, spaces and rounding
 * included.
 */
import { expect, test } from "vitest";
import { linkAddress } from "../link_address.ts";
import { formatMoneyShort, formatRuntime } from "./info_texts.ts";

// The parser trims the text, removes line breaks and lowercases the scheme, so the oddly written
// script is still recognised. "example.com" has no scheme and doesn't parse.
test.each([
  ["https://example.com/a b", "https://example.com/a%20b"],
  ["mailto:someone@example.com", "mailto:someone@example.com"],
  ["javascript:alert(1)", null],
  [" JaVa\nScript:alert(1)", null],
  ["data:text/html,<script>alert(1)</script>", null],
  ["file:///etc/passwd", null],
  ["example.com", null],
  ["", null],
])("The link %j leads to %j", (text, address) => {
  expect(linkAddress(text)).toBe(address);
});

test("Lengths and amounts", () => {
  expect([135, 45, 120, 0, null].map(formatRuntime)).toEqual(["2 hs 15 mins", " 45 mins", "2 hs ", " ", null]);
  expect([999, 1500, 99_999, 250_000, 2_500_000, 1_500_000_000].map(formatMoneyShort)).toEqual([
    "999",
    "1.5 K",
    "100.0 K",
    "250 K",
    "2.5 M",
    "1.5 B",
  ]);
});
