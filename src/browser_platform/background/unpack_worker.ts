import { SubtitleFileError, type SubtitleFileFault } from "../../shared/subtitles/files/subtitle_file_error.ts";
import { type SubtitleFileEntry, unpackSubtitleFile } from "../../shared/subtitles/files/unpack_subtitles.ts";

export type UnpackRequest = { readonly name: string; readonly bytes: Uint8Array };
export type UnpackAnswer = { readonly entries: readonly SubtitleFileEntry[] } | { readonly fault: SubtitleFileFault };

self.onmessage = ({ data: { name, bytes } }: MessageEvent<UnpackRequest>) => {
  self.postMessage(answerTo(name, bytes));
};

/** An error would lose its kind on the way. */
function answerTo(name: string, bytes: Uint8Array): UnpackAnswer {
  try {
    return { entries: unpackSubtitleFile(name, bytes) };
  } catch (error) {
    if (error instanceof SubtitleFileError) return { fault: error.fault };
    throw error;
  }
}
