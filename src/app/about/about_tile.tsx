/*
 * Draws a row with an icon, a title, an optional subtitle and an end icon. The same content goes
 * into a plain button or, on a TV, into a `FocusTile`, so a change to the content shows in both.
 */
import { FocusTile, type Icon, NextIcon, OpenOutsideIcon } from "../../ui_kit/index.ts";
import "./about_tile.css";

export interface AboutTileProps {
  readonly icon: Icon;
  readonly title: string;
  readonly subtitle?: string | null;
  /** Whether it leads out of the application. */
  readonly isOutside?: boolean;
  readonly isTv: boolean;
  readonly autofocus?: boolean;
  readonly onTap: () => void;
}

/** A row that leads somewhere. */
export function AboutTile({ isTv, autofocus, onTap, ...content }: AboutTileProps) {
  // `autofocus` has no effect in this branch; only the TV tile receives it.
  if (!isTv) {
    return (
      <button type="button" class="about-tile" onClick={onTap}>
        <AboutTileContent {...content} />
      </button>
    );
  }
  return (
    <FocusTile height={68} class="about-tile" autofocus={autofocus} onTap={onTap}>
      <AboutTileContent {...content} />
    </FocusTile>
  );
}

/**
 * The tile spreads its remaining properties into the content, so a new one reaches it only when it
 * is also named here.
 */
type ContentProps = Pick<AboutTileProps, "icon" | "title" | "subtitle" | "isOutside">;

function AboutTileContent({ icon: IconView, title, subtitle, isOutside = false }: ContentProps) {
  // A tile that doesn't say where it leads counts as staying inside the application.
  const EndIcon = isOutside ? OpenOutsideIcon : NextIcon;
  return (
    <>
      <IconView class="about-tile__icon" size={22} aria-hidden="true" />
      <span class="about-tile__text">
        <span class="about-tile__title">{title}</span>
        {subtitle && <span class="about-tile__subtitle">{subtitle}</span>}
      </span>
      <EndIcon class="about-tile__end" size={20} aria-hidden="true" />
    </>
  );
}
