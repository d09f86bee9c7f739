/** In lower case, without the dot. */
export const subtitleExtensions: readonly string[] = ["srt", "vtt", "ass", "ssa", "sub", "txt"];
const anyExtension = new RegExp(`\\.(${subtitleExtensions.join("|")})$`, "i");

/** In bytes; longer files are no subtitles. */
export const largestSubtitle = 10 * 1024 * 1024;
/** In bytes, of those that come together. */
export const mostSubtitles = 64 * 1024 * 1024;

/** Of a name or path. An address is to be given without its query. */
export function isSubtitleFileName(name: string): boolean {
  return anyExtension.test(name);
}

/** In lower case, without the dot; "" when there is none. */
export function subtitleFileExtension(name: string): string {
  return /(?<=\.)[^.\\/]*$/.exec(name)?.[0].toLowerCase() ?? "";
}

/** "Film.en" for "Film.en.srt"; the name of any other file stays as it is. */
export function withoutSubtitleExtension(name: string): string {
  return name.replace(anyExtension, "");
}

/** The last part of a path. */
export function fileBaseName(path: string, otherwise: string): string {
  return path.trim().split(/[\\/]/).at(-1)!.trim() || otherwise;
}

export function subtitleMimeTypeFor(name: string): "text/x-ssa" | "text/vtt" {
  return /\.(ass|ssa)$/i.test(name) ? "text/x-ssa" : "text/vtt";
}
