/*
 * Draws the controls that shift subtitles in time and start the line-based fitting. Delays are
 * kept in milliseconds, where a positive one shows the subtitles later; only the slider counts in
 * seconds. Nothing is stored here: each press goes to the controller, and its signals bring the
 * new delay, speed factor and waiting sync point back into the rows.
 */
import { IconButton } from "../../../player_kit/controls/icon_button.tsx";
import { formatSubtitleDelay } from "../../../player_kit/controls/panels/subtitle_look.tsx";
import { Slider } from "../../../player_kit/controls/slider.tsx";
import { AddIcon, pick, RemoveIcon, RestartIcon } from "../../../ui_kit/index.ts";
import type { TarvixController } from "../../controller/tarvix_controller.ts";
import { downloadSyncedSubtitle } from "./download_synced_subtitle.ts";
import { syncToLine, syncWithTwoLines } from "./sync_to_lines.tsx";

/**
 * Step of the two buttons beside the slider and of the slider itself, which gets it as 0.25 s.
 */
const stepMs = 250;
const fineStepMs = 50;
/**
 * Bounds the slider to 10 s either way. The buttons apply no such limit here, so a delay can pass
 * the slider's ends.
 */
const sliderSeconds = 10;

interface RowProps {
  readonly controller: TarvixController;
}

export function DelayRow({ controller }: RowProps) {
  const { subtitleOffset, subtitleSpeedFactor, pendingSyncPoint, translations } = controller.state;
  // The slider shows a delay of 1250 as 1.25, and its answer is multiplied and rounded back to
  // whole milliseconds.
  const [delay, factor] = [subtitleOffset.value, subtitleSpeedFactor.value];
  // A factor other than 1 comes from fitting with two lines. The slider is then disabled and the
  // factor shown, while the buttons still shift. Reset is also offered when the delay is 0 and the
  // factor 1 but a first sync point is waiting.
  const isFitted = factor !== 1;
  const text = formatSubtitleDelay(delay);
  return (
    <div class="subtitle-settings__row">
      <IconButton
        icon={RemoveIcon}
        size={18}
        label={pick("Mostrar subtítulos antes", "Show subtitles earlier")}
        press={() => controller.setSubtitleDelay(delay - stepMs)}
      />
      <Slider
        label={translations.value.synchronizationText}
        min={-sliderSeconds}
        max={sliderSeconds}
        step={stepMs / 1000}
        value={delay / 1000}
        valueText={text}
        disabled={isFitted}
        onChange={(seconds) => controller.setSubtitleDelay(Math.round(seconds * 1000))}
      />
      <IconButton
        icon={AddIcon}
        size={18}
        label={pick("Mostrar subtítulos después", "Show subtitles later")}
        press={() => controller.setSubtitleDelay(delay + stepMs)}
      />
      <output aria-live="polite">
        {isFitted && <span>{`×${factor.toFixed(4)}`}</span>}
        {text}
      </output>
      <IconButton
        icon={RestartIcon}
        size={18}
        label={pick("Restablecer", "Reset")}
        disabled={delay === 0 && !isFitted && pendingSyncPoint.value === null}
        press={() => controller.setSubtitleSync(0, 1)}
      />
    </div>
  );
}

export function SyncActions({ controller }: RowProps) {
  const { subtitleOffset, subtitleCues, pendingSyncPoint, selectedSubtitleSource } = controller.state;
  const hasLines = subtitleCues.value.length > 0;
  // Its lines may only come later in the film
  const mayHaveLines = hasLines || selectedSubtitleSource.value?.segmented === true;
  // Reads the delay at the moment of the press, not the one last drawn, so two quick presses from
  // 0 ask for 50 and then 100.
  const nudge = (by: number) => controller.setSubtitleDelay(subtitleOffset.peek() + by);
  // Tapping a line needs lines that are already there, while the download is also offered for a
  // segmented subtitle. Order and length are fixed, so the place can serve as key, and the second
  // button stays the same element when its label changes.
  const actions = [
    { label: pick("Sincronizar con una línea", "Sync to a line"), run: syncToLine, isPossible: hasLines },
    {
      label: pendingSyncPoint.value
        ? pick("Fijar 2.º punto", "Set 2nd point")
        : pick("Sincronizar con 2 líneas", "Sync with 2 lines"),
      run: syncWithTwoLines,
      isPossible: hasLines,
    },
    { label: pick("Descargar sincronizado", "Download synced"), run: downloadSyncedSubtitle, isPossible: mayHaveLines },
  ];
  return (
    <>
      <div class="subtitle-settings__row subtitle-settings__fine">
        <IconButton icon={RemoveIcon} size={16} label="-50 ms" press={() => nudge(-fineStepMs)} />
        <span>{pick("Ajuste fino (50 ms)", "Fine tune (50 ms)")}</span>
        <IconButton icon={AddIcon} size={16} label="+50 ms" press={() => nudge(fineStepMs)} />
      </div>
      <div class="subtitle-settings__actions">
        {actions.map(({ label, run, isPossible }, place) => (
          <button
            key={place}
            type="button"
            class="outlined-button"
            disabled={!isPossible}
            onClick={() => void run(controller)}
          >
            {label}
          </button>
        ))}
      </div>
    </>
  );
}
