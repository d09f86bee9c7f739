/*
 * Draws a button that shows only an icon. The icon is hidden from screen readers, so `label` has
 * to name the action; it is also the tooltip. `class` adds to the base class.
 */
import type { Icon } from "../../ui_kit/index.ts";
import "./icon_button.css";

interface IconButtonProps {
  readonly icon: Icon;
  readonly label: string;
  readonly press: () => void;
  readonly size?: number;
  readonly disabled?: boolean;
  readonly class?: string;
}

export function IconButton({ icon: Glyph, label, press, size = 24, disabled, class: more = "" }: IconButtonProps) {
  return (
    <button
      type="button"
      class={`icon-button ${more}`}
      aria-label={label}
      title={label}
      disabled={disabled}
      onClick={press}
    >
      <Glyph size={size} aria-hidden="true" />
    </button>
  );
}
