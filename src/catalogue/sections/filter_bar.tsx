/*
 * Draws a page's filter groups as one bar of pill buttons and reports the tapped filter, keeping
 * no choice of its own.
 */
import type { FilterGroup, FilterItem } from "../../shared/messages/index.ts";
import { PillButton } from "../../ui_kit/index.ts";
import "./filter_bar.css";

interface FilterBarProps {
  readonly groups: readonly FilterGroup[];
  /** One of all groups together. */
  readonly chosen: FilterItem | null;
  readonly onChoose: (filter: FilterItem) => void;
}

/**
 * Groups without filters are dropped before the rest are numbered, so `filter-0-0` belongs to the
 * first group that has any. The chosen pill is found by identity: `chosen` must be the very object
 * from `groups`, as an equal copy would leave every pill tonal.
 */
export function FilterBar({ groups, chosen, onChoose }: FilterBarProps) {
  return (
    <div class="filter-bar" data-focus-group="last">
      {groups
        .filter((group) => group.filters.length > 0)
        .map((group, index) => (
          // biome-ignore lint/a11y/useSemanticElements: a field set can't be laid out in a line
          <div key={index} class="filter-bar__group" role="group" aria-label={group.label ?? undefined}>
            {group.label && <span class="filter-bar__label">{group.label}</span>}
            {group.filters.map((filter, position) => (
              <PillButton
                key={position}
                small
                viewKey={`filter-${index}-${position}`}
                look={filter === chosen ? "filled" : "tonal"}
                pressed={filter === chosen}
                label={filter.label ?? filter.value ?? ""}
                onTap={() => onChoose(filter)}
              />
            ))}
          </div>
        ))}
    </div>
  );
}
