import { fileStem, likeWhichStem } from "../../shared/subtitles/files/named_like.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";

const spanish = /(^|[^a-z])(es|spa|spanish|espanol|español|latino|castellano)([^a-z]|$)/;

/**
 * Subtitles named like the video come first. One source becomes the default: that of exactly the video's name, else
 * one whose name goes on after it, else a Spanish one, else the first. `isOwn` tells which of those with other names
 * belong to the video.
 */
export function preferSubtitlesMatchingVideo(
  sources: readonly TarvixSubtitlesSource[],
  video: string | null,
  isOwn: (source: TarvixSubtitlesSource) => boolean = () => true,
): readonly TarvixSubtitlesSource[] {
  const stem = fileStem(video ?? "");
  const isExact = ({ name }: TarvixSubtitlesSource) => stem !== "" && fileStem(name ?? "") === stem;
  const isNamedLike = ({ name }: TarvixSubtitlesSource) =>
    likeWhichStem(fileStem(name ?? ""), new Set([stem])) !== null;
  const matching = sources.filter(isNamedLike);
  const others = sources.filter((source) => !matching.includes(source));
  const own = [...matching, ...others.filter(isOwn)];
  const preferred =
    matching.find(isExact) ?? matching[0] ?? own.find(({ name }) => spanish.test(name?.toLowerCase() ?? "")) ?? own[0];
  return [...own, ...others.filter((source) => !isOwn(source))].map((source) =>
    source === preferred ? { ...source, selectedByDefault: true } : source,
  );
}
