/*
 * Checks how season labels are sorted and how a typed episode number leads to a label and to
 * single episodes. The tables run from reading labels and queries to combining both, so a failure
 * in an early table may explain those in later ones.
 */
import { expect, test } from "vitest";
import { ItemBox } from "../messages/index.ts";
import { episodeMatchesQuery, findRangeForQuery, parseEpisodeQuery } from "./episode_query.ts";
import { parseSeasonRangeLabels, SeasonRanges, setSeasonRanges } from "./season_ranges.ts";

test.each<[string, labels: string[], order: number[]]>([
  ["split seasons", ["2 · Episodios 1-20", "1 · Episodios 51-62", "1 · Episodios 1-50"], [2, 1, 0]],
  ["numbers, not texts", ["10", "9 Latino"], [1, 0]],
  ["capitals and the longer dash", ["1 · EPISODIOS 9–12", "1 · episodios 1 - 8"], [1, 0]],
  ["equals stay in their order", ["2", "1 a", "1 b"], [1, 2, 0]],
  ["one label without a season", ["3", "Especiales", "1"], [0, 1, 2]],
  ["nothing", [], []],
])("the order of labels: %s", (_name, labels, order) => {
  expect(parseSeasonRangeLabels(labels)).toEqual(order);
  // The record must agree with the bare order: labels sorted by it, places kept in pageIndexes,
  // and one range without episodes for each label.
  const record = new SeasonRanges();
  setSeasonRanges(record, labels);
  expect(record.pageIndexes).toEqual(order);
  expect(record.labels).toEqual(order.map((index) => labels[index]));
  expect(record.ranges.map((range) => range.episodes)).toEqual(order.map(() => []));
});

test.each<[text: string, season: number | null, episode: number]>([
  ["T2 E15", 2, 15],
  ["t2e15", 2, 15],
  ["  Temporada  2 Capítulo 15 ", 2, 15],
  ["s#2-e#15", 2, 15],
  ["Season 2 cap 15", 2, 15],
  ["E15 T2", 2, 15],
  ["2 x 15", 2, 15],
  ["2/15", 2, 15],
  ["15", null, 15],
  ["cap 15", null, 15],
])("%s asks for an episode", (text, season, episode) => {
  expect(parseEpisodeQuery(text)).toEqual({ season, episode });
});

// "Season 2 Episode 15" belongs here because the patterns know "e" and "episodio" but not
// "episode"; "2 15" lacks the x or slash that bare numbers need between them.
test.each(["", "x15", "Season 2 Episode 15", "el regreso", "2 15"])("«%s» are words of a title", (text) => {
  expect(parseEpisodeQuery(text)).toBeNull();
});

test.each<[string, current: number, label: number | null]>([
  ["E55", 0, 1],
  ["T2 E3", 0, 2],
  ["E55", 2, null],
  ["T3 E1", 0, 3],
  ["T4 E1", 0, null],
  ["E1", 9, null],
])("%s, asked for while label %i shows, is behind label %s", (text, current, label) => {
  // "E55" takes its season from the label that shows: from place 0 that is season 1, found at
  // place 1, while from place 2 it is season 2, which ends at 20. Place 9 has no label, hence no
  // season to look in.
  const labels = ["1 · Episodios 1-50", "1 · Episodios 51-62", "2 · Episodios 1-20", "3"];
  expect(findRangeForQuery(current, labels, parseEpisodeQuery(text)!)).toBe(label);
});

test.each<[string, boolean]>([
  ["", true],
  ["el regreso", true],
  ["2x5", true],
  ["e5", true],
  ["1x5", false],
  ["partida", false],
])("an episode found by «%s»: %s", (text, isFound) => {
  const common = { type: "episode", updatedAt: 0, idProvPairsSlug: "{}" } as const;
  const episode = ItemBox.make({ ...common, id: "a", title: "El   Regreso del rey", season: 2, episode: 5 });
  expect(episodeMatchesQuery(episode, text)).toBe(isFound);
  // A number is compared with the episode field alone, so an item without one never matches it.
  expect(episodeMatchesQuery({ ...episode, episode: null }, "5")).toBe(false);
});
