/*
 * Tells a reopened engine again which quality and subtitle the state still holds for the film;
 * without a chosen quality, the engine keeps its own.
 */
import type { TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { restoreEmbeddedSubtitleTrack } from "../tracks/subtitle_restore.ts";

/** An engine that opens a film again has forgotten what the viewer chose for it. */
export async function restoreSelections(state: ControllerState, source: TarvixDataSource): Promise<void> {
  const videoController = state.requireVideoController();
  const quality = state.selectedVideoTrack.peek();
  if (quality) await videoController.ask((platform, textureId) => platform.setTrackParameters(textureId, quality));
  const subtitle = state.selectedSubtitleSource.peek();
  // Index 0 is a real track; null and undefined both mean that no embedded one is chosen.
  if (subtitle?.nativeTrackIndex == null) await videoController.setNativeSubtitleTrack("", -1);
  else void restoreEmbeddedSubtitleTrack(state, source, subtitle, state.sourceGeneration);
}
