/*
 * Checks which types a receiver takes when it lists a single one; `protocolInfo` stays empty, so
 * the answer rests on `mimeTypes` alone.
 */
import { expect, test } from "vitest";
import { supportsMimeType, undeclaredCapabilities } from "./cast_device.ts";

// The alias groups match in both directions, but "audio/x-mpegurl" is in none of them, hence false
// in the last row.
test.each([
  ["application/x-mpegURL", "application/vnd.apple.mpegurl", true],
  ["video/x-mkv", "video/x-matroska", true],
  ["video/mp4", "video/x-m4v", true],
  ["video/mp4", "video/x-matroska", false],
  ["audio/x-mpegurl", "application/vnd.apple.mpegurl", false],
])("a receiver that lists %s takes %s: %s", (listed, wanted, isTaken) => {
  expect(supportsMimeType({ ...undeclaredCapabilities, mimeTypes: new Set([listed]) }, wanted)).toBe(isTaken);
});
