import { preferSubtitle } from "../../shared/subtitles/files/prefer_subtitle.ts";
import type { TarvixSubtitlesSource } from "../sources/subtitle_source.ts";

/** In the order of `preferSubtitle`, with the preferred one as the default. */
export function preferSubtitlesMatchingVideo(
  sources: readonly TarvixSubtitlesSource[],
  video: string | null,
  isOwn: (source: TarvixSubtitlesSource) => boolean = () => true,
): readonly TarvixSubtitlesSource[] {
  const { sorted, preferred } = preferSubtitle(sources, video, isOwn);
  return sorted.map((source) => (source === preferred ? { ...source, selectedByDefault: true } : source));
}
