/*
 * Draws choices as buttons with a radio or checkbox role, and builds a group of radio rows from a
 * list of options. No row keeps a state of its own: a tap only calls back, and the mark changes
 * once the caller passes new props.
 */
import type { ComponentChildren } from "preact";
import { CheckBoxCheckedIcon, CheckBoxIcon, type Icon, RadioCheckedIcon, RadioIcon } from "../icons.ts";
import "./radio.css";

interface OptionRowProps {
  readonly isChecked: boolean;
  readonly label: ComponentChildren;
  readonly detail?: ComponentChildren;
  readonly onTap: () => void;
  readonly viewKey?: string;
}

/** One of several choices that exclude each other. */
export function RadioOptionRow(props: OptionRowProps) {
  return <OptionRow {...props} role="radio" icon={props.isChecked ? RadioCheckedIcon : RadioIcon} />;
}

/** A choice of its own. */
export function CheckOptionRow(props: OptionRowProps) {
  return <OptionRow {...props} role="checkbox" icon={props.isChecked ? CheckBoxCheckedIcon : CheckBoxIcon} />;
}

function OptionRow({
  role,
  icon: IconView,
  isChecked,
  label,
  detail,
  onTap,
  viewKey,
}: OptionRowProps & { readonly role: "radio" | "checkbox"; readonly icon: Icon }) {
  return (
    // biome-ignore lint/a11y/useAriaPropsSupportedByRole: both roles have the state
    <button
      type="button"
      class="radio-option-row"
      role={role}
      aria-checked={isChecked}
      data-key={viewKey}
      onClick={onTap}
    >
      <IconView size={22} aria-hidden="true" />
      <span class="radio-option-row__text">
        <span>{label}</span>
        {detail && <span class="radio-option-row__detail">{detail}</span>}
      </span>
    </button>
  );
}

interface RadioGroupProps<T> {
  readonly label: string;
  readonly options: readonly { readonly value: T; readonly label: string; readonly detail?: string }[];
  readonly value: T;
  /**
   * Also runs when the option that is already checked is tapped again.
   */
  readonly onChange: (value: T) => void;
}

/**
 * The values serve as keys, so they must be unique. The "selected" focus group lets arrow keys
 * that come in land on the checked row; when no option equals `value`, they go to the row focused
 * last, or else to the nearest.
 */
export function RadioGroup<T extends string | number>({ label, options, value, onChange }: RadioGroupProps<T>) {
  return (
    <div class="radio-group" role="radiogroup" aria-label={label} data-focus-group="selected">
      {options.map((option) => (
        <RadioOptionRow
          key={option.value}
          viewKey={String(option.value)}
          isChecked={option.value === value}
          label={option.label}
          detail={option.detail}
          onTap={() => onChange(option.value)}
        />
      ))}
    </div>
  );
}
