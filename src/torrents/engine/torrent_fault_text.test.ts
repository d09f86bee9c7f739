import { afterEach, expect, test } from "vitest";
import { type Platform, setPlatform } from "../../platform/index.ts";
import { torrentFaultText } from "./torrent_fault_text.ts";

afterEach(() => setPlatform(null));

test.each([
  ["es", "En esa dirección no hay ningún torrent."],
  ["en", "The remote source did not return a valid bencoded torrent file."],
])("a web page in place of a torrent is told in the user's language: %s", (locale, text) => {
  setPlatform({ device: { locale } } as Platform);
  expect(torrentFaultText("The remote source did not return a valid bencoded torrent file.")).toBe(text);
});
