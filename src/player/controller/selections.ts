/*
 * Puts a viewer's earlier choices back into an engine that has just opened a source. Both
 * functions read the state through `peek()`, so nothing subscribes to it. Audio has its own
 * function; quality and subtitles follow each other in the second.
 */
import { errorText, log } from "../../shared/log.ts";
import type { TarvixDataSource } from "../sources/data_source.ts";
import { selectAudioTrack } from "../tracks/audio_tracks.ts";
import { restoreEmbeddedSubtitleTrack } from "../tracks/subtitle_restore.ts";
import type { ControllerState } from "./controller_state.ts";

/** Before anything is heard. */
export async function restoreAudio(state: ControllerState): Promise<void> {
  const track = state.selectedAudioTrack.peek();
  // A failure ends here as a log line, so the caller carries on without the chosen track.
  try {
    if (track) await selectAudioTrack(state, track, false);
  } catch (error) {
    log(`Unable to restore the audio track: ${errorText(error)}`);
  }
}

/** An engine that opens a film again has forgotten what the viewer chose for it. */
export async function restoreSelections(state: ControllerState, source: TarvixDataSource): Promise<void> {
  const videoController = state.requireVideoController();
  const quality = state.selectedVideoTrack.peek();
  if (quality) await videoController.ask((platform, textureId) => platform.setTrackParameters(textureId, quality));
  const subtitle = state.selectedSubtitleSource.peek();
  // Loose equality covers both no subtitle and one without a native index; index 0 still counts as
  // embedded.
  if (subtitle?.nativeTrackIndex == null) await videoController.setNativeSubtitleTrack("", -1);
  else void restoreEmbeddedSubtitleTrack(state, source, subtitle, state.sourceGeneration);
}
