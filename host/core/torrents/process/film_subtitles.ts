import { fileStem, namedLike } from "../../../../src/shared/subtitles/files/named_like.ts";
import { largestSubtitle } from "../../../../src/shared/subtitles/files/subtitle_file_names.ts";
import type { TorrentFile } from "./torrent_contents.ts";

const mostFiles = 512;

/** Which of a torrent's subtitles to fetch with a film: its own first, and not all where there are thousands. */
export function subtitlesForFilm(film: TorrentFile, files: readonly TorrentFile[]): TorrentFile[] {
  const stems = new Set([fileStem(film.path)]);
  const found = files.filter((file) => file.isSubtitle && file.length > 0 && file.length <= largestSubtitle);
  const { own = [], other = [] } = Object.groupBy(found, ({ path }) => (namedLike(path, stems) ? "own" : "other"));
  return [...own, ...other].slice(0, mostFiles);
}
