/*
 * Draws a list of buttons from plain descriptions, marking the chosen line and the ones that lead
 * on. Pressing a button runs its own `choose`; the list keeps no state.
 */
import { CheckIcon, NextIcon } from "../../../ui_kit/index.ts";

export interface Choice {
  readonly label: string;
  readonly detail?: string | null;
  readonly isChosen?: boolean;
  /** Leads to another panel. */
  readonly leadsOn?: boolean;
  readonly choose: () => void;
}

export function Choices({ choices }: { readonly choices: readonly Choice[] }) {
  // `findIndex` gives -1 when nothing is chosen, which `Math.max` turns into 0, so the first line
  // takes the focus. With the third line chosen it is 2.
  const focused = Math.max(
    0,
    choices.findIndex(({ isChosen }) => isChosen),
  );
  return (
    <ul class="choices">
      {choices.map(({ label, detail, isChosen, leadsOn, choose }, place) => (
        <li key={`${place} ${label}`}>
          <button
            type="button"
            class="choice"
            aria-pressed={leadsOn ? undefined : (isChosen ?? false)}
            data-autofocus={place === focused || undefined}
            onClick={choose}
          >
            <span class="choice__label">{label}</span>
            {detail && <span class="choice__detail">{detail}</span>}
            {isChosen && <CheckIcon size={20} aria-hidden="true" />}
            {leadsOn && <NextIcon size={18} aria-hidden="true" />}
          </button>
        </li>
      ))}
    </ul>
  );
}
