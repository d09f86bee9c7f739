/*
 * Unpacks subtitle files in a worker started for a single call, which keeps the work off the
 * page's thread. The answer holds either entries or a fault, and a fault becomes a
 * `SubtitleFileError` again here.
 */
import type { BackgroundWork } from "../../platform/background.ts";
import { SubtitleFileError } from "../../shared/subtitles/files/subtitle_file_error.ts";
import type { UnpackAnswer, UnpackRequest } from "./unpack_worker.ts";

export function createBackgroundWork(): BackgroundWork {
  return {
    async unpackSubtitles(...file) {
      const { default: UnpackWorker } = await import("./unpack_worker.ts?worker&inline");
      const worker = new UnpackWorker();
      try {
        const answer = await new Promise<UnpackAnswer>((resolve, reject) => {
          worker.onmessage = ({ data }) => resolve(data);
          worker.onerror = ({ message }) => reject(new Error(message));
          worker.postMessage(file satisfies UnpackRequest);
        });
        if ("fault" in answer) throw new SubtitleFileError(answer.fault);
        return answer.entries;
      } finally {
        // Reached on success, fault and worker error alike, so no worker outlives its call.
        worker.terminate();
      }
    },
  };
}
