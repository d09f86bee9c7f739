import type { ComponentChildren } from "preact";
import { type Icon, WarningIcon } from "../../../ui_kit/index.ts";
import "./storage_figures.css";

interface StorageFiguresProps {
  readonly icon: Icon;
  readonly title: string;
  /** At the end of the title. */
  readonly note?: ComponentChildren;
  /** Labels and sizes; the last one is what counts. */
  readonly figures: readonly (readonly [label: string, size: string])[];
  readonly isLow: boolean;
  readonly warning: string | null;
}

/** A card with the room that there is for torrents. */
export function StorageFigures({ icon, title, note, figures, isLow, warning }: StorageFiguresProps) {
  const IconView = isLow ? WarningIcon : icon;
  return (
    <section class="storage-figures" aria-label={title} data-low={isLow || undefined}>
      <header class="storage-figures__head">
        <IconView class="storage-figures__icon" size={20} aria-hidden="true" />
        <h3>{title}</h3>
        {note && <span class="storage-figures__note">{note}</span>}
      </header>
      <dl class="storage-figures__list">
        {figures.map(([label, size]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{size}</dd>
          </div>
        ))}
      </dl>
      {warning && <p class="storage-figures__warning">{warning}</p>}
    </section>
  );
}
