/*
 * Draws the size, color and timing settings of the subtitles. It keeps no state: the values come
 * from the controller's signals, and each change goes back to the controller, whose new value
 * draws the section again. Picture subtitles may keep their own size and color, in which case
 * those two settings have no effect and a notice says why, while the timing rows stay usable.
 */
import { SubtitleColors } from "../../../player_kit/controls/panels/subtitle_look.tsx";
import { Slider } from "../../../player_kit/controls/slider.tsx";
import type { TarvixEngine } from "../../../player_kit/settings/engine_preference.ts";
import { pick } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { DelayRow, SyncActions } from "./sync_rows.tsx";
import "./style_section.css";

interface SectionProps {
  readonly controller: TarvixController;
}

/** How subtitles look, and when they show. */
export function SubtitleStyleSection({ controller }: SectionProps) {
  const { selectedSubtitleSource, activeEngine, subtitleFontSize, subtitleFontColor, translations } = controller.state;
  const { sizeText, colorText, synchronizationText } = translations.value;
  const engine = activeEngine.value;
  // False when no subtitle is selected, so the look can be set beforehand. When true, the slider
  // is disabled, but the colors can still be tapped and the choice is dropped.
  const keepsItsLook = selectedSubtitleSource.value?.bitmap === true && engine !== "media3";
  // One rounded number serves both slider and output: 21.6 shows as 22 in each.
  const size = Math.round(subtitleFontSize.value);
  return (
    <div class="subtitle-settings">
      {keepsItsLook && <p class="subtitle-settings__notice">{pictureNotice(engine)}</p>}
      <div class="subtitle-settings__row">
        <span class="subtitle-settings__label">{sizeText}</span>
        <Slider
          label={sizeText}
          min={10}
          max={48}
          step={2}
          value={size}
          disabled={keepsItsLook}
          onChange={(next) => controller.setSubtitleFontSize(next)}
        />
        <output>{size}</output>
      </div>
      <div class="subtitle-settings__row">
        <span class="subtitle-settings__label">{colorText}</span>
        <SubtitleColors
          color={subtitleFontColor.value}
          choose={(color) => keepsItsLook || controller.setSubtitleFontColor(color)}
        />
      </div>
      <h3>{synchronizationText}</h3>
      <DelayRow controller={controller} />
      <SyncActions controller={controller} />
    </div>
  );
}

function pictureNotice(engine: TarvixEngine): string {
  // Needs no entry for "media3", because the notice is not drawn with that engine. An engine
  // without an entry gets the general wording.
  const names: Partial<Record<TarvixEngine, string>> = { vlc: "VLC", mediaKit: "MPV" };
  const name = names[engine] ?? pick("El motor", "The engine");
  return pick(
    `Esta pista PGS es una imagen. ${name} conserva su tamaño y color originales.`,
    `This PGS track is an image. ${name} preserves its original size and color.`,
  );
}
