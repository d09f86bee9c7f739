/*
 * Builds the pages for choosing subtitles, for their look and timing, and for translating them.
 * The first page leads to the other two, which open inside it. Selections and delays go to the
 * player's subtitles, while style and translation go through the player itself. The translation
 * page closes the panel before it starts its work, whereas the style page stays open for repeated
 * steps.
 */
import { IconButton } from "../../../player_kit/controls/icon_button.tsx";
import { Choices } from "../../../player_kit/controls/panels/choices.tsx";
import { formatSubtitleDelay, SubtitleColors } from "../../../player_kit/controls/panels/subtitle_look.tsx";
import { numberAlike } from "../../../player_kit/tracks/language_names.ts";
import { AddIcon, pick, RemoveIcon, TranslateIcon, TuneIcon } from "../../../ui_kit/index.ts";
import { usePlayer } from "../player_context.ts";

export function SubtitlesPanel() {
  const player = usePlayer();
  const { subtitles, bars } = player;
  const selected = subtitles.selected.value;
  // Null both for no track and for one that has no native index.
  const indexOf = (track: typeof selected) => track?.source.nativeTrackIndex ?? null;
  // Native tracks are matched by index, as the selected one may be a different object from the one
  // in the list. The null check matters: without it, two tracks that both lack an index would
  // count as the same.
  const isSame = (track: typeof selected) =>
    track === selected || (indexOf(track) !== null && indexOf(track) === indexOf(selected));
  const choose = async (track: typeof selected) => {
    // A false result means that the track gave no usable subtitles, and the viewer is told so.
    if (await subtitles.select(track)) return;
    player.announced.showMessage(pick("No se encontraron subtítulos válidos.", "No valid subtitles were found."));
  };
  const languages = player.launch.value?.translateLanguages ?? [];
  // Needs languages from the launch and a selected track that isn't native.
  const canTranslate = languages.length > 0 && selected !== null && indexOf(selected) === null;
  return (
    <>
      <Choices
        choices={numberAlike(
          [null, ...subtitles.tracks].map((track) => ({
            label: track?.label ?? pick("Ninguno", "None"),
            isChosen: isSame(track),
            // The first entry passes null, which selects no subtitles.
            choose: () => void choose(track),
          })),
        )}
      />
      <div class="panel__more">
        <button type="button" class="plain-button" onClick={() => bars.openInside("subtitleStyle")}>
          <TuneIcon size={18} aria-hidden="true" /> {pick("Aspecto y sincronización", "Look and timing")}
        </button>
        {canTranslate && (
          <button type="button" class="plain-button" onClick={() => bars.openInside("translation")}>
            <TranslateIcon size={18} aria-hidden="true" /> {pick("Traducir", "Translate")}
          </button>
        )}
      </div>
    </>
  );
}

export function SubtitleStylePanel() {
  const player = usePlayer();
  const { style, delayMs } = player.subtitles;
  // Steps count from the exact size and only the display is rounded: 20.6 shows as 21, and one
  // step up gives 22.6, shown as 23.
  const { size, color } = style.value;
  // A step adds or takes 250 ms from the value last drawn: at 500, "+" sets 750 and "−" sets 250.
  const delay = delayMs.value;
  return (
    <div class="subtitle-style">
      <Stepper
        label={pick("Tamaño", "Size")}
        value={String(Math.round(size))}
        step={(by) => player.setSubtitleStyle({ size: size + by * 2 })}
      />
      <div class="subtitle-style__row">
        <span>Color</span>
        <SubtitleColors color={color} choose={(next) => player.setSubtitleStyle({ color: next })} />
      </div>
      <Stepper
        label={pick("Sincronización", "Synchronization")}
        value={formatSubtitleDelay(delay)}
        step={(by) => player.subtitles.setDelay(delay + by * 250)}
      />
      <p class="panel__note">
        {pick("Con «+» los subtítulos aparecen más tarde.", "With “+” the subtitles show later.")}
      </p>
    </div>
  );
}

export function TranslationPanel() {
  const player = usePlayer();
  const choices = (player.launch.value?.translateLanguages ?? []).map((language) => {
    // An entry is a code, or a code and a name with a bar between: "es|Español" shows the name and
    // sends "es", while "es" alone is shown as it is.
    const [code = "", name = code] = language.split("|");
    return {
      label: name,
      choose() {
        // The panel goes first, so the picture is free while the translation runs.
        player.bars.closePanel();
        void player.translateSubtitles(code);
      },
    };
  });
  return <Choices choices={choices} />;
}

interface StepperProps {
  readonly label: string;
  readonly value: string;
  /**
   * Gets the direction only; the caller decides how much one step is worth.
   */
  readonly step: (by: -1 | 1) => void;
}

/**
 * Keeps no value itself: it shows what it is given, and a press comes back as a new value from the
 * caller. The sign added to the label tells the two buttons apart, as their icons have no text.
 */
function Stepper({ label, value, step }: StepperProps) {
  return (
    <div class="subtitle-style__row">
      <span>{label}</span>
      <div class="stepper">
        <IconButton icon={RemoveIcon} size={18} label={`${label} −`} press={() => step(-1)} />
        <output>{value}</output>
        <IconButton icon={AddIcon} size={18} label={`${label} +`} press={() => step(1)} />
      </div>
    </div>
  );
}
