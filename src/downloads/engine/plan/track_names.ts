import type { TrackNames } from "../../../shared/downloads/download_task.ts";
import { readHls } from "../../../shared/hls/read_hls.ts";
import type { MediaAnalysis, MediaTrack } from "../analysis/media_analysis.ts";

export function namesOfTrack({ label, language }: MediaTrack): TrackNames {
  return { name: label === language ? null : label, language, isForced: false };
}

/** Of the sound that comes inside the video; null when nothing tells, or when there are several. */
export function namesOfSoundInside({ kind, manifest }: MediaAnalysis, video: MediaTrack): TrackNames | null {
  if (kind !== "hls" || !manifest)
    return video.language ? { name: null, language: video.language, isForced: false } : null;
  const [sound, another] = readHls(manifest, video.url).renditions.filter(
    ({ type, url, group }) => type === "AUDIO" && url === null && group === video.groupId,
  );
  return sound && !another ? { name: sound.name, language: sound.language, isForced: false } : null;
}
