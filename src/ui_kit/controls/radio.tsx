import type { ComponentChildren } from "preact";
import { RadioCheckedIcon, RadioIcon } from "../icons.ts";
import "./radio.css";

interface RadioOptionRowProps {
  readonly isChecked: boolean;
  readonly label: ComponentChildren;
  readonly detail?: ComponentChildren;
  readonly onTap: () => void;
  readonly viewKey?: string;
}

export function RadioOptionRow({ isChecked, label, detail, onTap, viewKey }: RadioOptionRowProps) {
  const IconView = isChecked ? RadioCheckedIcon : RadioIcon;
  return (
    // biome-ignore lint/a11y/useSemanticElements: arrow keys move between the rows, they don't choose
    <button
      type="button"
      class="radio-option-row"
      role="radio"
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
  readonly onChange: (value: T) => void;
}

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
