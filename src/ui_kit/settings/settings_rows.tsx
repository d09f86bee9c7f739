/*
 * Draws the kinds of row a settings page is made of: a switch, a line to tap, a choice among
 * options, and a title beside a control of the caller's own. The rows keep no state: each shows
 * the values it is given and hands a wish for change to its callback, so the parent has to pass
 * the new value back. The switch and action rows are one button as a whole, while the other two
 * are plain containers whose inner control takes the input.
 */
import type { ComponentChildren, RefObject } from "preact";
import { useId } from "preact/hooks";
import { RadioGroup } from "../controls/radio.tsx";
import { SwitchMark } from "../controls/switch.tsx";
import { type Icon, NextIcon } from "../icons.ts";
import "./settings_rows.css";

interface SettingsSwitchRowProps {
  readonly title: string;
  readonly subtitle?: string;
  /**
   * The row holds no copy of this: after a tap it looks the same until the parent passes the new
   * value.
   */
  readonly isOn: boolean;
  /** Given the opposite of `isOn`, and the row. */
  readonly onChange: (isOn: boolean, row: HTMLElement) => void;
  /** Takes the row's element. */
  readonly row?: RefObject<HTMLButtonElement | null>;
}

export function SettingsSwitchRow({ title, subtitle, isOn, onChange, row }: SettingsSwitchRowProps) {
  // Unique to each mounted row, so the references below find the right texts even where two rows
  // share a title.
  const id = useId();
  return (
    <button
      ref={row}
      type="button"
      class="settings-row"
      role="switch"
      aria-checked={isOn}
      aria-labelledby={`${id}-title`}
      aria-describedby={subtitle && `${id}-subtitle`}
      onClick={(event) => onChange(!isOn, event.currentTarget)}
    >
      <span class="settings-row__text">
        <span id={`${id}-title`} class="settings-row__title">
          {title}
        </span>
        {subtitle && (
          <span id={`${id}-subtitle`} class="settings-row__subtitle">
            {subtitle}
          </span>
        )}
      </span>
      <SwitchMark isOn={isOn} />
    </button>
  );
}

interface SettingsActionRowProps {
  readonly icon: Icon;
  readonly title: string;
  /** Without one the row only informs. */
  readonly onTap?: () => void;
}

/**
 * A row that only informs is marked with `aria-disabled` rather than `disabled`, so it can still
 * take the focus and be read out. With `onTap` given, `|| undefined` leaves the attribute out
 * instead of writing "false".
 */
export function SettingsActionRow({ icon: IconView, title, onTap }: SettingsActionRowProps) {
  return (
    <button type="button" class="settings-row" aria-disabled={!onTap || undefined} onClick={onTap}>
      <IconView class="settings-row__icon" size={22} aria-hidden="true" />
      <span class="settings-row__text settings-row__title">{title}</span>
      {onTap && <NextIcon class="settings-row__chevron" size={20} aria-hidden="true" />}
    </button>
  );
}

interface SettingsRadioRowProps<T> {
  readonly title: string;
  readonly description: string;
  /** A further line, such as the state in force. */
  readonly note?: string;
  readonly options: readonly { readonly value: T; readonly label: string }[];
  readonly value: T;
  readonly onChange: (value: T) => void;
}

/**
 * `T` follows from the options and the value, so `onChange` gets the same narrow type back and not
 * a bare string.
 */
export function SettingsRadioRow<T extends string | number>(props: SettingsRadioRowProps<T>) {
  return (
    <div class="settings-row settings-row--choices">
      <div class="settings-row__text">
        <span class="settings-row__title">{props.title}</span>
        <span class="settings-row__subtitle">{props.description}</span>
        {props.note && <span class="settings-row__note">{props.note}</span>}
      </div>
      <RadioGroup label={props.title} options={props.options} value={props.value} onChange={props.onChange} />
    </div>
  );
}

/** A title with a control of its own at the end. As a group it is as wide as the page: arrow keys find the control. */
export function SettingsControlRow({
  title,
  children,
}: {
  readonly title: string;
  readonly children: ComponentChildren;
}) {
  return (
    <div class="settings-row" data-focus-group="nearest">
      <span class="settings-row__text settings-row__title">{title}</span>
      {children}
    </div>
  );
}
