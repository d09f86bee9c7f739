/*
 * Checks which response headers let a page be shown in a frame.
 */
import { expect, test } from "vitest";
import { allowsFraming } from "./framing.ts";

// The last two rows matter most: frame-ancestors outranks x-frame-options, and of two policies
// joined by a comma both must allow framing.
test.each([
  [{}, true],
  [{ "x-frame-options": "SAMEORIGIN" }, false],
  [{ "x-frame-options": "ALLOWALL" }, true],
  [{ "content-security-policy": "default-src 'self'" }, true],
  [{ "content-security-policy": "default-src 'self'; frame-ancestors 'self' https://site.example" }, false],
  [{ "content-security-policy": "frame-ancestors *", "x-frame-options": "DENY" }, true],
  [{ "content-security-policy": "frame-ancestors *, frame-ancestors 'none'" }, false],
])("%o: %s", (headers, expected) => {
  expect(allowsFraming(headers as Record<string, string>)).toBe(expected);
});
