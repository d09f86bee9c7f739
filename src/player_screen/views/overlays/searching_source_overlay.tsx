/*
 * Draws the notice shown while a source is looked for: a ring, a status text, a progress text and,
 * if the caller allows it, a cancel button.
 */
import { BackIcon, ProgressRing, pick } from "../../../ui_kit/index.ts";
import { OverlayBackdrop, OverlayInfoChip } from "./overlay_backdrop.tsx";
import { OverlayPillButton } from "./overlay_buttons.tsx";

interface SearchingSourceOverlayProps {
  readonly statusText: string;
  readonly progressText: string;
  /** Null: there is nothing to go back to. */
  readonly onCancel: (() => void) | null;
}

/**
 * Without onCancel there is no button at all, and so nothing here asks for the focus. The heading
 * and the status text stand in a status region, so a screen reader can announce a changed text
 * without moving the focus.
 */
export function SearchingSourceOverlay({ statusText, progressText, onCancel }: SearchingSourceOverlayProps) {
  return (
    <OverlayBackdrop>
      <section class="source-overlay" data-late>
        <span class="source-overlay__ring">
          <ProgressRing size={58} />
        </span>
        <div role="status">
          <h1>{pick("Buscando una fuente disponible", "Looking for an available source")}</h1>
          <p class="source-overlay__state">{statusText}</p>
        </div>
        <OverlayInfoChip text={progressText} />
        {onCancel && (
          <div class="source-overlay__buttons">
            <OverlayPillButton icon={BackIcon} label={pick("Cancelar", "Cancel")} autofocus onTap={onCancel} />
          </div>
        )}
      </section>
    </OverlayBackdrop>
  );
}
