/*
 * Draws the checkbox for remembering the chosen tracks, with an info button that shows a hint for
 * four seconds. Whether it is checked is the caller's to hold; only the hint's visibility is kept
 * here.
 */
import { useSignal } from "@preact/signals";
import { useEffect } from "preact/hooks";
import { CheckOptionRow, InfoIcon, PillButton, pick } from "../../ui_kit/index.ts";

const hintMs = 4000;

export function RememberRow({ isOn, toggle }: { readonly isOn: boolean; readonly toggle: () => void }) {
  const hasHint = useSignal(false);
  useEffect(() => {
    if (!hasHint.value) return;
    const timer = setTimeout(() => {
      hasHint.value = false;
    }, hintMs);
    // Also runs when the row is removed, so no timer outlives it.
    return () => clearTimeout(timer);
  }, [hasHint.value]);
  const hint = pick(
    "Sólo se aplicarán si coinciden el nombre y el idioma.",
    "They will only apply when name and language match.",
  );
  return (
    <div class="remember-row">
      <CheckOptionRow
        isChecked={isOn}
        label={pick("Recordar en próximos episodios", "Remember for next episodes")}
        onTap={toggle}
      />
      <PillButton
        look="plain"
        icon={InfoIcon}
        name={hint}
        onTap={() => {
          // A second tap while the hint is visible changes nothing, so it doesn't start the four
          // seconds anew.
          hasHint.value = true;
        }}
      />
      {hasHint.value && (
        <span class="remember-row__hint" role="status">
          {hint}
        </span>
      )}
    </div>
  );
}
