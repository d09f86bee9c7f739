import { plainWords } from "../../languages/language_words.ts";

export interface EpisodeNumber {
  /** What stands before it in the name, as "moon light" in "[Group] Moon.Light.2019.S01E02". May be "". */
  readonly series: string;
  /** Null: the name doesn't tell. */
  readonly season: number | null;
  readonly number: number;
  /** It has a mark of its own, without the season; some then count on through all seasons. */
  readonly isAlone: boolean;
}

/** "S01E02", "T1E02", "S2 - 02", "1x02", and "Cap.102", which is the second one of the first season. */
const withSeason =
  /(?<![\p{L}\d])(?:[st](\d{1,2})(?:[ ._-]{0,3}e| - )|(\d{1,2})x|cap[ ._-]?(\d{1,2})(?=\d\d(?!\d)))(\d{1,3})(?!\d|p(?!\p{L}))/iu;
/** "E02", "Episode 2", "Capítulo 2" and "Show - 02". */
const alone =
  /(?:(?<![\p{L}\d])(?:e|(?:ep|episode|episodio|cap|cap[ií]tulo|chapter)[ ._-]{0,2})(\d{1,4})|[\s_]-[\s_](\d{1,3}))(?:v\d)?(?![\p{L}\d])/iu;
/** "Temporada 2", "S2" and "2nd Season", apart from the episode. */
const seasonAlone =
  /(?<![\p{L}\d])(?:(?:[st]|(?:temp|temporada|season)[ ._-]{0,3})(\d{1,2})|(\d{1,2})(?:ª|a|st|nd|rd|th)[ ._-](?:temporada|season))(?![\p{L}\d])/iu;

/** Of the name of a video or subtitle, without its extension; null for what names no episode. */
export function episodeOfStem(stem: string): EpisodeNumber | null {
  const full = withSeason.exec(stem);
  const found = full ?? alone.exec(stem);
  if (!found) return null;
  const apart = seasonAlone.exec(stem);
  const series = titleOf(stem.slice(0, Math.min(found.index, apart?.index ?? found.index)));
  const season = full ? (full[1] ?? full[2] ?? full[3]) : (apart?.[1] ?? apart?.[2]);
  const number = Number(full ? full[4] : (found[1] ?? found[2]));
  return { series, season: season === undefined ? null : Number(season), number, isAlone: !full };
}

/** Its words, without the group in brackets before them and the year after them. */
function titleOf(text: string): string {
  const title = plainWords(text.replace(/^\[[^\]]*\]|(?<=.)[([].*|['’]/gs, ""));
  return (title.match(/[\p{L}\p{M}\d]+/gu) ?? []).join(" ").replace(/ (?:19|20)\d\d$/, "");
}
