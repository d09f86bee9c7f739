/*
 * Checks which track is chosen when index and name agree, contradict each other or match nothing.
 */
import { expect, test } from "vitest";
import { chooseTrack } from "./track_choice.ts";

const tracks = ["es", "es", "en", null].map((language, index) => ({ index, language, label: `Track ${index}` }));

// For index 3 with "en", only track 2 bears the name; its index isn't 3, so the first track of
// that name is taken.
test.each([
  ["the second of two that are named alike", { index: 1, name: "es" }, 1],
  ["one that was counted with others that aren't there", { index: 3, name: "en" }, 2],
  ["one that isn't there, but another of its name", { index: 2, name: "es" }, 0],
  ["one whose name was only guessed", { index: 3, name: "fr" }, 3],
  ["one by its place alone", { index: 2, name: null }, 2],
  ["one by its label alone", { index: null, name: "Track 3" }, 3],
  ["none", { index: 7, name: "fr" }, undefined],
])("finds %s", (_, wanted, index) => {
  expect(chooseTrack(tracks, wanted)?.index).toBe(index);
});
