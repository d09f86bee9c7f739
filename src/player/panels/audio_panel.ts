/*
 * Lets the viewer choose among the sounds of the stream and hands the choice to the controller.
 * The title is read once, while the entries are built in a callback from the current signal
 * values.
 */
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { trackNames } from "../controls/language_names.ts";
import { showChoicePanel } from "../controls/panels/show_side_panel.tsx";

export function showAudioPanel(controller: TarvixController): Promise<void> {
  const { manifestAudioTracks, selectedAudioTrack, translations } = controller.state;
  return showChoicePanel(controller, translations.peek().audioText, () =>
    (manifestAudioTracks.value ?? []).map((track) => {
      // A track with neither name nor detail is labelled by its number counted from one, so index
      // 0 shows as "1".
      const { name, detail } = trackNames(track.label, track.language);
      return {
        label: name ?? detail ?? String(track.index + 1),
        detail: name && detail,
        isChosen: track.index === selectedAudioTrack.value?.index,
        choose: () => void controller.selectAudioTrack(track),
      };
    }),
  );
}
