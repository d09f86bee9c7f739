/*
 * Runs `unpackSubtitleFile` inside a worker: each message carries its arguments as a tuple and
 * gets one answer back, with the entries or the kind of fault.
 */
import { SubtitleFileError, type SubtitleFileFault } from "../../shared/subtitles/files/subtitle_file_error.ts";
import { type SubtitleFileEntry, unpackSubtitleFile } from "../../shared/subtitles/files/unpack_subtitles.ts";

export type UnpackRequest = Parameters<typeof unpackSubtitleFile>;
export type UnpackAnswer = { readonly entries: readonly SubtitleFileEntry[] } | { readonly fault: SubtitleFileFault };

self.onmessage = ({ data }: MessageEvent<UnpackRequest>) => {
  self.postMessage(answerTo(data));
};

/** An error would lose its kind on the way. */
function answerTo(file: UnpackRequest): UnpackAnswer {
  try {
    return { entries: unpackSubtitleFile(...file) };
  } catch (error) {
    if (error instanceof SubtitleFileError) return { fault: error.fault };
    // Left uncaught, this reaches the page through the worker's `onerror`, as message text only.
    throw error;
  }
}
