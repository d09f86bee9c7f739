export interface EpisodeNumber {
  /** Null: the name doesn't tell. */
  readonly season: number | null;
  readonly number: number;
}

/** "S01E02", "T1E02", "S2 - 02", "1x02", and "Cap.102", which is the second one of the first season. */
const withSeason =
  /(?<![\p{L}\d])(?:[st](\d{1,2})(?:[ ._-]{0,3}e| - )|(\d{1,2})x|cap[ ._-]?(\d{1,2})(?=\d\d(?!\d)))(\d{1,3})(?!\d|p(?!\p{L}))/iu;
/** "E02", "Episode 2", "Capítulo 2" and "Show - 02". */
const alone =
  /(?:(?<![\p{L}\d])(?:e|(?:ep|episode|episodio|cap|cap[ií]tulo|chapter)[ ._-]{0,2})(\d{1,4})|[\s_]-[\s_](\d{1,3}))(?:v\d)?(?![\p{L}\d])/iu;

/** Of the name of a video or subtitle, without its extension; null for what names no episode. */
export function episodeOfStem(stem: string): EpisodeNumber | null {
  const full = withSeason.exec(stem);
  if (full) return { season: Number(full[1] ?? full[2] ?? full[3]), number: Number(full[4]) };
  const found = alone.exec(stem);
  return found && { season: null, number: Number(found[1] ?? found[2]) };
}
