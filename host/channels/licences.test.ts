/*
 * Reads the licences of the packages that are really installed, so a changed dependency can make
 * it fail.
 */
import { expect, test } from "vitest";
import { readLicences } from "./licences.ts";

test("every package shows a text, the copied flags too, and the media library the licence of what it contains", async () => {
  const licences = await readLicences();
  expect(licences.length).toBeGreaterThan(100);
  expect(licences.find(({ name }) => name === "country-flag-icons")?.text).toContain("MIT License");
  // Compared with an empty list, so that a failure shows which packages lack a text.
  expect(licences.filter(({ text }) => text.trim() === "")).toEqual([]);
  expect(licences.filter(({ name, licence }) => name.startsWith("@seydx/") && !licence.startsWith("GPL-3"))).toEqual(
    [],
  );
});
