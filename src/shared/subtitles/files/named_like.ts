import { type EpisodeNumber, episodeOfStem } from "./episode_of_stem.ts";

/** In lower case, without folders and extension. */
export function fileStem(path: string): string {
  const name = path.trim().split(/[\\/]/).at(-1)!;
  const dot = name.lastIndexOf(".");
  return (dot > 0 ? name.slice(0, dot) : name).toLowerCase();
}

/** The longest of these stems that a stem is, or begins with before more words, as "film.en" does with "film"; else null. */
export function likeWhichStem(stem: string, stems: ReadonlySet<string>): string | null {
  for (let end = stem.length; end > 0; end--) {
    const isWhole = end === stem.length || " (-._[".includes(stem[end]!);
    if (isWhole && stems.has(stem.slice(0, end))) return stem.slice(0, end);
  }
  return null;
}

/**
 * Like which of these videos a subtitle is named. It may have a mere number for a name, in a folder named like its video,
 * or nothing in common with it but the episode, as "Show 1x02.srt" with "Show.S01E02.1080p.mkv". Of several videos of an
 * episode it is the first.
 */
export function namedLike(name: string, stems: ReadonlySet<string>): string | null {
  const like = stemsOf(name)
    .map((stem) => likeWhichStem(stem, stems))
    .find((stem) => stem !== null);
  if (like !== undefined) return like;
  const episode = episodeOf(name);
  if (!episode) return null;
  const { season, number } = episode;
  const episodes = episodesOf(stems);
  return episodes.get(`${season}x${number}`) ?? episodes.get(season === null ? `x${number}` : `nullx${number}`) ?? null;
}

/** Whether a subtitle tells another episode than a video does, in the same way. */
export function isOfOtherEpisode(name: string, stem: string): boolean {
  const [told, own] = [episodeOf(name), episodeOfStem(stem)];
  if (!told || !own) return false;
  if (told.season === null || own.season === null) return told.isAlone && own.isAlone && told.number !== own.number;
  return told.season !== own.season || told.number !== own.number;
}

/** Its own, and those of its folders, the nearest first. */
function stemsOf(name: string): string[] {
  const folders = name.split("/").slice(0, -1).reverse();
  return [fileStem(name), ...folders.map((folder) => folder.toLowerCase())];
}

/** A track's number in a file's name says less than a season in that of its folder. */
export function episodeOf(name: string): EpisodeNumber | null {
  const found = stemsOf(name).flatMap((stem) => episodeOfStem(stem) ?? []);
  return found.find(({ season }) => season !== null) ?? found[0] ?? null;
}

const knownEpisodes = new WeakMap<ReadonlySet<string>, ReadonlyMap<string, string>>();

/** A folder may hold thousands of videos, and as many subtitles that ask for theirs. "x2": of any season. */
function episodesOf(stems: ReadonlySet<string>): ReadonlyMap<string, string> {
  const known = knownEpisodes.get(stems);
  if (known) return known;
  const episodes = new Map<string, string>();
  for (const stem of stems) {
    const episode = episodeOfStem(stem);
    if (!episode) continue;
    for (const season of [episode.season, ""]) {
      const key = `${season}x${episode.number}`;
      if (!episodes.has(key)) episodes.set(key, stem);
    }
  }
  knownEpisodes.set(stems, episodes);
  return episodes;
}
