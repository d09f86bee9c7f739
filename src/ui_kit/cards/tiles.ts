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
/** On a page with room: whole pictures, further apart. */
const roomyEpisode = { width: 270, textHeight: 126, gap: 14, from: 700 };
const poster = { gap: 14, lineGap: 22 };

export function rowTiles(isEpisodes: boolean, isCompact = false): Tiles {
  const width = isEpisodes ? episode.width : posterWidth(isCompact);
  const height = cardHeight(isEpisodes, width, isCompact);
  return { width, height, gap: isEpisodes ? 12 : poster.gap, lineGap: 0, columns: 1 };
}

/** As many columns as it takes for no card to be wider than its usual size. */
export function gridTiles(isEpisodes: boolean, available: number, isCompact = false): Tiles {
  const { gap, lineGap } = isEpisodes ? { gap: episode.gap, lineGap: episode.gap } : poster;
  const widest = isEpisodes ? episode.width : posterWidth(isCompact);
  const columns = Math.max(1, Math.ceil((available + gap) / (widest + gap)));
  const width = Math.floor((available - gap * (columns - 1)) / columns);
  return { width, height: cardHeight(isEpisodes, width, isCompact), gap, lineGap, columns };
}

/** Of a page's own episodes. */
export function episodePageTiles(available: number): Tiles {
  const { width: widest, textHeight, gap, from } = roomyEpisode;
  if (available < from) return gridTiles(true, available);
  const columns = Math.ceil((available + gap) / (widest + gap));
  const width = Math.floor((available - gap * (columns - 1)) / columns);
  return { width, height: Math.round((width * 9) / 16) + textHeight, gap, lineGap: gap, columns };
}

function posterWidth(isCompact: boolean): number {
  return Math.round(posterCardWidth * (isCompact ? 0.9 : 1));
}

function cardHeight(isEpisode: boolean, width: number, isCompact: boolean): number {
  if (isEpisode) return width / episode.proportion;
  return posterHeightFor(width) + (isCompact ? 0 : captionHeight);
}
