/*
 * Lets the viewer choose a subtitle source, or none, and hands it to the controller.
 */
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { showChoicePanel } from "../controls/panels/show_side_panel.tsx";

export function showSubtitleChooser(controller: TarvixController): Promise<void> {
  const { subtitleSources, selectedSubtitleSource, translations } = controller.state;
  // A source without a name gets the same label as the one of type "none". The mark goes by
  // identity, not by equal content.
  return showChoicePanel(controller, translations.peek().subtitlesText, () =>
    subtitleSources.value.map((source) => ({
      label: (source.type === "none" ? null : source.name) ?? translations.value.noneText,
      isChosen: source === selectedSubtitleSource.value,
      choose: () => void controller.setSubtitlesSource(source),
    })),
  );
}
