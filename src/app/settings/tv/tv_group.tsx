/*
 * Supplies the frame for TV settings: titled sections, groups inside them, and rows of tiles that
 * the remote control's focus can move through. TvRadioGroup combines these into a choice of one
 * value and leaves the state to its caller: it marks the option equal to `value` and reports a tap
 * through `onChange`.
 */
import type { ComponentChildren } from "preact";
import { useId } from "preact/hooks";
import { TvRadioRow, TvTile } from "./tv_tile.tsx";
import "./tv_group.css";

interface TvSectionProps {
  readonly title: string;
  readonly children: ComponentChildren;
}

export function TvSection({ title, children }: TvSectionProps) {
  // Ties the section to its heading for screen readers; a generated id stays unique with several
  // sections on one page.
  const id = useId();
  return (
    <section class="tv-section" aria-labelledby={id}>
      <h2 id={id} class="tv-section__title">
        {title}
      </h2>
      {children}
    </section>
  );
}

interface TvGroupProps {
  readonly title?: string;
  readonly note?: string;
  readonly children: ComponentChildren;
}

export function TvGroup({ title, note, children }: TvGroupProps) {
  return (
    <div class="tv-group">
      {title && <h3 class="tv-group__title">{title}</h3>}
      {note && <p class="tv-group__note">{note}</p>}
      {children}
    </div>
  );
}

/** Tiles beside each other. As wide as the page, so that arrow keys never pass it by. */
export function TvTileRow({ children }: { readonly children: ComponentChildren }) {
  // These tiles are separate actions, so the row asks for the nearest one to get the focus. A
  // radio group uses "selected" instead.
  return (
    <div class="tv-group__tiles" data-focus-group="nearest">
      {children}
    </div>
  );
}

interface TvRadioGroupProps<T> extends Omit<TvGroupProps, "children"> {
  /**
   * Required here though optional in a group, because it also names the radio group for screen
   * readers.
   */
  readonly title: string;
  /** Measures of one tile, and its scale while focused. */
  readonly tile: { readonly width: number; readonly height: number; readonly zoom: number };
  /**
   * The value doubles as the tile's key, so values must be unique within a group. They are
   * compared with ===.
   */
  readonly options: readonly { readonly value: T; readonly label: string; readonly viewKey?: string }[];
  readonly value: T;
  readonly onChange: (value: T) => void;
}

/** One tile for each value. */
export function TvRadioGroup<T extends string | number>(props: TvRadioGroupProps<T>) {
  const { title, note, tile, options, value, onChange } = props;
  return (
    <TvGroup title={title} note={note}>
      <div class="tv-group__tiles" role="radiogroup" aria-label={title} data-focus-group="selected">
        {options.map((option) => (
          <TvTile
            key={option.value}
            viewKey={option.viewKey}
            role="radio"
            selected={option.value === value}
            {...tile}
            onTap={() => onChange(option.value)}
          >
            <TvRadioRow label={option.label} isSelected={option.value === value} />
          </TvTile>
        ))}
      </div>
    </TvGroup>
  );
}
