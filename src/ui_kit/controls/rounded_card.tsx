/*
 * Draws a rounded frame around its content: a button when there is an action, otherwise a div that
 * gets neither the focus node nor the label.
 */
import type { ComponentChildren, CSSProperties } from "preact";
import { type FocusNode, useFocusNode } from "../focus/focus_node.ts";
import { px } from "../pixels.ts";
import "./rounded_card.css";

interface RoundedCardProps {
  readonly children: ComponentChildren;
  /** Default 9. */
  readonly radius?: number;
  readonly onTap?: () => void;
  readonly focusNode?: FocusNode | null;
  /** The accessible name, when the content has no text. */
  readonly label?: string;
  readonly viewKey?: string;
  readonly style?: CSSProperties;
}

/** Without an action it is a mere frame. */
export function RoundedCard({ children, radius = 9, onTap, focusNode, label, viewKey, style }: RoundedCardProps) {
  // Stays above the early return, because hooks must run in the same order even if `onTap` comes
  // or goes.
  const node = useFocusNode(focusNode);
  // The caller's style comes last, so its borderRadius wins over `radius`.
  const shape = { borderRadius: px(radius), ...style };
  if (!onTap) {
    return (
      <div class="rounded-card" data-key={viewKey} style={shape}>
        {children}
      </div>
    );
  }
  return (
    <button
      ref={node.attach}
      type="button"
      class="rounded-card"
      data-key={viewKey}
      aria-label={label}
      style={shape}
      onClick={onTap}
    >
      {children}
    </button>
  );
}
