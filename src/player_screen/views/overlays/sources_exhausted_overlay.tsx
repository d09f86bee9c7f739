/*
 * Draws the notice for a video that can't be played, with the reason and the ways on: retry all,
 * pick a source, or go back. Retrying holds the autofocus, so it is the button that keys reach
 * first.
 */
import { BackIcon, ErrorIcon, pick, SourceIcon } from "../../../ui_kit/index.ts";
import { playbackTexts } from "../../playback/failure_texts.ts";
import { OverlayBackdrop } from "./overlay_backdrop.tsx";
import { OverlayPillButton, RetryAllButton } from "./overlay_buttons.tsx";

interface SourcesExhaustedOverlayProps {
  /** Null: every source was tried. */
  readonly message: string | null;
  readonly onRetryAll: () => void;
  /** Null: there are none to choose from. */
  readonly onPickSource: (() => void) | null;
  readonly onBack: () => void;
}

export function SourcesExhaustedOverlay(props: SourcesExhaustedOverlayProps) {
  // The message is trimmed before it is tested, so null, an empty text and one of blanks alike
  // give way to the general text from playbackTexts. Without onPickSource the source button is
  // left out, while retrying and going back stay.
  const { message, onRetryAll, onPickSource, onBack } = props;
  return (
    <OverlayBackdrop>
      <section class="source-overlay">
        <span class="source-overlay__error">
          <ErrorIcon size={38} aria-hidden="true" />
        </span>
        <div role="alert">
          <h1>{pick("No se puede reproducir el video", "Video can't be played")}</h1>
          <p class="source-overlay__reason">{message?.trim() || playbackTexts.exhausted()}</p>
        </div>
        <RetryAllButton onTap={onRetryAll} />
        <div class="source-overlay__buttons">
          {onPickSource && (
            <OverlayPillButton icon={SourceIcon} label={pick("Fuente", "Source")} onTap={onPickSource} />
          )}
          <OverlayPillButton icon={BackIcon} label={pick("Volver", "Back")} onTap={onBack} />
        </div>
      </section>
    </OverlayBackdrop>
  );
}
