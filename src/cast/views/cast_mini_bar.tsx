/*
 * Renders a compact bar for a running cast session, with the media, the receiver, a play button, a
 * menu and the progress. It reads the controller's state and disappears without media or a
 * session. A tap on the picture or the texts calls onOpen, while the play button and the menu act
 * on the controller directly.
 */
import {
  CastConnectedIcon,
  LinkOffIcon,
  MenuButton,
  MoreIcon,
  ProgressLine,
  pick,
  StopIcon,
  WarningIcon,
} from "../../ui_kit/index.ts";
import { isSessionConnected } from "../models/cast_session_state.ts";
import type { UniversalCastController } from "../universal/universal_cast_controller.ts";
import { CastPicture } from "./cast_picture.tsx";
import { ignoreFailure } from "./ignore_failure.ts";
import { PlayPauseButton } from "./play_pause_button.tsx";
import "./cast_mini_bar.css";

interface CastMiniBarProps {
  readonly controller: UniversalCastController;
  /**
   * Called by the large button only. The other controls are its siblings, not its children, so
   * tapping them does not open anything else.
   */
  readonly onOpen: () => void;
}

/** What plays on the receiver; nothing when nothing does. */
export function CastMiniBar({ controller, onOpen }: CastMiniBarProps) {
  const state = controller.currentState.value;
  // The duration may be null or 0, and then the progress line is left out, which also avoids a
  // division by zero. At 30,000 of 120,000 ms its value is 0.25.
  const { media, device, duration, position } = state;
  if (!media || !isSessionConnected(state)) return null;
  // A session that passes the check above can still be reconnecting; the bar then stays, with a
  // warning icon and "Reconnecting to" before the name.
  const isConnected = state.connection === "connected";
  const receiver = isConnected
    ? (device?.name ?? pick("Receptor", "Receiver"))
    : `${pick("Reconectando con", "Reconnecting to")} ${device?.name ?? pick("el receptor", "the receiver")}…`;
  const StatusIcon = isConnected ? CastConnectedIcon : WarningIcon;
  return (
    <div class="cast-mini-bar" data-reconnecting={!isConnected || undefined}>
      <div class="cast-mini-bar__row">
        <button type="button" class="cast-mini-bar__open" onClick={onOpen}>
          <CastPicture media={media} iconSize={20} />
          <span class="cast-mini-bar__text">
            <span class="cast-mini-bar__title">{media.title.replaceAll("\n", " · ")}</span>
            <span class="cast-mini-bar__receiver">
              <StatusIcon size={14} aria-hidden="true" />
              <span>{receiver}</span>
            </span>
          </span>
        </button>
        <PlayPauseButton look="plain" controller={controller} />
        <MenuButton
          icon={MoreIcon}
          name={pick("Mostrar menú", "Show menu")}
          entries={() => [
            {
              label: pick("Desconectar este dispositivo", "Disconnect this device"),
              icon: LinkOffIcon,
              // Both menu entries send their command without waiting for it.
              run: () => ignoreFailure(controller.disconnectCast()),
            },
            {
              label: pick("Detener transmisión", "Stop casting"),
              icon: StopIcon,
              run: () => ignoreFailure(controller.stopCast()),
            },
          ]}
        />
      </div>
      {duration !== null && duration > 0 && (
        <ProgressLine value={position / duration} label={pick("Posición", "Position")} />
      )}
    </div>
  );
}
