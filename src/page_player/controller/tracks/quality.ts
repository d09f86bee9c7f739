/*
 * Puts a film's qualities in order and switches the engine to one of them, by the source's
 * preference when it opens or by a later choice.
 */
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import {
  automaticTrack,
  compareVideoTracks,
  type ManifestVideoTrack,
  pickTrackForQuality,
} from "../../../player_kit/sources/film_tracks.ts";
import type { ControllerState } from "../state/controller_state.ts";

/** Once the source is open. */
export async function applyQualityPreference(state: ControllerState, source: TarvixDataSource): Promise<void> {
  // A sorted copy, so the array that the signal held stays untouched.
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
  // Another source may have been opened while the engine was answering, and its selection must not
  // be overwritten by this one.
  if (state.isCurrent(generation)) state.selectedVideoTrack.value = track;
}
