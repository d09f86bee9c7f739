import type { TarvixDataSource, TarvixQualityFirst } from "../../../player_kit/sources/data_source.ts";
import { automaticTrack, isAutomaticTrack, type ManifestVideoTrack } from "../../../player_kit/sources/film_tracks.ts";
import type { ControllerState } from "../state/controller_state.ts";

/** The automatic track comes first, then the lowest quality. */
export function compareVideoTracks(a: ManifestVideoTrack, b: ManifestVideoTrack): number {
  const [aIsAutomatic, bIsAutomatic] = [isAutomaticTrack(a), isAutomaticTrack(b)];
  if (aIsAutomatic !== bIsAutomatic) return aIsAutomatic ? -1 : 1;
  const [areaOfA, areaOfB] = [a, b].map(({ width, height }) => (width ?? 0) * (height ?? 0)) as [number, number];
  if (areaOfA > 0 && areaOfB > 0 && areaOfA !== areaOfB) return areaOfA - areaOfB;
  return (a.bitrate ?? 0) - (b.bitrate ?? 0) || (a.height ?? 0) - (b.height ?? 0) || (a.width ?? 0) - (b.width ?? 0);
}

/** From tracks in their order. */
function pickTrackForQuality(tracks: readonly ManifestVideoTrack[], quality: TarvixQualityFirst): ManifestVideoTrack {
  const automatic = tracks.find(isAutomaticTrack);
  const others = tracks.filter((track) => track !== automatic);
  const places = { auto: -1, low: 0, medium: Math.floor((others.length - 1) / 2), high: others.length - 1 };
  return others[places[quality]] ?? automatic ?? automaticTrack;
}

/** Once the source is open. */
export async function applyQualityPreference(state: ControllerState, source: TarvixDataSource): Promise<void> {
  const tracks = state.qualityTracks.peek().toSorted(compareVideoTracks);
  state.qualityTracks.value = tracks;
  await setVideoTrack(
    state,
    source.qualityFirst === "auto" ? automaticTrack : pickTrackForQuality(tracks, source.qualityFirst),
  );
}

/** Holds for the source that is open. */
export async function setVideoTrack(state: ControllerState, track: ManifestVideoTrack): Promise<void> {
  const videoController = state.requireVideoController();
  const generation = state.sourceGeneration;
  state.postEvent("changedTrack", { ...track });
  await videoController.ask((platform, textureId) => platform.setTrackParameters(textureId, track));
  if (state.isCurrent(generation)) state.selectedVideoTrack.value = track;
}
