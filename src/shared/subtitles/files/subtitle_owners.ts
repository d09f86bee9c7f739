import { isVideoFileName } from "../../video_file_name.ts";
import { type EpisodeNumber, episodeOfStem } from "./episode_of_stem.ts";
import { episodeOf, fileStem, isOfOtherEpisode, namedLike } from "./named_like.ts";
import { isSubtitleFileName } from "./subtitle_file_names.ts";

/** Each is compared with every subtitle's, and a folder may hold thousands. */
const mostTitles = 100;

/** By its name, or because there is no other video, a subtitle belongs to this one. "unknown": it may be that of any. */
export type SubtitleOwner = "video" | "otherVideo" | "unknown";

/** To which video each subtitle among these files belongs. All are named by their paths from one folder. */
export function ownersOfSubtitles(video: string, names: readonly string[]): ReadonlyMap<string, SubtitleOwner> {
  const videos = names.filter(isVideoFileName);
  const own = fileStem(video);
  // Of some only the name is known, without its folders
  const place = videos.includes(video) ? video : (videos.find((name) => fileStem(name) === own) ?? video);
  const others = videos.filter((name) => name !== place);
  const besideOthers = others.filter((name) => !isSample(name));
  const stems = new Set([own, ...others.map(fileStem)]);
  const foldersOfOthers = new Set(besideOthers.map((name) => foldersOf(name)[0]));
  // The subtitles of a season may lie in a folder of its name elsewhere
  const namesOfFolders = new Set(besideOthers.flatMap(folderNames));
  for (const folder of folderNames(place)) namesOfFolders.delete(folder);
  const isOfOtherSeries = namesOtherSeries(own, besideOthers);
  const ownerOf = (name: string): SubtitleOwner => {
    if (folderNames(name).some((folder) => namesOfFolders.has(folder))) return "otherVideo";
    if (isOfOtherSeries(name)) return "otherVideo";
    const named = namedLike(name, stems);
    if (named !== null) return named === own ? "video" : "otherVideo";
    if (isOfOtherEpisode(name, own)) return "otherVideo";
    return foldersOf(name).some((folder) => foldersOfOthers.has(folder)) ? "unknown" : "video";
  };
  return new Map(names.filter(isSubtitleFileName).map((name) => [name, ownerOf(name)]));
}

/**
 * Tells of a subtitle whether its name is that of another series than a video's, and there are videos of that one too. A
 * name that none of them has may be the title in another language, of any.
 */
function namesOtherSeries(own: string, others: readonly string[]): (subtitle: string) => boolean {
  const ownSeries = episodeOfStem(own)?.series;
  if (!ownSeries) return () => false;
  const episodes = others.flatMap((name) => episodeOfStem(fileStem(name)) ?? []);
  const keyOf = ({ series, season, number }: EpisodeNumber) => `${series} ${season}x${number}`;
  const keys = new Set(episodes.map(keyOf));
  const titles = [...new Set(episodes.map(({ series }) => series))].slice(0, mostTitles);
  return (subtitle) => {
    const told = episodeOf(subtitle);
    if (!told?.series || told.series === ownSeries) return false;
    if (keys.has(keyOf(told))) return true;
    return !isAlike(told.series, ownSeries) && titles.some((title) => isAlike(told.series, title));
  };
}

/** One has all words of the other, as "moon" and "moon us". */
function isAlike(title: string, other: string): boolean {
  return ` ${other} `.includes(` ${title} `) || ` ${title} `.includes(` ${other} `);
}

/** All in which a file lies, the nearest first. */
function foldersOf(name: string): string[] {
  const parts = name.split("/").slice(0, -1);
  return Array.from({ length: parts.length + 1 }, (_, above) => parts.slice(0, parts.length - above).join("/"));
}

function folderNames(name: string): string[] {
  return name.toLowerCase().split("/").slice(0, -1);
}

function isSample(name: string): boolean {
  return /\bsample\b/i.test(name);
}
