/*
 * Draws the remote control for a cast session: what plays, seeking, play and pause, volume, and
 * the two ways to end it. If the caller brings a view of sources, the controls share the panel
 * with it in two tabs. Everything is derived from the controller's current state, except for
 * short-lived local values that cover a drag or a pending seek. Commands go straight to the
 * controller, and their failures are swallowed here because the session's state reports them.
 */
import type { ComponentChildren } from "preact";
import { useEffect, useRef, useState } from "preact/hooks";
import { Slider } from "../../player_kit/controls/slider.tsx";
import { formatCueTime } from "../../player_kit/subtitles/cue_list/cue_text.ts";
import {
  CastConnectedIcon,
  Forward10Icon,
  LinkOffIcon,
  PillButton,
  type PillButtonProps,
  pick,
  Replay10Icon,
  StopIcon,
  TabBar,
  TabController,
  TabView,
  TuneIcon,
  VideoLibraryIcon,
  VolumeHighIcon,
  VolumeLowIcon,
  VolumeOffIcon,
  WarningIcon,
} from "../../ui_kit/index.ts";
import type { CastSessionState } from "../models/cast_session_state.ts";
import type { UniversalCastController } from "../universal/universal_cast_controller.ts";
import { CastPicture } from "./cast_picture.tsx";
import { ignoreFailure } from "./ignore_failure.ts";
import { PlayPauseButton } from "./play_pause_button.tsx";
import { rememberAskedVolume, shownVolume } from "./shown_volume.ts";
import "./cast_control_panel.css";

/**
 * Ten seconds in milliseconds. The button names, the icons and the "10" printed on the buttons
 * state the same amount separately, so they have to change with it.
 */
const skipMs = 10_000;

interface CastControlPanelProps {
  readonly controller: UniversalCastController;
  /** Other sources of what is cast; they get a tab of their own. */
  readonly sourcesView?: () => ComponentChildren;
}

export function CastControlPanel({ controller, sourcesView }: CastControlPanelProps) {
  // The initializer function makes one controller for the life of the panel. The hook stands
  // before the early return because hooks must run in the same order on each render.
  const [tabs] = useState(() => new TabController(2));
  if (!sourcesView) return <CastControls controller={controller} />;
  return (
    <div class="cast-panel">
      <TabBar
        controller={tabs}
        labels={[pick("Controles", "Controls"), pick("Fuentes", "Sources")]}
        icons={[TuneIcon, VideoLibraryIcon]}
      />
      <div class="cast-panel__pages">
        <TabView controller={tabs}>{[() => <CastControls controller={controller} />, sourcesView]}</TabView>
      </div>
    </div>
  );
}

function CastControls({ controller }: Pick<CastControlPanelProps, "controller">) {
  const state = controller.currentState.value;
  // Without a full connection the notice appears and seeking, volume and playback are disabled,
  // but Disconnect and Stop stay usable as ways out.
  const isConnected = state.connection === "connected";
  return (
    <div class="cast-controls">
      {!isConnected && (
        <p class="cast-controls__notice" role="status">
          <WarningIcon size={20} aria-hidden="true" />
          {pick(
            "Reconectando con el receptor. Los controles vuelven cuando responda.",
            "Reconnecting to the receiver. The controls return when it answers.",
          )}
        </p>
      )}
      <header class="cast-controls__media">
        <CastPicture media={state.media} iconSize={30} />
        <div>
          <h2 class="cast-controls__title">{state.media?.title || pick("Sin contenido", "No content")}</h2>
          <span class="cast-controls__receiver">
            <CastConnectedIcon size={16} aria-hidden="true" />
            <span>{state.device?.name ?? pick("Sin receptor", "No receiver")}</span>
          </span>
        </div>
      </header>
      <SeekControls controller={controller} state={state}>
        <PlayPauseButton class="cast-controls__play" look="filled" autofocus controller={controller} />
      </SeekControls>
      <VolumeControl controller={controller} state={state} />
      <footer class="cast-controls__ways-out">
        <PillButton
          icon={LinkOffIcon}
          label={pick("Desconectar", "Disconnect")}
          onTap={() => ignoreFailure(controller.disconnectCast())}
        />
        <PillButton
          icon={StopIcon}
          label={pick("Detener", "Stop")}
          onTap={() => ignoreFailure(controller.stopCast())}
        />
      </footer>
    </div>
  );
}

interface ControlProps {
  readonly controller: UniversalCastController;
  readonly state: CastSessionState;
}

function SeekControls({ controller, state, children }: ControlProps & { readonly children: ComponentChildren }) {
  /** Where the viewer drags to, or what the receiver was asked for. */
  const [target, setTarget] = useState<number | null>(null);
  // True from sending a seek until the controller's promise settles; meanwhile further seeks are
  // dropped, not queued.
  const [isSeeking, setSeeking] = useState(false);
  const isThere = useRef(true);
  useEffect(() => () => void (isThere.current = false), []);

  const duration = state.duration ?? 0;
  // At least 1, so that the slider keeps a real range from 0 to 1 when the duration is unknown or
  // zero.
  const max = Math.max(1, duration);
  // Keeps a time within the media. At 55,000 of 60,000 ms, a skip forward asks for 65,000 and gets
  // 60,000.
  const clamped = (ms: number) => Math.min(max, Math.max(0, ms));
  // The target goes before the reported position, so the thumb does not jump back while the viewer
  // drags or the receiver is still on its way.
  const position = clamped(target ?? state.position);
  // A duration of zero or null rules out seeking even if the session claims it can seek.
  const canSeek = state.connection === "connected" && state.canSeek && duration > 0 && !isSeeking;
  // Shows the wanted time at once, sends it rounded to whole milliseconds, then returns to the
  // reported position. The catch lets the last steps run after a failure too; without them the
  // controls would stay locked on the target. Slider changes are ignored in the meantime, so a
  // drag cannot move the target.
  const seek = async (ms: number) => {
    if (!canSeek) return;
    setSeeking(true);
    setTarget(clamped(ms));
    // The session's state tells of a failure
    await controller.seek(Math.round(clamped(ms))).catch(() => {});
    if (!isThere.current) return;
    setSeeking(false);
    setTarget(null);
  };
  // A control that is disabled for a moment would lose the focus
  const isDisabled = !canSeek && !isSeeking;
  // Counts from the position on display, which during a drag is the dragged one.
  const skip = (by: number) => void seek(position + by);
  return (
    <>
      <div
        class="cast-controls__seek"
        onKeyDownCapture={(event) => {
          // Runs in the capture phase, before the slider's own handlers. The slider's step is a
          // single millisecond, so the left and right arrows are turned into ten-second skips;
          // other keys pass through untouched.
          if (event.key !== "ArrowLeft" && event.key !== "ArrowRight") return;
          event.preventDefault();
          skip(event.key === "ArrowLeft" ? -skipMs : skipMs);
        }}
      >
        <Slider
          label={pick("Posición", "Position")}
          min={0}
          max={max}
          step={1}
          value={position}
          valueText={formatCueTime(position)}
          disabled={isDisabled}
          onChange={(ms) => !isSeeking && setTarget(ms)}
          onRelease={(ms) => void seek(ms)}
        />
        <span>{formatCueTime(position)}</span>
        <span>{state.duration === null ? "--:--" : formatCueTime(state.duration)}</span>
      </div>
      <div class="cast-controls__buttons" data-focus-group="nearest">
        <SkipButton
          icon={Replay10Icon}
          name={pick("Retroceder 10 s", "Back 10 s")}
          disabled={isDisabled}
          onTap={() => skip(-skipMs)}
        />
        {children}
        <SkipButton
          icon={Forward10Icon}
          name={pick("Adelantar 10 s", "Forward 10 s")}
          disabled={isDisabled}
          onTap={() => skip(skipMs)}
        />
      </div>
    </>
  );
}

/**
 * The printed "10" is hidden from screen readers because the button's name already says it. A
 * false disabled becomes undefined, which leaves the data attribute out entirely.
 */
function SkipButton(props: Pick<PillButtonProps, "icon" | "name" | "disabled" | "onTap">) {
  return (
    <span class="cast-controls__skip" data-disabled={props.disabled || undefined}>
      <PillButton look="plain" {...props} />
      <b aria-hidden="true">10</b>
    </span>
  );
}

function VolumeControl({ controller, state }: ControlProps) {
  // Null means that no drag is under way and the slider follows shownVolume.
  const [dragged, setDragged] = useState<number | null>(null);
  // The volume runs from 0 to 1, and a value outside is pulled back in; 0.35 is read out as "35
  // %".
  const volume = Math.min(1, Math.max(0, dragged ?? shownVolume(state)));
  // With no device the comparison yields false, so the slider is disabled rather than failing.
  const canSet = state.connection === "connected" && state.device?.capabilities.canSetVolume === true;
  return (
    <div class="cast-controls__volume">
      {volume <= 0 ? <VolumeOffIcon size={20} aria-hidden="true" /> : <VolumeLowIcon size={20} aria-hidden="true" />}
      <Slider
        label={pick("Volumen", "Volume")}
        min={0}
        max={1}
        step={0.05}
        value={volume}
        valueText={`${Math.round(volume * 100)} %`}
        disabled={!canSet}
        onChange={setDragged}
        onRelease={(wanted) => {
          // The wanted volume is recorded before the drag value is cleared, because from then on
          // the slider shows shownVolume(state) again. The receiver is told only on release, not
          // at each change during the drag.
          rememberAskedVolume(state, wanted);
          setDragged(null);
          ignoreFailure(controller.setVolume(wanted));
        }}
      />
      <VolumeHighIcon size={20} aria-hidden="true" />
    </div>
  );
}
