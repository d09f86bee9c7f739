import type { SubtitleFileEntry } from "../shared/subtitles/files/unpack_subtitles.ts";

/** Work that would hold up what is on the screen, done beside it. */
export interface BackgroundWork {
  /** `language`: as far as it is known besides the names. Fails with a `SubtitleFileError`. */
  unpackSubtitles(name: string, bytes: Uint8Array, language?: string | null): Promise<readonly SubtitleFileEntry[]>;
}
