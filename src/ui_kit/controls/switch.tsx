/*
 * Draws a switch whose state belongs to the caller: a tap asks for the opposite of `isOn`, and the
 * mark changes once that comes back as a prop.
 */
import "./switch.css";

interface SwitchProps {
  readonly isOn: boolean;
  readonly onChange: (isOn: boolean) => void;
  readonly label: string;
  readonly disabled?: boolean;
}

export function Switch({ isOn, onChange, label, disabled }: SwitchProps) {
  return (
    <button
      type="button"
      class="switch"
      role="switch"
      aria-checked={isOn}
      aria-label={label}
      disabled={disabled}
      onClick={() => onChange(!isOn)}
    >
      <SwitchMark isOn={isOn} />
    </button>
  );
}

/** The look alone, for a row that is a switch as a whole. */
export function SwitchMark({ isOn }: { readonly isOn: boolean }) {
  // Leaves the attribute out when off, as false would be written as "false".
  return <span class="switch__mark" data-on={isOn || undefined} aria-hidden="true" />;
}
