import type { TarvixSubtitlesSource } from "./subtitle_source.ts";

const spanish = /(^|[^a-z])(es|spa|spanish|espanol|español|latino|castellano)([^a-z]|$)/;

/**
 * Subtitles named like the video come first. One source becomes the default: that of exactly the video's name, else
 * one whose name goes on after it, else a Spanish one, else the first.
 */
export function preferSubtitlesMatchingVideo(
  sources: readonly TarvixSubtitlesSource[],
  video: string | null,
): readonly TarvixSubtitlesSource[] {
  if (sources.length === 0) return sources;
  const base = baseName(video ?? "");
  const isExact = ({ name }: TarvixSubtitlesSource) => base !== "" && baseName(name ?? "") === base;
  const goesOn = ({ name }: TarvixSubtitlesSource) => {
    const other = baseName(name ?? "");
    return base !== "" && other.startsWith(base) && /^[ (\-._[]/.test(other.slice(base.length));
  };
  const matching = sources.filter((source) => isExact(source) || goesOn(source));
  const ordered = [...matching, ...sources.filter((source) => !matching.includes(source))];
  const preferred =
    ordered.find(isExact) ??
    ordered.find(goesOn) ??
    ordered.find(({ name }) => spanish.test(name?.toLowerCase() ?? "")) ??
    ordered[0];
  return ordered.map((source) => (source === preferred ? { ...source, selectedByDefault: true } : source));
}

/** In lower case, without folders and extension. */
function baseName(path: string): string {
  const name = path.trim().split(/[\\/]/).at(-1)!;
  const dot = name.lastIndexOf(".");
  return (dot > 0 ? name.slice(0, dot) : name).toLowerCase();
}
