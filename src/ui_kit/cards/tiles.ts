import { posterCardWidth, posterHeightFor } from "./poster_size.ts";

/** Measures of a list of equal cards. */
export interface Tiles {
  readonly width: number;
  readonly height: number;
  readonly gap: number;
  readonly lineGap: number;
  readonly columns: number;
}

/** Below a poster: two lines of title and one of information. */
const captionHeight = 60;
const episode = { width: 215, proportion: 0.9, gap: 5 };
const poster = { gap: 14, lineGap: 22 };

export function rowTiles(isEpisodes: boolean): Tiles {
  const width = isEpisodes ? episode.width : posterCardWidth;
  const height = isEpisodes ? width / episode.proportion : posterHeightFor(width) + captionHeight;
  return { width, height, gap: isEpisodes ? 12 : poster.gap, lineGap: 0, columns: 1 };
}

/** As many columns as it takes for no card to be wider than its usual size. */
export function gridTiles(isEpisodes: boolean, available: number): Tiles {
  const { gap, lineGap } = isEpisodes ? { gap: episode.gap, lineGap: episode.gap } : poster;
  const widest = isEpisodes ? episode.width : posterCardWidth;
  const columns = Math.max(1, Math.ceil((available + gap) / (widest + gap)));
  const width = Math.floor((available - gap * (columns - 1)) / columns);
  const height = isEpisodes ? width / episode.proportion : posterHeightFor(width) + captionHeight;
  return { width, height, gap, lineGap, columns };
}
