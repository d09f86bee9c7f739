import type { ComponentChildren } from "preact";
import { type FocusNode, useFocusNode } from "../focus/focus_node.ts";
import type { Icon } from "../icons.ts";
import { ProgressRing } from "./progress.tsx";
import "./pill_button.css";

export interface PillButtonProps {
  readonly icon?: Icon;
  readonly label?: string;
  /** Any row, in place of icon and label. */
  readonly children?: ComponentChildren;
  readonly onTap?: (event: MouseEvent) => void;
  /** "tonal" by default; "filled" for the one main action, "plain" for those that stand back. */
  readonly look?: "filled" | "tonal" | "outlined" | "plain" | "danger";
  readonly small?: boolean;
  readonly disabled?: boolean;
  /** Shows a progress ring in place of the icon and takes no taps. */
  readonly busy?: boolean;
  /** On or off, for a button that switches something. */
  readonly pressed?: boolean;
  /** The accessible name, when there is no label. */
  readonly name?: string;
  /** Identifies the button on its page, such as "details_fav_button". */
  readonly viewKey?: string;
  /** It opens a menu. */
  readonly hasPopup?: boolean;
  readonly focusNode?: FocusNode | null;
  readonly autofocus?: boolean;
  readonly class?: string;
}

export function PillButton(props: PillButtonProps) {
  const { icon: IconView, label, children, look = "tonal", busy = false } = props;
  const node = useFocusNode(props.focusNode);
  const isRound = !label && !children;
  return (
    <button
      ref={node.attach}
      type="button"
      class={`pill-button pill-button--${look} ${isRound ? "pill-button--round" : ""} ${props.small ? "pill-button--small" : ""} ${props.class ?? ""}`}
      disabled={props.disabled}
      aria-disabled={busy || undefined}
      aria-busy={busy || undefined}
      aria-label={props.name}
      aria-pressed={props.pressed}
      aria-haspopup={props.hasPopup ? "menu" : undefined}
      data-tooltip={isRound ? props.name : undefined}
      data-key={props.viewKey}
      data-autofocus={props.autofocus || undefined}
      onClick={(event) => {
        if (!busy) props.onTap?.(event as unknown as MouseEvent);
      }}
    >
      {busy ? <ProgressRing size={20} /> : IconView && <IconView size={20} aria-hidden="true" />}
      {children ?? (label && <span class="pill-button__label">{label}</span>)}
    </button>
  );
}
