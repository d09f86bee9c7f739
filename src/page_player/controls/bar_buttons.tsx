/*
 * Buttons that the bars of the player are put together from. Each gets the shared controls state
 * and passes its press on to it or to the controller. Those whose look depends on a signal read it
 * while rendering, which draws them again when it changes.
 */
import { useSignal } from "@preact/signals";
import { useEffect, useState } from "preact/hooks";
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { volumeIcon } from "../../player_kit/controls/notices/level_indicator.tsx";
import {
  BackIcon,
  FullscreenExitIcon,
  FullscreenIcon,
  LockIcon,
  MinimiseIcon,
  MoreIcon,
  pick,
} from "../../ui_kit/index.ts";
import { showSettingsMenu } from "../menus/settings_menu.ts";
import { attempt } from "./controller_playback.ts";
import type { ControlsStateBase } from "./controls_state_base.ts";

interface BarButtonProps {
  readonly controls: ControlsStateBase;
}

export function LeadingButton({ controls }: BarButtonProps) {
  // Only null or undefined bring the usual button; anything else given here is drawn in its place
  // and has to see to leaving by itself.
  const { customLeading } = controls.controller.controlsConfiguration;
  return (
    customLeading ?? (
      <IconButton class="leave-button" icon={BackIcon} label={pick("Volver", "Back")} press={() => controls.leave()} />
    )
  );
}

/** Only where the film can be shown in a window of its own. */
export function PictureInPictureButton({ controls }: BarButtonProps) {
  const { controller } = controls;
  const { isFullScreen, initializedPosted } = controller.state;
  const isPossible = useSignal(false);
  // The answer may differ once the film is ready or full screen changes, so it is asked for again
  // on both. A failed question counts as no, which leaves the button out.
  useEffect(() => {
    let isWanted = true;
    controller
      .canEnterPictureInPicture()
      .catch(() => false)
      .then((can) => {
        // An answer to an earlier question, or one that comes after the button is gone, must not
        // overwrite the newer state.
        if (isWanted) isPossible.value = can;
      });
    return () => {
      isWanted = false;
    };
  }, [controller, isFullScreen.value, initializedPosted.value]);
  if (!isPossible.value) return null;
  return (
    <IconButton
      icon={MinimiseIcon}
      label={pick("Imagen en imagen", "Picture in picture")}
      press={() => void attempt("show the film in a window of its own", controller.enablePictureInPicture())}
    />
  );
}

export function MenuButton({ controls }: BarButtonProps) {
  // Made once for each mounted button, since the initialiser runs only on the first render. The
  // menu gets its signal, which is aborted when the button goes away.
  const [gone] = useState(() => new AbortController());
  useEffect(() => () => gone.abort(), []);
  return (
    <IconButton
      icon={MoreIcon}
      label={pick("Más opciones", "More options")}
      press={() => void showSettingsMenu(controls.controller, gone.signal)}
    />
  );
}

export function MuteButton({ controls }: BarButtonProps) {
  const isMuted = controls.isMuted.value;
  return (
    <IconButton
      icon={volumeIcon(isMuted ? 0 : 1)}
      label={isMuted ? pick("Activar sonido", "Unmute") : pick("Silenciar", "Mute")}
      press={() => controls.toggleMute()}
    />
  );
}

export function LockButton({ controls }: BarButtonProps) {
  // Locking takes this button away along with the other bars; the way back is the unlock button
  // that the controls layer draws instead.
  return (
    <IconButton
      class="lock-button"
      icon={LockIcon}
      label={pick("Bloquear controles", "Lock the controls")}
      press={() => controls.bars.lock(true)}
    />
  );
}

export function fullScreenIcon({ controller }: ControlsStateBase) {
  return controller.state.isFullScreen.value ? FullscreenExitIcon : FullscreenIcon;
}

/**
 * A function, so that the language is picked when it is drawn and not when the module loads.
 */
export const fullScreenLabel = () => pick("Pantalla completa", "Fullscreen");

export function FullScreenButton({ controls }: BarButtonProps) {
  return (
    <IconButton icon={fullScreenIcon(controls)} label={fullScreenLabel()} press={() => controls.toggleFullScreen()} />
  );
}
