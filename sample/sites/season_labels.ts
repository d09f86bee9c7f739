import { type Episode, episodeCountOf, episodesOf } from "../catalogue/seasons.ts";
import type { Series } from "../catalogue/titles.ts";
import { titleWithSplitSeasons } from "./site_list.ts";

type Stretch = { label: string; season: number; first: number; last: number };

const longest = 50;

/** A series' seasons, long ones in stretches of fifty, in the order in which a site delivers them. */
export function stretchesOf(series: Series): Stretch[] {
  const stretches: Stretch[] = [];
  for (let season = 1; season <= series.seasonCount; season++) {
    const count = episodeCountOf(series, season);
    for (let first = 1; first <= count; first += longest) {
      const last = Math.min(first + longest - 1, count);
      const label = count > longest ? `${season} · Episodios ${first}-${last}` : String(season);
      stretches.push({ label, season, first, last });
    }
  }
  // Some sites put the newest first.
  return series.slug === titleWithSplitSeasons ? stretches.reverse() : stretches;
}

export function episodesInStretch(series: Series, index: number): Episode[] {
  const stretch = stretchesOf(series)[index];
  return stretch ? episodesOf(series, stretch.season).slice(stretch.first - 1, stretch.last) : [];
}
