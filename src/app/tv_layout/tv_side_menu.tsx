/*
 * Draws the vertical menu of the TV layout: a tile for each destination and, after a spacer, one
 * for the display mode. It keeps no state of its own. A tap reports the tile's index through
 * `onChoose`, and the selection moves only when the parent renders again with a new `position`.
 */
import type { PageView } from "../../navigation/route_table.ts";
import { FocusTile, type Icon, pick, TvIcon } from "../../ui_kit/index.ts";
import "./tv_side_menu.css";

export interface TvDestination {
  /**
   * A function, so that the words are picked at each render and not once when the constant list is
   * built.
   */
  readonly text: () => string;
  readonly icon: Icon;
  readonly page: PageView;
  /** Whether choosing it leads the focus into the page. */
  readonly takesFocus: boolean;
}

interface TvSideMenuProps {
  readonly destinations: readonly TvDestination[];
  readonly position: number;
  readonly onChoose: (index: number) => void;
  readonly onChooseMode: () => void;
}

/** Icons only; the texts come out while the focus is in the menu. */
export function TvSideMenu({ destinations, position, onChoose, onChooseMode }: TvSideMenuProps) {
  return (
    <nav class="tv-side-menu" aria-label={pick("Menú", "Menu")} data-focus-group="selected">
      <div class="tv-side-menu__panel">
        <img class="tv-side-menu__logo" src="/assets/images/logo_v2.png" alt="" width={32} height={32} />
        <div class="tv-side-menu__pages" role="tablist" aria-orientation="vertical">
          {destinations.map(({ text, icon }, index) => (
            <MenuTile
              key={index}
              viewKey={`tv-menu-${index}`}
              icon={icon}
              text={text()}
              isCurrent={index === position}
              onTap={() => onChoose(index)}
            />
          ))}
        </div>
        <span class="tv-side-menu__space" />
        <MenuTile viewKey="tv-menu-mode" icon={TvIcon} text={pick("Modo TV", "TV mode")} onTap={onChooseMode} />
      </div>
    </nav>
  );
}

interface MenuTileProps {
  readonly icon: Icon;
  readonly text: string;
  readonly viewKey: string;
  /** Only for a tile that leads to a page. */
  readonly isCurrent?: boolean;
  readonly onTap: () => void;
}

/**
 * Leaving `isCurrent` out differs from passing false: undefined makes a plain button, while true
 * and false make a tab that is selected or not. The mode tile stands outside the tab list and so
 * passes nothing.
 */
function MenuTile({ icon: IconView, text, viewKey, isCurrent, onTap }: MenuTileProps) {
  return (
    <FocusTile
      class="tv-side-menu__tile"
      height={44}
      viewKey={viewKey}
      label={text}
      selected={isCurrent}
      role={isCurrent === undefined ? "button" : "tab"}
      onTap={onTap}
    >
      <IconView size={22} aria-hidden="true" />
      <span class="tv-side-menu__text">{text}</span>
    </FocusTile>
  );
}
