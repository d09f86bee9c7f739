import { fileStem, likeWhichStem } from "./named_like.ts";

const spanish = /(^|[^a-z])(es|spa|spanish|espanol|español|latino|castellano)([^a-z]|$)/;

interface SortedSubtitles<T> {
  readonly sorted: readonly T[];
  /** To show unless the viewer chooses. None where it can't be told which of them belong to the video. */
  readonly preferred: T | undefined;
}

/**
 * Subtitles named like the video come first, and those that don't belong to it last. Preferred is that of exactly the
 * video's name, else one whose name goes on after it, else a Spanish one, else the first. `isOwn` tells which of those with
 * other names belong to the video.
 */
export function preferSubtitle<T extends { readonly name: string | null }>(
  subtitles: readonly T[],
  video: string | null,
  isOwn: (subtitle: T) => boolean,
): SortedSubtitles<T> {
  const stem = fileStem(video ?? "");
  const isExact = ({ name }: T) => stem !== "" && fileStem(name ?? "") === stem;
  const matching = subtitles.filter(({ name }) => likeWhichStem(fileStem(name ?? ""), new Set([stem])) !== null);
  const others = subtitles.filter((subtitle) => !matching.includes(subtitle));
  const own = [...matching, ...others.filter(isOwn)];
  const isSpanish = ({ name }: T) => spanish.test(name?.toLowerCase() ?? "");
  return {
    sorted: [...own, ...others.filter((subtitle) => !isOwn(subtitle))],
    preferred: matching.find(isExact) ?? matching[0] ?? own.find(isSpanish) ?? own[0],
  };
}
