/*
 * Draws a list of choices as buttons, each with an optional second button beside it for its extra
 * action. The two are siblings, so pressing the extra one doesn't also choose the line. Nothing is
 * remembered here: the caller says what is chosen and reacts to `choose`.
 */
import { CheckIcon, type Icon, NextIcon } from "../../../ui_kit/index.ts";
import { IconButton } from "../icon_button.tsx";

export interface Choice {
  readonly icon?: Icon;
  readonly label: string;
  readonly detail?: string | null;
  /** A short mark, such as the format of a file. */
  readonly badge?: string | null;
  /** Without it, it is no choice among several. */
  readonly isChosen?: boolean;
  /** Leads to another panel. */
  readonly leadsOn?: boolean;
  readonly choose: () => void;
  /** Something else that can be done with it. */
  readonly action?: { readonly icon: Icon; readonly label: string; readonly run: () => void };
}

export function Choices({ choices }: { readonly choices: readonly Choice[] }) {
  // `findIndex` gives -1 when nothing is chosen, which becomes 0, so the first line is marked for
  // the focus. With the third line chosen it is 2. The side panel looks for that mark when it
  // takes the focus.
  const focused = Math.max(
    0,
    choices.findIndex(({ isChosen }) => isChosen),
  );
  return (
    <ul class="choices">
      {choices.map(({ icon: Glyph, label, detail, badge, isChosen, leadsOn, choose, action }, place) => (
        <li key={`${place} ${label}`}>
          <button
            type="button"
            class="choice"
            aria-pressed={isChosen}
            data-autofocus={place === focused || undefined}
            onClick={choose}
          >
            {Glyph && <Glyph size={22} aria-hidden="true" />}
            <span class="choice__texts">
              <span class="choice__label">{label}</span>
              {detail && <span class="choice__detail">{detail}</span>}
            </span>
            {badge && <span class="choice__badge">{badge}</span>}
            {isChosen && <CheckIcon size={20} aria-hidden="true" />}
            {leadsOn && <NextIcon size={18} aria-hidden="true" />}
          </button>
          {action && <IconButton icon={action.icon} size={20} label={action.label} press={action.run} />}
        </li>
      ))}
    </ul>
  );
}
