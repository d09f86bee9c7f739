/*
 * Draws one button with two looks. When ready it shows a play icon and passes taps on; otherwise a
 * progress ring takes the icon's place while the label stays.
 */
import { PlayIcon, ProgressRing } from "../../ui_kit/index.ts";
import "./details_primary_action.css";

interface DetailsPrimaryActionProps {
  /** Otherwise it takes no taps and shows that something is under way. */
  readonly ready: boolean;
  readonly label: string;
  readonly onTap: () => void;
}

/**
 * The button is marked aria-disabled, not disabled, so it can still hold the focus; that is why
 * the handler itself has to go while not ready.
 */
export function DetailsPrimaryAction({ ready, label, onTap }: DetailsPrimaryActionProps) {
  return (
    <button
      type="button"
      class="details-primary-action"
      aria-disabled={!ready || undefined}
      aria-busy={!ready || undefined}
      onClick={ready ? onTap : undefined}
    >
      {ready ? (
        <PlayIcon size={22} data-key="details-play" aria-hidden="true" />
      ) : (
        <span data-key="details-loading">
          <ProgressRing size={18} />
        </span>
      )}
      <span class="details-primary-action__label">{label}</span>
    </button>
  );
}
