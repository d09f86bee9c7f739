/*
 * Opens a list of entries as an overlay and places it beside the control that was tapped.
 * `MenuButton` and `DropDown` are two ways into `showMenu`: one takes any entries, the other turns
 * options into entries of which the current one is selected. The menu is drawn first and then
 * measured, because its place depends on its own size.
 */
import type { CSSProperties } from "preact";
import { useLayoutEffect, useRef } from "preact/hooks";
import { PillButton, type PillButtonProps } from "../controls/pill_button.tsx";
import { CheckIcon, ExpandIcon, type Icon } from "../icons.ts";
import { px, zoomOf } from "../pixels.ts";
import { openOverlay } from "./overlay_stack.ts";
import "./menu.css";

export interface MenuEntry {
  /**
   * Also the key of the entry's button, so labels within one menu have to differ.
   */
  readonly label: string;
  readonly icon?: Icon;
  /** Set for entries of which one is chosen. */
  readonly isSelected?: boolean;
  readonly disabled?: boolean;
  /** A line sets it and those below it apart. */
  readonly startsGroup?: boolean;
  readonly run: () => void;
}

/** Below or above the control that it belongs to. */
export function showMenu(anchor: HTMLElement, label: string, entries: readonly MenuEntry[]): void {
  // `menu` is read only when an entry is chosen, by which time `openOverlay` has returned and the
  // constant is set.
  const menu = openOverlay<void>({
    kind: "menu",
    barrierColor: "transparent",
    view: () => <MenuView anchor={anchor} label={label} entries={entries} close={() => menu.close()} />,
  });
}

interface MenuViewProps {
  readonly anchor: HTMLElement;
  readonly label: string;
  readonly entries: readonly MenuEntry[];
  readonly close: () => void;
}

function MenuView({ anchor, label, entries, close }: MenuViewProps) {
  const menu = useRef<HTMLDivElement>(null);
  // A layout effect runs before the browser paints, so the menu isn't seen at a wrong place first.
  useLayoutEffect(() => place(menu.current!, anchor), [anchor]);
  return (
    <div ref={menu} class="menu" role="menu" aria-label={label} tabIndex={-1}>
      {entries.map(({ icon: IconView, isSelected, ...entry }) => (
        // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the state is there only with the role that has it
        <button
          key={entry.label}
          type="button"
          class="menu__entry"
          role={isSelected === undefined ? "menuitem" : "menuitemradio"}
          aria-checked={isSelected}
          data-autofocus={isSelected || undefined}
          data-starts-group={entry.startsGroup || undefined}
          disabled={entry.disabled}
          onClick={() => {
            // Closed first, so an entry that opens another overlay does so after its menu was told
            // to go.
            close();
            entry.run();
          }}
        >
          {IconView && <IconView size={20} aria-hidden="true" />}
          <span>{entry.label}</span>
          {isSelected && <CheckIcon class="menu__check" size={20} aria-hidden="true" />}
        </button>
      ))}
    </div>
  );
}

function place(menu: HTMLElement, anchor: HTMLElement): void {
  // The anchor's box and the window are in screen pixels, the menu's offsets in logical ones.
  // Sizes are multiplied by the zoom for comparing, and results divided by it for the style.
  const zoom = zoomOf(anchor);
  const box = anchor.getBoundingClientRect();
  const [width, height] = [menu.offsetWidth * zoom, menu.offsetHeight * zoom];
  const margin = 8 * zoom;
  const below = innerHeight - box.bottom;
  // Opens upwards only if there is too little room below and more above. With zoom 1, a window 800
  // high, an anchor from 700 to 740 and a menu 200 high, 60 < 216 and 700 > 60, so `top` becomes
  // 700 - 200 - 4 = 496.
  const opensUp = below < height + 2 * margin && box.top > below;
  // The outer `Math.max` wins: a menu wider than the window begins at the left margin and runs
  // over on the right.
  const left = Math.max(margin, Math.min(box.left, innerWidth - width - margin));
  const top = opensUp ? Math.max(margin, box.top - height - margin / 2) : box.bottom + margin / 2;
  const style: CSSProperties = {
    left: px(left / zoom),
    top: px(top / zoom),
    maxHeight: px(((opensUp ? box.top : below) - 2 * margin) / zoom),
    minWidth: px(Math.min(box.width / zoom, 320)),
    transformOrigin: opensUp ? "bottom left" : "top left",
  };
  Object.assign(menu.style, style);
}

interface MenuButtonProps extends Omit<PillButtonProps, "onTap"> {
  readonly entries: () => readonly MenuEntry[];
}

export function MenuButton({ entries, ...button }: MenuButtonProps) {
  // The entries are asked for at each tap, so they fit the state of that moment.
  const open = (event: MouseEvent) =>
    showMenu(event.currentTarget as HTMLElement, button.name ?? button.label ?? "", entries());
  // Props after the spread win: a caller can change the look, but not the tap or the popup mark.
  return <PillButton look="plain" {...button} hasPopup onTap={open} />;
}

interface DropDownProps<T> {
  readonly label: string;
  readonly options: readonly { readonly value: T; readonly label: string }[];
  readonly value: T;
  readonly onChange: (value: T) => void;
  readonly viewKey?: string;
}

export function DropDown<T>({ label, options, value, onChange, viewKey }: DropDownProps<T>) {
  // Options are compared by identity, so an object has to be the same instance; without a match
  // the label is empty.
  const current = options.find((option) => option.value === value)?.label ?? "";
  const entries = options.map((option) => ({
    label: option.label,
    isSelected: option.value === value,
    run: () => onChange(option.value),
  }));
  return (
    <PillButton
      class="drop-down"
      name={`${label}: ${current}`}
      hasPopup
      viewKey={viewKey}
      onTap={(event) => showMenu(event.currentTarget as HTMLElement, label, entries)}
    >
      <span class="pill-button__label">{current}</span>
      <ExpandIcon size={18} aria-hidden="true" />
    </PillButton>
  );
}
