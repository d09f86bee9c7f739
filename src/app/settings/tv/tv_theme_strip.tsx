/*
 * Draws a tile for each look, with two of its colours and its name. As in the strip for other
 * devices, the position is what the controller is asked about and told to select, and the dark or
 * light swatch follows the theme service.
 */
import { find } from "../../../services/registry.ts";
import { pick, type Swatch } from "../../../ui_kit/index.ts";
import { TvTile } from "./tv_tile.tsx";
import "./tv_theme_strip.css";

export function TvThemeStrip() {
  const controller = find("themeSettingsController");
  const isDark = find("themeService").isDark.value;
  return (
    <div
      class="tv-theme-strip"
      role="radiogroup"
      aria-label={pick("Esquema de color", "Color scheme")}
      data-focus-group="selected"
    >
      {controller.displays.map(({ name, darkSwatch, lightSwatch }, position) => (
        <TvTile
          key={position}
          viewKey={`look-${position}`}
          role="radio"
          selected={controller.isThemeChoiceSelected(position)}
          width={140}
          height={55}
          zoom={1.05}
          onTap={() => void controller.selectThemeChoice(position)}
        >
          <Dots swatch={isDark ? darkSwatch : lightSwatch} />
          <span class="tv-theme-strip__name">{name}</span>
        </TvTile>
      ))}
    </div>
  );
}

/**
 * Hidden from screen readers, since the name beside it already labels the tile.
 */
function Dots({ swatch }: { readonly swatch: Swatch }) {
  return (
    <span class="tv-theme-strip__dots" aria-hidden="true">
      <span style={{ background: swatch.primary }} />
      <span style={{ background: swatch.secondary }} />
    </span>
  );
}
