/*
 * Draws the card that asks for a review, with one button to decline and one to rate. It holds no
 * state: taps go to the two callbacks, and whoever renders it decides when it appears and
 * disappears.
 */
import { type FocusNode, PillButton, pick, StarIcon } from "../../ui_kit/index.ts";
import "./rate_app_dialog.css";

interface RateAppDialogProps {
  /** Of the button that rates. */
  readonly focusNode: FocusNode;
  readonly onRate: () => void;
  readonly onDismiss: () => void;
}

/**
 * The host looks for the class "rate-app-card" around the rate button to tell whether focus is
 * inside the card, so that class has to stay on an element that encloses both buttons.
 */
export function RateAppDialog({ focusNode, onRate, onDismiss }: RateAppDialogProps) {
  return (
    <section class="rate-app-card" data-key="rate-app-card" aria-labelledby="rate-app-title" data-focus-group="nearest">
      <span class="rate-app-card__star">
        <StarIcon size={24} fill="currentColor" aria-hidden="true" />
      </span>
      <div class="rate-app-card__text">
        <h2 id="rate-app-title">{pick("¿Te está gustando la app?", "Enjoying the app?")}</h2>
        <p>
          {pick(
            "Si tienes un momento, déjanos una reseña en Google Play. Nos ayuda mucho.",
            "If you have a moment, leave us a review on Google Play. It helps a lot.",
          )}
        </p>
      </div>
      <div class="rate-app-card__actions">
        <PillButton small look="plain" label={pick("Ahora no", "Not now")} onTap={onDismiss} />
        <PillButton small look="filled" label={pick("Calificar", "Rate")} onTap={onRate} focusNode={focusNode} />
      </div>
    </section>
  );
}
