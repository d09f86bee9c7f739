import type { TrackNames } from "../../../shared/downloads/download_task.ts";
import type { MediaAnalysis, MediaTrack } from "../analysis/media_analysis.ts";

export function namesOfTrack({ label, language, isForced }: MediaTrack): TrackNames {
  return { name: label === language ? null : label, language, isForced };
}

/** Of the sound that comes inside the video; null when nothing tells, or when there are several. */
export function namesOfSoundInside({ kind, audioTracks }: MediaAnalysis, video: MediaTrack): TrackNames | null {
  if (kind !== "hls") return video.language ? { name: null, language: video.language, isForced: false } : null;
  const [sound, another] = audioTracks.filter(({ url, groupId }) => !url && groupId === video.groupId);
  return sound && !another ? namesOfTrack(sound) : null;
}
