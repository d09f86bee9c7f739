import { PauseIcon, PlayIcon, ProgressRing, pick, RestartIcon } from "../../ui_kit/index.ts";
import "./icon_button.css";
import "./play_pause_button.css";

interface PlayPauseButtonProps {
  readonly isPlaying: boolean;
  /** Playback has reached the end. */
  readonly isFinished: boolean;
  /** The picture is waited for. */
  readonly isLoading?: boolean;
  /** The first to have the focus. */
  readonly autofocus?: boolean;
  readonly press: () => void;
}

/** The largest button over a film. */
export function PlayPauseButton({ isPlaying, isFinished, isLoading, autofocus, press }: PlayPauseButtonProps) {
  const [Glyph, label] = isFinished
    ? [RestartIcon, pick("Ver de nuevo", "Watch again")]
    : isPlaying
      ? [PauseIcon, pick("Pausa", "Pause")]
      : [PlayIcon, pick("Reproducir", "Play")];
  return (
    <button
      type="button"
      class="icon-button icon-button--play"
      aria-label={label}
      title={label}
      data-autofocus={autofocus || undefined}
      onClick={press}
    >
      {isLoading ? <ProgressRing size={38} /> : <Glyph key={label} size={38} aria-hidden="true" />}
    </button>
  );
}
