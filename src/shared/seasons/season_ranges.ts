import { signal } from "@preact/signals";
import type { ItemBox } from "../messages/index.ts";

/** The episodes behind one label; none as long as they aren't loaded. */
class SeasonRange {
  readonly #episodes = signal<readonly ItemBox[]>([]);

  get episodes(): readonly ItemBox[] {
    return this.#episodes.value;
  }

  set episodes(episodes: readonly ItemBox[]) {
    this.#episodes.value = episodes;
  }
}

interface Seasons {
  /** A season, or a part of a long one, in viewing order. */
  readonly labels: readonly string[];
  readonly ranges: readonly SeasonRange[];
  /** Under which each label's episodes are asked for: its place in the list that the site delivered. */
  readonly pageIndexes: readonly number[];
}

const nothing: Seasons = { labels: [], ranges: [], pageIndexes: [] };

/** A series as one site offers it: three lists of equal length. Views that read them follow their changes. */
export class SeasonRanges implements Seasons {
  readonly #seasons = signal(nothing);

  get labels(): readonly string[] {
    return this.#seasons.value.labels;
  }

  get ranges(): readonly SeasonRange[] {
    return this.#seasons.value.ranges;
  }

  get pageIndexes(): readonly number[] {
    return this.#seasons.value.pageIndexes;
  }

  replace(seasons: Seasons): void {
    this.#seasons.value = seasons;
  }
}

/** Takes the labels as the site delivered them. */
export function setSeasonRanges(record: SeasonRanges, serverLabels: readonly string[]): void {
  const pageIndexes = parseSeasonRangeLabels(serverLabels);
  record.replace({
    labels: pageIndexes.map((index) => serverLabels[index]!),
    ranges: pageIndexes.map(() => new SeasonRange()),
    pageIndexes,
  });
}

export interface SeasonLabel {
  readonly season: number;
  /** Null for a label that stands for its whole season. */
  readonly episodes: { readonly first: number; readonly last: number } | null;
}

const labelPattern = /^\s*(\d+)(?:\s*·\s*Episodios\s*(\d+)\s*[-–]\s*(\d+))?/i;

/** Null when the label names no season. */
export function readSeasonLabel(label: string): SeasonLabel | null {
  const [, season, first, last] = labelPattern.exec(label) ?? [];
  if (season === undefined) return null;
  return { season: Number(season), episodes: first && last ? { first: Number(first), last: Number(last) } : null };
}

/** The labels' places in viewing order; as delivered when one of them names no season. */
export function parseSeasonRangeLabels(serverLabels: readonly string[]): number[] {
  const read = serverLabels.map(readSeasonLabel);
  const order = serverLabels.map((_, index) => index);
  if (read.includes(null)) return order;
  const firstOf = (index: number) => read[index]!.episodes?.first ?? 0;
  return order.sort((a, b) => read[a]!.season - read[b]!.season || firstOf(a) - firstOf(b) || a - b);
}
