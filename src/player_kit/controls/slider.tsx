/*
 * Wraps a range input whose value is owned by the caller: input events go to `onChange`, change
 * events to `onRelease`, and the new value has to come back as `value`.
 */
import "./slider.css";

interface SliderProps {
  readonly label: string;
  readonly min: number;
  /**
   * Must differ from `min`, as the filled share is divided by their difference.
   */
  readonly max: number;
  readonly step: number;
  readonly value: number;
  /** Read out in place of the number. */
  readonly valueText?: string;
  readonly disabled?: boolean;
  readonly onChange: (value: number) => void;
  /** The viewer let go, or pressed a key. */
  readonly onRelease?: (value: number) => void;
}

export function Slider({ label, min, max, step, value, valueText, disabled, onChange, onRelease }: SliderProps) {
  // Also keeps the share within 0 to 1: 12 in a range of 0 to 10 is drawn as 10.
  const shown = Math.min(max, Math.max(min, value));
  return (
    <input
      type="range"
      class="slider"
      min={min}
      max={max}
      step={step}
      value={shown}
      disabled={disabled}
      style={{ "--share": (shown - min) / (max - min) }}
      aria-label={label}
      aria-valuetext={valueText}
      onInput={(event) => onChange(event.currentTarget.valueAsNumber)}
      onChange={(event) => onRelease?.(event.currentTarget.valueAsNumber)}
    />
  );
}
