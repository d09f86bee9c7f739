/*
 * Toggles playback on the receiver; the mini bar and the control panel share it and choose its
 * look.
 */
import { PauseIcon, PillButton, type PillButtonProps, PlayIcon, pick } from "../../ui_kit/index.ts";
import type { UniversalCastController } from "../universal/universal_cast_controller.ts";
import { ignoreFailure } from "./ignore_failure.ts";

interface PlayPauseButtonProps extends Pick<PillButtonProps, "class" | "look" | "autofocus"> {
  readonly controller: UniversalCastController;
}

/** For what plays on the receiver. */
export function PlayPauseButton({ controller, ...rest }: PlayPauseButtonProps) {
  const { connection, playback } = controller.currentState.value;
  // Any other playback state offers to continue, so a tap then sends play. The icon, the name and
  // the command all follow this one value and cannot disagree.
  const isPlaying = playback === "playing";
  return (
    <PillButton
      {...rest}
      icon={isPlaying ? PauseIcon : PlayIcon}
      name={isPlaying ? pick("Pausar", "Pause") : pick("Continuar", "Continue")}
      disabled={connection !== "connected"}
      onTap={() => ignoreFailure(isPlaying ? controller.pause() : controller.play())}
    />
  );
}
