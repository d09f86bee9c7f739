import type { ItemBox } from "../messages/index.ts";
import { readSeasonLabel } from "./season_ranges.ts";

/** An episode that the viewer asks for by number. */
export interface EpisodeQuery {
  /** Null: in the season that shows. */
  readonly season: number | null;
  readonly episode: number;
}

const season = String.raw`(?:t(?:emporada)?|s(?:eason)?)\s*#?(?<season>\d+)`;
const episode = String.raw`(?:e(?:pisodio)?|cap(?:itulo)?)\s*#?(?<episode>\d+)`;
const between = String.raw`\s*(?:[-x/:,]\s*)?`;
const forms = [
  new RegExp(`^${season}${between}${episode}$`),
  new RegExp(`^${episode}${between}${season}$`),
  /^(?<season>\d+)\s*[x/]\s*(?<episode>\d+)$/,
  new RegExp(`^${episode}$`),
  /^(?<episode>\d+)$/,
];

function normalizeEpisodeQuery(text: string): string {
  return text.trim().toLowerCase().replaceAll("í", "i").replace(/\s+/g, " ");
}

/** Null for words of a title. */
export function parseEpisodeQuery(text: string): EpisodeQuery | null {
  const normal = normalizeEpisodeQuery(text);
  const found = forms.map((form) => form.exec(normal)?.groups).find(Boolean);
  if (!found) return null;
  return { season: found.season === undefined ? null : Number(found.season), episode: Number(found.episode) };
}

/** The place of the label that holds the episode; null when there is none. */
export function findRangeForQuery(
  currentLabel: number,
  labels: readonly string[],
  { season, episode }: EpisodeQuery,
): number | null {
  const read = labels.map(readSeasonLabel);
  const wanted = season ?? read[currentLabel]?.season;
  const index = read.findIndex((label) => {
    if (label === null || label.season !== wanted) return false;
    return label.episodes === null || (label.episodes.first <= episode && episode <= label.episodes.last);
  });
  return index < 0 ? null : index;
}

/** An empty text lets every episode pass. */
export function episodeMatchesQuery(item: ItemBox, text: string): boolean {
  const query = parseEpisodeQuery(text);
  if (!query) return normalizeEpisodeQuery(item.title).includes(normalizeEpisodeQuery(text));
  return item.episode === query.episode && (query.season === null || item.season === query.season);
}
