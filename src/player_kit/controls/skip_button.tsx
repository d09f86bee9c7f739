/*
 * Draws an icon button for a skip of ten seconds, with the figure as separate text that screen
 * readers pass over because the button's label says it already. It doesn't seek: that is up to
 * `press`.
 */
import { Forward10Icon, pick, Replay10Icon } from "../../ui_kit/index.ts";
import { IconButton } from "./icon_button.tsx";
import "./skip_button.css";

interface SkipButtonProps {
  readonly direction: -1 | 1;
  readonly press: () => void;
  /**
   * The figure grows along with the icon: at 34 its font is 10.54 px.
   */
  readonly size?: number;
  readonly hidden?: boolean;
  readonly disabled?: boolean;
}

/** Ten seconds back or forward. */
export function SkipButton({ direction, press, size = 34, hidden, disabled }: SkipButtonProps) {
  const isBack = direction < 0;
  return (
    <span class="skip-button" hidden={hidden} data-disabled={disabled || undefined}>
      <IconButton
        icon={isBack ? Replay10Icon : Forward10Icon}
        size={size}
        label={isBack ? pick("10 s atrás", "Back 10 s") : pick("10 s adelante", "Forward 10 s")}
        disabled={disabled}
        press={press}
      />
      <b aria-hidden="true" style={{ fontSize: `${size * 0.31}px` }}>
        10
      </b>
    </span>
  );
}
