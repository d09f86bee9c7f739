/*
 * Opens the side panel in which a subtitle is chosen, added, translated or adjusted. The list is
 * fetched once, before the panel opens, and handed down unchanged, while the selected mark and the
 * texts follow the controller's signals. Adding, choosing and translating all pass through leave,
 * which closes the panel before the work starts; the look and timing settings keep it open, so
 * that their effect can be watched.
 */
import { useState } from "preact/hooks";
import { type Choice, Choices } from "../../../player_kit/controls/panels/choices.tsx";
import { showSidePanel } from "../../../player_kit/controls/panels/show_side_panel.tsx";
import type { TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { formatOfName, isTranslatableSource } from "../../../player_kit/subtitles/source_text.ts";
import { numberAlike, subtitleTrackLabel } from "../../../player_kit/tracks/language_names.ts";
import {
  ExpandIcon,
  FolderOpenIcon,
  LinkIcon,
  type OverlayHandle,
  pick,
  SubtitlesIcon,
  SubtitlesOffIcon,
  TranslateIcon,
} from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { shownSubtitle } from "../../controller/tracks/subtitle_menu.ts";
import { addSubtitleFromDevice, addSubtitleFromUrl, tellNoLines } from "./import_subtitle.tsx";
import { SubtitleStyleSection } from "./style_section.tsx";
import { TorrentSubtitles } from "./torrent_subtitles.tsx";
import { translateSubtitleSource } from "./translate_subtitle.tsx";
import "./subtitle_chooser.css";

export async function showSubtitleChooser(controller: TarvixController): Promise<void> {
  // The panel waits for this list. A subtitle that turns up later is offered when the panel is
  // next opened.
  const offered = await controller.listSubtitles();
  await showSidePanel(controller, {
    title: controller.state.translations.peek().subtitlesText,
    content: (panel) => (
      <div class="subtitle-panel">
        <SubtitleChooser controller={controller} panel={panel} offered={offered} />
      </div>
    ),
  });
}

interface SubtitleChooserProps {
  readonly controller: TarvixController;
  /**
   * Needed only to close the panel; it carries no answer.
   */
  readonly panel: OverlayHandle<void>;
  readonly offered: readonly TarvixSubtitlesSource[];
}

function SubtitleChooser({ controller, panel, offered }: SubtitleChooserProps) {
  const { translations, selectedSubtitleSource } = controller.state;
  const { openSubtitleFileText, loadSubtitleFromUrlText } = translations.value;
  // The mark in the list compares by identity, so it appears only if this is one of the very
  // objects in offered.
  const shown = shownSubtitle(offered, selectedSubtitleSource.value);
  // Builds a click handler and runs nothing yet. The panel closes first, so that the dialogs and
  // snack bars of the next step don't compete with it; that step gets only the controller, as the
  // panel is gone by then.
  const leave = (next: (controller: TarvixController) => Promise<void>) => () => {
    panel.close();
    void next(controller);
  };
  return (
    <div class="subtitle-chooser">
      <div class="subtitle-chooser__add">
        <button type="button" class="outlined-button" onClick={leave(addSubtitleFromDevice)}>
          <FolderOpenIcon size={20} aria-hidden="true" />
          {openSubtitleFileText}
        </button>
        <button type="button" class="outlined-button" onClick={leave(addSubtitleFromUrl)}>
          <LinkIcon size={20} aria-hidden="true" />
          {loadSubtitleFromUrlText}
        </button>
      </div>
      <StylePart controller={controller} />
      <div class="subtitle-chooser__list">
        <TorrentSubtitles />
        <Choices
          choices={numberAlike(
            offered.map(
              (source): Choice => ({
                icon: source.type === "none" ? SubtitlesOffIcon : SubtitlesIcon,
                label: subtitleLabel(controller, source),
                badge: formatOfName(source.name ?? "")?.toUpperCase(),
                isChosen: source === shown,
                choose: leave(async () => {
                  // The panel is already closed here, so a subtitle without lines is told by a
                  // snack bar and not in the list.
                  if (!(await controller.chooseSubtitle(source))) tellNoLines(controller);
                }),
                action: isTranslatableSource(source)
                  ? {
                      icon: TranslateIcon,
                      label: pick("Traducir", "Translate"),
                      run: leave(() => translateSubtitleSource(controller, source)),
                    }
                  : undefined,
              }),
            ),
          )}
        />
      </div>
    </div>
  );
}

/** Beside the list where there is room, else it is opened above it. */
function StylePart({ controller }: { readonly controller: TarvixController }) {
  // Sets only the attributes of the section and its button. The settings are rendered in both
  // states, so the stylesheet decides whether they can be seen. When closed, data-open is
  // undefined and left out altogether, which lets a selector test for its presence.
  const [isOpen, setIsOpen] = useState(false);
  return (
    <section class="subtitle-chooser__style" data-focus-group="column" data-open={isOpen || undefined}>
      <button type="button" class="choice" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        <span class="choice__label">{pick("Aspecto y sincronización", "Look and timing")}</span>
        <ExpandIcon size={20} aria-hidden="true" />
      </button>
      <SubtitleStyleSection controller={controller} />
    </section>
  );
}

function subtitleLabel({ state }: TarvixController, source: TarvixSubtitlesSource): string {
  const { noneText, defaultText } = state.translations.value;
  // Decided first, since the choice of no subtitle has neither a track nor a file to be named
  // after.
  if (source.type === "none") return noneText;
  const { name, language, forced, nativeTrackIndex } = source;
  // Compared with null because index 0 is a track as well. A track is labelled from its name,
  // language and forced mark; an added file has no index and goes by its name, such as "film.srt",
  // or by the default text when it has none.
  const ofTrack = nativeTrackIndex === null ? null : subtitleTrackLabel({ label: name, language, forced });
  return ofTrack ?? name ?? defaultText;
}
