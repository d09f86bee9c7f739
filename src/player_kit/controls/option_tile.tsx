import type { Icon } from "../../ui_kit/index.ts";
import "./option_tile.css";

interface OptionTileProps {
  readonly icon: Icon;
  readonly label: string;
  readonly onTap: () => void;
  readonly selected?: boolean;
}

/** A pill over a film that leads to something to choose. */
export function OptionTile({ icon: Glyph, label, onTap, selected }: OptionTileProps) {
  return (
    <button type="button" class="option-tile action" data-selected={selected || undefined} onClick={onTap}>
      <Glyph size={18} aria-hidden="true" />
      {label}
    </button>
  );
}
