/*
 * Draws a TV button as a FocusTile with an icon and a bold label, handing focus, key and tap
 * straight to the tile. It keeps no state, so what it shows follows from its props.
 */
import type { FocusNode, Icon } from "../../ui_kit/index.ts";
import { FocusTile, ProgressRing } from "../../ui_kit/index.ts";
import "./tv_action_button.css";

interface TvActionButtonProps {
  readonly label: string;
  readonly icon: Icon;
  readonly onTap: () => void;
  readonly focusNode?: FocusNode | null;
  /** Takes the focus when its page opens. */
  readonly autofocus?: boolean;
  /** The icon is solid: what the button switches is on. */
  readonly isOn?: boolean;
  /**
   * Puts a ring of the icon's size, 18, in its place. The label stays, and onTap remains attached.
   */
  readonly busy?: boolean;
  readonly viewKey: string;
}

export function TvActionButton(props: TvActionButtonProps) {
  const { label, icon: IconView, busy = false, isOn = false } = props;
  return (
    <FocusTile
      class="tv-action-button"
      width="auto"
      background="var(--color-surface-container-highest)"
      focusNode={props.focusNode}
      autofocus={props.autofocus}
      viewKey={props.viewKey}
      onTap={props.onTap}
    >
      {busy ? (
        <ProgressRing size={18} />
      ) : (
        <IconView size={18} fill={isOn ? "currentColor" : "none"} aria-hidden="true" />
      )}
      <strong>{label}</strong>
    </FocusTile>
  );
}
