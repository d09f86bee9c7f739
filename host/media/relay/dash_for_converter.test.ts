/*
 * Checks that a DASH manifest loses its name prefixes and all but one video representation on its
 * way to the converter, while both audio ones stay.
 */
import { expect, test } from "vitest";
import { playlistForConverter } from "./playlist_parts.ts";

const quality = (id: number, height: number) => `<d:Representation id="${id}" height="${height}" width="1900"/>`;

test("the converting process gets the best picture alone, by plain names", () => {
  const sound = '<d:AdaptationSet contentType="audio"><d:Representation/><d:Representation/></d:AdaptationSet>';
  const sets = (...qualities: string[]) =>
    `<d:MPD><d:Period>${sound}<d:AdaptationSet contentType="video">${qualities.join("")}</d:AdaptationSet></d:Period></d:MPD>`;
  // The middle one wins: without a size it counts as fitting, and its rate beats none, while 1900
  // by 2160 exceeds the pixel limit.
  const rates = [
    quality(1, 240),
    '<d:Representation bandwidth="9"><d:BaseURL>a</d:BaseURL></d:Representation>',
    quality(3, 2160),
  ];
  expect(playlistForConverter(sets(...rates))).toBe(sets(rates[1]!).replaceAll("d:", ""));
  expect(playlistForConverter("<d:MPD><d:Period/>")).toBe("<MPD><Period/>");
});
