/*
 * Shows the error message where the film would be, with a way back through the controls and a
 * button that has the controller retry the current source. The texts come from the controller's
 * translations, except for the label of the back button.
 */
import { IconButton } from "../../player_kit/controls/icon_button.tsx";
import { BackIcon, ErrorIcon, pick } from "../../ui_kit/index.ts";
import { attempt } from "./controller_playback.ts";
import type { ControlsStateBase } from "./controls_state_base.ts";

interface PlaybackErrorProps {
  readonly controls: ControlsStateBase;
  readonly error: string;
}

/** In place of the film. */
export function PlaybackError({ controls, error }: PlaybackErrorProps) {
  const { controller } = controls;
  const { errorBuilder } = controller.configuration;
  const texts = controller.state.translations.value;
  // A configured builder replaces everything below, including the back and retry buttons and the
  // errorOverlay, so it must offer its own ways out.
  if (errorBuilder) return <div class="playback-error">{errorBuilder(error)}</div>;
  return (
    <div class="playback-error" role="alert">
      <IconButton
        class="playback-error__back"
        icon={BackIcon}
        label={pick("Volver", "Back")}
        press={() => controls.leave()}
      />
      <ErrorIcon size={42} aria-hidden="true" />
      <strong>{texts.playbackErrorText}</strong>
      <p>{error}</p>
      <button
        type="button"
        class="playback-error__retry"
        data-autofocus
        onClick={() => void attempt("play the source again", controller.retryCurrentSource())}
      >
        {texts.retryText}
      </button>
      {controller.controlsConfiguration.errorOverlay}
    </div>
  );
}
