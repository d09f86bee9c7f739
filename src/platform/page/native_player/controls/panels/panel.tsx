/*
 * Draws the one player panel that is open, looked up by name in a table of titles, views and
 * parents, and keeps keyboard focus in step with it. The header's buttons only tell `bars` what to
 * open or close; the changed name then brings a new render, and the layout effect moves focus into
 * the panel or back to where it was.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import { BackIcon, CloseIcon, pick } from "../../../../../ui_kit/index.ts";
import type { PanelName } from "../bars.ts";
import { IconButton } from "../icon_button.tsx";
import { usePlayer } from "../player_context.ts";
import { AudioPanel, QualityPanel, ScalePanel, SettingsPanel, SpeedPanel } from "./playback_panels.tsx";
import { SourcesPanel } from "./sources_panel.tsx";
import { SubtitleStylePanel, SubtitlesPanel, TranslationPanel } from "./subtitle_panels.tsx";

interface PanelPage {
  /**
   * A function, so that `pick` runs at each render and not once when the module loads.
   */
  readonly title: () => string;
  readonly view: () => preact.JSX.Element;
  readonly parent?: PanelName;
}

const pages: Readonly<Record<PanelName, PanelPage>> = {
  sources: { title: () => pick("Fuentes", "Sources"), view: SourcesPanel },
  subtitles: { title: () => pick("Subtítulos", "Subtitles"), view: SubtitlesPanel },
  subtitleStyle: {
    title: () => pick("Aspecto y sincronización", "Look and timing"),
    view: SubtitleStylePanel,
    parent: "subtitles",
  },
  translation: { title: () => pick("Traducir a", "Translate into"), view: TranslationPanel, parent: "subtitles" },
  audio: { title: () => "Audio", view: AudioPanel },
  settings: { title: () => pick("Ajustes", "Settings"), view: SettingsPanel },
  speed: { title: () => pick("Velocidad", "Playback speed"), view: SpeedPanel, parent: "settings" },
  quality: { title: () => pick("Calidad", "Quality"), view: QualityPanel, parent: "settings" },
  scale: { title: () => pick("Escala de video", "Video scaling"), view: ScalePanel, parent: "settings" },
};

/** At the side of a wide screen, at the bottom of a narrow one. */
export function Panel() {
  const { bars, playback } = usePlayer();
  const name = bars.panel.value;
  const panel = useRef<HTMLElement>(null);
  const opener = useRef<HTMLElement | null>(null);
  // Keeps the element that had focus before the first panel opened. Going from "settings" to
  // "speed" leaves it as it is, so closing "speed" returns focus to what was focused before
  // "settings".
  useLayoutEffect(() => {
    const element = panel.current;
    if (!element) {
      opener.current?.focus();
      opener.current = null;
      return;
    }
    const { ownerDocument } = element;
    if (!opener.current) {
      opener.current = ownerDocument.activeElement as HTMLElement | null;
      void playback.refreshTracks();
    }
    // Tried in order of preference. One joined selector would give the first match in document
    // order, which could be a button of the header.
    const first = ["[data-autofocus]", ".panel__body button", "button"]
      .map((place) => element.querySelector<HTMLElement>(place))
      .find(Boolean);
    first?.focus({ preventScroll: true });
    first?.scrollIntoView({ block: "center" });
    ownerDocument.documentElement.style.setProperty("--panel-height", `${element.offsetHeight}px`);
  }, [name]);
  // Comes after the hooks, which have to run in each render, and lets the effect see an empty ref
  // once the panel is closed.
  if (!name) return null;
  const { title, view: View, parent } = pages[name];
  return (
    <section ref={panel} class="panel" aria-label={title()}>
      <header class="panel__header">
        {parent && (
          <IconButton icon={BackIcon} size={20} label={pick("Volver", "Back")} press={() => bars.open(parent)} />
        )}
        <h2>{title()}</h2>
        <IconButton icon={CloseIcon} size={20} label={pick("Cerrar", "Close")} press={() => bars.closePanel()} />
      </header>
      <div class="panel__body">
        <View />
      </div>
    </section>
  );
}
