/*
 * Lists the playable options as buttons and marks the current one. The options, the current one
 * and the loading state are signals of the mediaOptionsController service, so the list is drawn
 * again when they change. A tap only reports the option; loading it is left to the caller.
 */
import type { InfoMedia } from "../../../content_engine/options/info_media.ts";
import { sourceDisplayLabel } from "../../../content_engine/options/option_facts.ts";
import { numberOfSameName } from "../../../player_kit/controls/panels/same_names.ts";
import { find } from "../../../services/registry.ts";
import { CheckCircleIcon, ProgressRing } from "../../../ui_kit/index.ts";
import "./source_list.css";

interface SourceListProps {
  readonly onPick: (option: InfoMedia) => void;
}

/** The ways to play the title. */
export function SourceList({ onPick }: SourceListProps) {
  const { options, currentOption, loading } = find("mediaOptionsController");
  const current = currentOption.value;
  // With no current option the list still appears while something loads.
  if (!current && !loading.value) return null;
  // Both the address and the label must agree, so options that share only one of them are told
  // apart.
  const isSelected = ({ urlOpt, label }: InfoMedia) => urlOpt === current?.urlOpt && label === current.label;
  // Only the first match is marked, even among duplicates. With no match this is -1: no row is
  // selected, and Math.max(0, -1) gives the focus to row 0. With a match at 3, row 3 gets both.
  const selected = options.value.findIndex(isSelected);
  const labels = options.value.map(sourceDisplayLabel);
  return (
    <ul class="source-list">
      {options.value.map((option, index) => (
        <li key={index}>
          <SourceRow
            label={labels[index]!}
            number={numberOfSameName(labels, index)}
            isSelected={index === selected}
            isLoading={index === selected && loading.value}
            isFirst={index === Math.max(0, selected)}
            onTap={() => onPick(option)}
          />
        </li>
      ))}
    </ul>
  );
}

interface SourceRowProps {
  readonly label: string;
  /**
   * Tells apart rows with the same label; null leaves it out.
   */
  readonly number: number | null;
  readonly isSelected: boolean;
  /**
   * The ring then stands in for the check mark, though the row stays pressed.
   */
  readonly isLoading: boolean;
  /** To have the focus when the list appears. */
  readonly isFirst: boolean;
  readonly onTap: () => void;
}

function SourceRow({ label, number, isSelected, isLoading, isFirst, onTap }: SourceRowProps) {
  return (
    <button
      type="button"
      class="source-row"
      aria-pressed={isSelected}
      data-autofocus={isFirst || undefined}
      onClick={onTap}
    >
      <span class="source-row__sign">
        {isSelected && !isLoading && <CheckCircleIcon size={22} aria-hidden="true" />}
      </span>
      <span class="source-row__label">{label}</span>
      {number !== null && <span class="source-row__number">{number}</span>}
      {isLoading && <ProgressRing size={22} />}
    </button>
  );
}
