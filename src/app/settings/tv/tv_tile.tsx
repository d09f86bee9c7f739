import type { ComponentChildren } from "preact";
import { FocusTile, type FocusTileProps, type Icon, RadioCheckedIcon, RadioIcon } from "../../../ui_kit/index.ts";
import "./tv_tile.css";

interface TvTileProps extends Pick<FocusTileProps, "onTap" | "role" | "selected" | "viewKey"> {
  readonly width: number;
  readonly height: number;
  /** Scale while focused. */
  readonly zoom: number;
  /** Default: as its role and state ask for. */
  readonly look?: "chosen" | "on" | "off" | "action" | "danger" | "empty";
  readonly children: ComponentChildren;
}

/** A tile of the TV settings. Its colours tell its state, its frame whether it has the focus. */
export function TvTile({ zoom, look, children, ...tile }: TvTileProps) {
  return (
    <FocusTile
      {...tile}
      class={`tv-tile tv-tile--${look ?? lookOf(tile)}`}
      focusZoom={zoom}
      background="var(--tv-tile-fill)"
    >
      {children}
    </FocusTile>
  );
}

function lookOf({ role, selected }: Pick<TvTileProps, "role" | "selected">) {
  if (!role) return "action";
  if (!selected) return "off";
  return role === "switch" ? "on" : "chosen";
}

interface TvRadioRowProps {
  readonly label: string;
  readonly isSelected: boolean;
}

/** The content of a tile for one of several values. */
export function TvRadioRow({ label, isSelected }: TvRadioRowProps) {
  return <TvTileContent icon={isSelected ? RadioCheckedIcon : RadioIcon} text={label} />;
}

interface TvTileContentProps {
  readonly icon: Icon;
  readonly text: string;
}

export function TvTileContent({ icon: IconView, text }: TvTileContentProps) {
  return (
    <>
      <IconView class="tv-tile__icon" size={18} aria-hidden="true" />
      <span class="tv-tile__text">{text}</span>
    </>
  );
}
