import type { MediaCalls, SubtitleCue } from "../../../shared/media_service/index.ts";
import type { CueSource } from "../../../shared/subtitles/cue_source.ts";
import type { MediaServiceClient } from "../media_service_client.ts";

/** How much is asked for at once, and how early. */
const windowMs = 60_000;
const aheadMs = 15_000;
const retryMs = 5_000;

/** Cues of a track inside a file, read by the host around the place that is played. */
export function cuesOfFile(service: MediaServiceClient, token: string, index: number): CueSource {
  const listeners = new Set<() => void>();
  let cues: SubtitleCue[] = [];
  let known = { fromMs: 0, untilMs: 0 };
  let isAsking = false;
  let retryAt = 0;

  const ask = async (args: MediaCalls["cues"]["args"]) => {
    isAsking = true;
    try {
      const answer = await service.call("cues", args);
      const continues = args.fromMs === known.untilMs;
      const kept = continues ? cues.filter((cue) => !answer.cues.some((other) => isSame(cue, other))) : [];
      // What ended long ago is asked for again when somebody seeks back to it
      cues = [...kept.filter((cue) => cue.endMs > args.fromMs - windowMs), ...answer.cues];
      const fromMs = continues ? Math.max(known.fromMs, args.fromMs - windowMs) : args.fromMs;
      known = { fromMs, untilMs: Math.max(answer.untilMs, args.fromMs + 1) };
    } catch {
      retryAt = performance.now() + retryMs;
    } finally {
      isAsking = false;
    }
    for (const listener of listeners) listener();
  };

  return {
    around(timeMs) {
      const isInside = timeMs >= known.fromMs && timeMs < known.untilMs;
      if (!isAsking && performance.now() >= retryAt && (!isInside || timeMs + aheadMs > known.untilMs)) {
        const fromMs = isInside ? known.untilMs : Math.max(0, Math.floor(timeMs));
        void ask({ token, index, fromMs, toMs: fromMs + windowMs });
      }
      return isInside ? cues : [];
    },
    onMore(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}

/** A cue that still showed at the end of one answer comes again with the next. */
function isSame(cue: SubtitleCue, other: SubtitleCue): boolean {
  return cue.startMs === other.startMs && cue.text === other.text && cue.pictures.length === other.pictures.length;
}
