import type { ComponentChildren, CSSProperties } from "preact";
import { type FocusNode, useFocusNode } from "../focus/focus_node.ts";
import { inputMode } from "../focus/input_mode.ts";
import { scrollIntoMiddle } from "../focus/scrolling.ts";
import { px } from "../pixels.ts";
import { isSelectKey } from "./select_key.ts";
import "./focus_tile.css";

export interface FocusTileProps {
  /** Default: as wide as its row. */
  readonly width?: number | string;
  readonly height?: number | string;
  /** Scale while focused; 0 or less: none. */
  readonly focusZoom?: number;
  /** A function is given whether the tile shows as focused. */
  readonly children?: ComponentChildren | ((focused: boolean) => ComponentChildren);
  /** Runs on a tap and on a key-down of Enter, Select or, on a TV, Tab. */
  readonly onTap?: () => void;
  readonly autofocus?: boolean;
  readonly focusNode?: FocusNode | null;
  readonly background?: string;
  /** Identifies the tile on its page, such as "tv-player-engine-auto". */
  readonly viewKey?: string;
  /** Its accessible name, when the child has no text. */
  readonly label?: string;
  /** "button" by default. */
  readonly role?: "button" | "radio" | "option" | "tab" | "menuitem" | "switch";
  readonly selected?: boolean;
  readonly disabled?: boolean;
  /** Keeps the controls inside the child out of the way of the arrow keys. */
  readonly skipInside?: boolean;
  readonly class?: string;
}

export function FocusTile(props: FocusTileProps) {
  const { children, onTap, role = "button", selected, disabled = false } = props;
  const node = useFocusNode(props.focusNode);
  const isFocused = typeof children === "function" && node.hasFocus.value && inputMode.value === "keys";

  const run = () => {
    if (!disabled) onTap?.();
  };
  const pressed = (event: KeyboardEvent) => {
    // With a keyboard it leads to the next control
    const further = document.documentElement.dataset.device === "tv" ? ["Tab"] : [];
    if (event.target !== event.currentTarget || !isSelectKey(event, further)) return;
    event.preventDefault();
    event.stopPropagation();
    if (!event.repeat) run();
  };
  const tapped = (event: MouseEvent) => {
    (event.currentTarget as HTMLElement).focus({ preventScroll: true });
    run();
  };

  const focused = (event: FocusEvent) => {
    // With keys, every control that gains the focus is brought there.
    if (inputMode.value === "pointer") scrollIntoMiddle(event.currentTarget as HTMLElement);
  };

  const style = {
    width: px(props.width ?? "100%"),
    height: props.height === undefined ? undefined : px(props.height),
    "--tile-zoom": props.focusZoom && props.focusZoom > 0 ? String(props.focusZoom) : "1",
    "--tile-background": props.background,
  } as CSSProperties;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it always has a role, which the caller chooses
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: as above
    <div
      ref={node.attach}
      class={`focus-tile ${props.class ?? ""}`}
      style={style}
      role={role}
      tabIndex={0}
      data-key={props.viewKey}
      data-autofocus={props.autofocus || undefined}
      data-focus-skip-inside={props.skipInside || undefined}
      aria-label={props.label}
      aria-disabled={disabled || undefined}
      aria-checked={role === "radio" || role === "switch" ? (selected ?? false) : undefined}
      aria-selected={role === "option" || role === "tab" ? (selected ?? false) : undefined}
      aria-pressed={role === "button" ? selected : undefined}
      onClick={tapped}
      onKeyDown={pressed}
      onFocus={focused}
    >
      {typeof children === "function" ? children(isFocused) : children}
    </div>
  );
}
