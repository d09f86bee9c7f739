/*
 * Draws the lower bar of the player, with the time, the seek bar, the actions and the volume.
 * Everything comes from the player in the context, and the signals read while drawing have the bar
 * drawn again when they change. Some actions open a panel through the bars, others ask the player
 * for something. The bar also publishes its height as a style variable for what has to stand above
 * it.
 */
import { useLayoutEffect, useRef } from "preact/hooks";
import { formatDuration } from "../../player_kit/controls/format_duration.ts";
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { volumeIcon } from "../../player_kit/controls/notices/level_indicator.tsx";
import { SeekBar } from "../../player_kit/controls/seek/seek_bar.tsx";
import { shownPosition } from "../../player_kit/controls/seek/shown_position.ts";
import { Slider } from "../../player_kit/controls/slider.tsx";
import {
  AudioTrackIcon,
  FullscreenExitIcon,
  FullscreenIcon,
  type Icon,
  PlaylistIcon,
  pick,
  SettingsIcon,
  SourceIcon,
  SubtitlesIcon,
  VideoFileIcon,
} from "../../ui_kit/index.ts";
import { usePlayer } from "./player_context.ts";

export function BottomBar() {
  const player = usePlayer();
  const { bars, playback } = player;
  const bar = useRef<HTMLElement>(null);
  // Subtitles stand above it, however high it is
  useLayoutEffect(() => {
    // An observer also reports once when it begins to observe, so the first height needs no
    // measuring of its own.
    const observer = new ResizeObserver(() => {
      const height = bar.current!.offsetHeight;
      // Set through the document that the bar is in, so the variable reaches its neighbours even
      // if that isn't the document of the script.
      bar.current!.ownerDocument.documentElement.style.setProperty("--bottom-bar", `${height}px`);
    });
    observer.observe(bar.current!);
    // Without this the observer could still call after the bar is gone, when the ref is null.
    return () => observer.disconnect();
  }, []);
  // Without a launch the buttons for episodes, sources and files are left out.
  const launch = player.launch.value;
  const { durationMs } = playback;
  // While hidden or locked the bar is inert: it takes no focus or clicks, but stays in the page
  // and can still be measured.
  const isUsable = bars.areShown.value && !bars.isLocked.value;
  // A live film has neither times nor a seek bar. A duration of 0 counts as not known yet and
  // shows as "--:--".
  return (
    <footer ref={bar} class="bottom-bar" inert={!isUsable}>
      <div class="bottom-bar__time" hidden={player.hasFailed}>
        {!playback.isLive && <time>{formatDuration(shownPosition(player))}</time>}
        {playback.isLive ? <strong>{pick("EN DIRECTO", "LIVE")}</strong> : <SeekBar player={player} />}
        {!playback.isLive && <time>{durationMs > 0 ? formatDuration(durationMs) : "--:--"}</time>}
      </div>
      <nav class="bottom-bar__actions">
        {launch?.hasEpisodes && (
          <Action icon={PlaylistIcon} label={pick("Episodios", "Episodes")} press={() => player.ask("episodes")} />
        )}
        {launch?.hasSources && (
          <Action icon={SourceIcon} label={pick("Fuentes", "Sources")} press={() => bars.open("sources")} />
        )}
        {launch?.hasTorrentFiles && (
          <Action icon={VideoFileIcon} label={pick("Archivos", "Files")} press={() => player.ask("torrentFiles")} />
        )}
        <Action icon={SubtitlesIcon} label={pick("Subtítulos", "Subtitles")} press={() => bars.open("subtitles")} />
        <Action icon={AudioTrackIcon} label="Audio" press={() => bars.open("audio")} />
        <Action icon={SettingsIcon} label={pick("Ajustes", "Settings")} press={() => bars.open("settings")} />
        <span class="bottom-bar__space" />
        <Volume />
        {document.fullscreenEnabled && (
          <IconButton
            class="not-tv"
            icon={player.window.fullscreen.isOn.value ? FullscreenExitIcon : FullscreenIcon}
            label={pick("Pantalla completa", "Full screen")}
            press={() => void player.window.fullscreen.toggle()}
          />
        )}
      </nav>
    </footer>
  );
}

interface ActionProps {
  readonly icon: Icon;
  readonly label: string;
  readonly press: () => void;
}

/**
 * The icon gets a name with a capital, because JSX takes a lower-case tag for an HTML element.
 */
function Action({ icon: Glyph, label, press }: ActionProps) {
  return (
    <button type="button" class="action" onClick={press}>
      <Glyph size={22} aria-hidden="true" />
      <span>{label}</span>
    </button>
  );
}

/**
 * A component of its own, so that the volume signal is read here and dragging the slider doesn't
 * redraw the whole bar. The volume runs from 0 to 1 in 20 steps of 0.05.
 */
function Volume() {
  const { levels } = usePlayer();
  const volume = levels.volume.value;
  return (
    <span class="volume only-mouse">
      <IconButton icon={volumeIcon(volume)} label={pick("Silenciar", "Mute")} press={() => levels.toggleMute()} />
      <Slider
        label={pick("Volumen", "Volume")}
        min={0}
        max={1}
        step={0.05}
        value={volume}
        onChange={(next) => levels.set("volume", next)}
      />
    </span>
  );
}
