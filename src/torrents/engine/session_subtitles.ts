/*
 * Works out, for the subtitle files of a torrent, how each is labelled, whether it belongs to
 * another video and which one is the default. Ownership is judged over all file names first, and
 * both the choice of the default and the result build on it.
 */
import { preferSubtitle } from "../../shared/subtitles/files/prefer_subtitle.ts";
import { isSubtitleFileName } from "../../shared/subtitles/files/subtitle_file_names.ts";
import { ownersOfSubtitles } from "../../shared/subtitles/files/subtitle_owners.ts";
import { fileNameOfPath, type TarvixTorrentFile, type TarvixTorrentSubtitle } from "../../shared/torrent_status.ts";

export type SubtitlePlace = Pick<TarvixTorrentSubtitle, "label" | "isOfOtherVideo" | "isDefault">;

/** How the subtitles of a torrent stand to the video that plays, by their index. Both are named by their whole paths. */
export function placeSubtitles(video: string, files: readonly TarvixTorrentFile[]): ReadonlyMap<number, SubtitlePlace> {
  const owners = ownersOfSubtitles(
    video,
    files.map(({ name }) => name),
  );
  const found = files.filter(({ name, isSubtitle }) => isSubtitle && isSubtitleFileName(name));
  // A subtitle with no known owner stays a candidate; one of another video can't become the
  // default.
  const candidates = found.filter(({ name }) => owners.get(name) !== "otherVideo");
  const { preferred } = preferSubtitle(candidates, video, ({ name }) => owners.get(name) === "video");
  const [once, repeated] = [new Set<string>(), new Set<string>()];
  // A name met a second time counts as repeated, so "a/en.srt" and "b/en.srt" are both labelled
  // with their whole paths, while a lone "en.srt" keeps its short name.
  for (const name of found.map((file) => fileNameOfPath(file.name))) (once.has(name) ? repeated : once).add(name);
  return new Map(
    found.map((file) => {
      const name = fileNameOfPath(file.name);
      const isOfOtherVideo = owners.get(file.name) === "otherVideo";
      return [
        file.index,
        { label: repeated.has(name) ? file.name : name, isOfOtherVideo, isDefault: file === preferred },
      ];
    }),
  );
}
