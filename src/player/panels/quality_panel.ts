/*
 * Lets the viewer choose a picture quality and hands the track to the controller.
 */
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { showChoicePanel } from "../controls/panels/show_side_panel.tsx";

export function showQualityPanel(controller: TarvixController): Promise<void> {
  const { qualityTracks, selectedVideoTrack, translations } = controller.state;
  // A height of 1080 shows as "1080p"; null or 0 shows the automatic label. The chosen entry is
  // found by identity, so an equal copy isn't marked.
  return showChoicePanel(controller, translations.peek().qualityText, () =>
    qualityTracks.value.map((track) => ({
      label: track.height ? `${track.height}p` : translations.value.autoText,
      isChosen: track === selectedVideoTrack.value,
      choose: () => void controller.setVideoTrack(track),
    })),
  );
}
