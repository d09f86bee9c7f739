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
 * or nothing in common with it but the episode, as "Show 1x02.srt" with "Show.S01E02.1080p.mkv".
 */
export function namedLike(name: string, stems: ReadonlySet<string>): string | null {
  const folders = name.split("/").slice(0, -1).reverse();
  const stemsOfName = [fileStem(name), ...folders.map((folder) => folder.toLowerCase())];
  const like = stemsOfName.map((stem) => likeWhichStem(stem, stems)).find((stem) => stem !== null);
  if (like !== undefined) return like;
  const episode = stemsOfName.map(episodeOf).find((found) => found !== null);
  return (episode && episodesOf(stems).get(episode)) ?? null;
}

/** "1x2" for the names of a second episode, such as "Show.S01E02"; null for any other. */
function episodeOf(stem: string): string | null {
  const found = /(?<![a-z0-9])(?:s(\d{1,2})[ ._-]?e|(\d{1,2})x)(\d{1,3})(?!\d)/i.exec(stem);
  return found && `${Number(found[1] ?? found[2])}x${Number(found[3])}`;
}

const knownEpisodes = new WeakMap<ReadonlySet<string>, ReadonlyMap<string, string>>();

/** A folder may hold thousands of videos, and as many subtitles that ask for theirs. */
function episodesOf(stems: ReadonlySet<string>): ReadonlyMap<string, string> {
  const known = knownEpisodes.get(stems);
  if (known) return known;
  const episodes = new Map([...stems].map((stem) => [episodeOf(stem) ?? "", stem]));
  knownEpisodes.set(stems, episodes);
  return episodes;
}
