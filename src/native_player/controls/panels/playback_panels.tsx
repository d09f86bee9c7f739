/*
 * Builds the panel pages for speed, quality, scaling and audio, and the settings page that leads
 * to the first three. They share one pattern: read the player's signals, map them to choices with
 * a label and a mark, and let a choice call the player back. The changed signal then draws the
 * page again with its new mark, so no page keeps a state of its own. The small functions at the
 * end give the settings and the pages the same wording.
 */
import { Choices } from "../../../player_kit/controls/panels/choices.tsx";
import { numberAlike, trackNames } from "../../../player_kit/tracks/language_names.ts";
import { type VideoScale, videoScales } from "../../../shared/video_scale.ts";
import { pick } from "../../../ui_kit/index.ts";
import { speeds } from "../../playback/native_playback.ts";
import { usePlayer } from "../player_context.ts";

export function SettingsPanel() {
  const { bars, playback, scale } = usePlayer();
  const maxHeight = playback.maxHeight.value;
  // The quality row appears only with more than one quality, as there is nothing to choose before
  // that.
  const choices = [
    { label: pick("Velocidad", "Playback speed"), detail: speedName(playback.speed.value), panel: "speed" as const },
    ...(playback.qualities.value.length > 1
      ? [
          {
            label: pick("Calidad", "Quality"),
            detail: maxHeight ? `${maxHeight}p` : automatic(),
            panel: "quality" as const,
          },
        ]
      : []),
    { label: pick("Escala de video", "Video scaling"), detail: scaleName(scale.value), panel: "scale" as const },
  ];
  return (
    <Choices
      choices={choices.map(({ label, detail, panel }) => ({
        label,
        detail,
        leadsOn: true,
        // Opened inside, so the panel can offer the way back to the settings.
        choose: () => bars.openInside(panel),
      }))}
    />
  );
}

export function SpeedPanel() {
  const { playback } = usePlayer();
  const choices = speeds.map((speed) => ({
    label: speedName(speed),
    isChosen: speed === playback.speed.value,
    choose: () => playback.setSpeed(speed),
  }));
  return <Choices choices={choices} />;
}

export function QualityPanel() {
  const { playback } = usePlayer();
  // Several qualities may share a height, and the limit is set by height alone: 720, 1080 and 720
  // become 1080 and 720, highest first.
  const heights = [...new Set(playback.qualities.value.map(({ height }) => height))].sort((a, b) => b - a);
  const playing = playback.qualities.value.find((quality) => quality.playing);
  // Null stands for automatic and comes first. The mark follows the limit and not the height being
  // played: without a limit, while 720 plays, "Auto" is marked and has 720p as its detail.
  const choices = [null, ...heights].map((height) => ({
    label: height === null ? automatic() : `${height}p`,
    detail: height === null && playing ? `${playing.height}p` : null,
    isChosen: height === playback.maxHeight.value,
    choose: () => playback.limitHeight(height),
  }));
  return <Choices choices={choices} />;
}

export function ScalePanel() {
  const player = usePlayer();
  const choices = videoScales.map((scale) => ({
    label: scaleName(scale),
    isChosen: scale === player.scale.value,
    choose: () => player.setScale(scale),
  }));
  return <Choices choices={choices} />;
}

export function AudioPanel() {
  const player = usePlayer();
  const tracks = player.playback.audioTracks.value;
  // An empty list would leave a blank panel, so a note takes its place.
  if (tracks.length === 0) return <p class="panel__note">{pick("No hay más pistas", "There are no other tracks")}</p>;
  // The label falls back from name to detail to a number counted from 1, so index 0 reads "Track
  // 1". The detail is dropped when it only repeats the name in other capitals, or when it already
  // serves as the label.
  const choices = tracks.map(({ index, label, language, selected }) => {
    const { name, detail } = trackNames(label, language);
    return {
      label: name ?? detail ?? `${pick("Pista", "Track")} ${index + 1}`,
      detail: name && detail?.toLowerCase() !== name.toLowerCase() ? detail : null,
      isChosen: selected,
      choose: () => player.audio.choose(index),
    };
  });
  return <Choices choices={numberAlike(choices)} />;
}

function automatic(): string {
  return pick("Automática", "Auto");
}

function speedName(speed: number): string {
  // Normal speed has a word; others show their factor, such as 1.5×.
  return speed === 1 ? "Normal" : `${speed}×`;
}

function scaleName(scale: VideoScale): string {
  // Made anew at each call, so the words follow the language pick uses at that time.
  const names = {
    fit: pick("Ajustar", "Fit"),
    cover: pick("Rellenar", "Fill and crop"),
    fill: pick("Estirar", "Stretch"),
  };
  return names[scale];
}
