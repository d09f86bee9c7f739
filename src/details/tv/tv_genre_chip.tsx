/*
 * Draws a genre as a tappable FocusTile whose width is worked out from the length of its label.
 */
import { FocusTile } from "../../ui_kit/index.ts";
import "./tv_genre_chip.css";

interface TvGenreChipProps {
  readonly label: string;
  readonly onTap: () => void;
  readonly viewKey: string;
}

export function TvGenreChip({ label, onTap, viewKey }: TvGenreChipProps) {
  // An estimate from the letter count: 10 letters give 144, 7 or fewer stay at 120, and 21 or more
  // stop at 250.
  const width = Math.min(250, Math.max(120, 10 * label.length + 44));
  return (
    <FocusTile
      class="tv-genre-chip"
      width={width}
      height={44}
      focusZoom={1.04}
      background="rgb(var(--rgb-on-surface) / 10%)"
      viewKey={viewKey}
      onTap={onTap}
    >
      <span class="tv-genre-chip__label">{label}</span>
    </FocusTile>
  );
}
