/*
 * Shows the open page of the side panel, or nothing when no panel is named. The name in bars.panel
 * picks title and view from a table, and closing or going back changes that signal, which draws
 * this again. Opening also has the playback refresh its tracks.
 */
import { useEffect } from "preact/hooks";
import { SidePanel } from "../../../player_kit/controls/panels/side_panel.tsx";
import { pick } from "../../../ui_kit/index.ts";
import { usePlayer } from "../player_context.ts";
import type { PanelName } from "./panel_names.ts";
import { AudioPanel, QualityPanel, ScalePanel, SettingsPanel, SpeedPanel } from "./playback_panels.tsx";
import { SourcesPanel } from "./sources_panel.tsx";
import { SubtitleStylePanel, SubtitlesPanel, TranslationPanel } from "./subtitle_panels.tsx";

/**
 * The title is a function so that pick runs when the panel is drawn, not once when the module
 * loads.
 */
interface PanelPage {
  readonly title: () => string;
  readonly view: () => preact.JSX.Element;
}

/**
 * The Record type makes the compiler ask for a page for each PanelName.
 */
const pages: Readonly<Record<PanelName, PanelPage>> = {
  sources: { title: () => pick("Fuentes", "Sources"), view: SourcesPanel },
  subtitles: { title: () => pick("Subtítulos", "Subtitles"), view: SubtitlesPanel },
  subtitleStyle: { title: () => pick("Aspecto y sincronización", "Look and timing"), view: SubtitleStylePanel },
  translation: { title: () => pick("Traducir a", "Translate into"), view: TranslationPanel },
  audio: { title: () => "Audio", view: AudioPanel },
  settings: { title: () => pick("Ajustes", "Settings"), view: SettingsPanel },
  speed: { title: () => pick("Velocidad", "Playback speed"), view: SpeedPanel },
  quality: { title: () => pick("Calidad", "Quality"), view: QualityPanel },
  scale: { title: () => pick("Escala de video", "Video scaling"), view: ScalePanel },
};

export function Panel() {
  const { bars, playback } = usePlayer();
  const name = bars.panel.value;
  const isOpen = name !== null;
  // Depends on being open and not on the name, so going from the settings to the speeds doesn't
  // refresh again. It stands above the early return because hooks must run in the same order at
  // each render.
  useEffect(() => {
    if (isOpen) void playback.refreshTracks();
  }, [isOpen]);
  if (!name) return null;
  const { title, view: View } = pages[name];
  return (
    <SidePanel
      name={name}
      title={title()}
      onBack={bars.isPanelInside.value ? () => bars.leavePanel() : null}
      onClose={() => bars.closePanel()}
    >
      <View />
    </SidePanel>
  );
}
