/*
 * Checks which links count as web pages and which subtitle extension an address gives. Hosts that
 * are IPv4 numbers or have no dot are no pages even without a file extension, and a query doesn't
 * count as part of the name.
 */
import { expect, test } from "vitest";
import { isWebPageLink, subtitleExtensionFromUrl } from "./link_kinds.ts";

test.each([
  ["https://a.b/watch/film", true],
  [" https://a.b/film.html?x=.mp4", true],
  ["https://a.b/list.M3U8?x", false],
  ["https://10.0.0.1/film", false],
  ["https://server/film", false],
  ["ftp://a.b/film", false],
  ["film", false],
])("%s is a page: %s", (link, expected) => {
  expect(isWebPageLink(link)).toBe(expected);
});

test.each([
  ["https://a.b/c.VTT?d=e.f", "vtt"],
  ["https://a.b/c.ass#d", "ass"],
  ["https://a.b/c.php", "srt"],
])("the subtitle %s is .%s", (address, extension) => {
  expect(subtitleExtensionFromUrl(address)).toBe(extension);
});
