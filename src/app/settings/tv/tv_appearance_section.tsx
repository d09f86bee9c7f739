/*
 * Gives the TV settings their look, dark theme and language controls. All three read the theme
 * service and send changes to the themeSettingsController, so a change redraws the tiles through
 * the signals. While no locale is set, English is shown as selected.
 */
import { find } from "../../../services/registry.ts";
import { type AppLocale, BrightnessIcon, DarkModeIcon, pick } from "../../../ui_kit/index.ts";
import { TvGroup, TvRadioGroup, TvSection, TvTileRow } from "./tv_group.tsx";
import { TvThemeStrip } from "./tv_theme_strip.tsx";
import { TvTile, TvTileContent } from "./tv_tile.tsx";

export function TvAppearanceSection() {
  return (
    <TvSection title={pick("Tema y apariencia", "Theme and appearance")}>
      <TvGroup title={`${pick("Esquema de color", "Color scheme")}:`}>
        <TvThemeStrip />
      </TvGroup>
      <TvTileRow>
        <DarkThemeTile />
      </TvTileRow>
      <TvRadioGroup<AppLocale>
        title={pick("Idioma", "Language")}
        tile={{ width: 180, height: 50, zoom: 1.04 }}
        options={[
          { value: "en", label: pick("Inglés", "English") },
          { value: "es", label: pick("Español", "Spanish") },
        ]}
        value={find("themeService").locale.value ?? "en"}
        onChange={(locale) => find("themeSettingsController").changeLanguage(locale)}
      />
    </TvSection>
  );
}

function DarkThemeTile() {
  // One reading decides the icon, the colours and the marker, and the tap asks for its opposite.
  // The tap passes no colour scheme, since only the brightness is to change.
  const isDark = find("themeService").isDark.value;
  return (
    <TvTile
      role="switch"
      selected={isDark}
      look={isDark ? "on" : "action"}
      width={320}
      height={50}
      zoom={1.03}
      onTap={() => void find("themeSettingsController").applyTheme({ isDark: !isDark })}
    >
      <TvTileContent icon={isDark ? DarkModeIcon : BrightnessIcon} text={pick("Tema oscuro", "Dark theme")} />
      <span class="tv-tile__marker">
        {pick("Activo: ", "Active: ")}
        {isDark ? pick("SÍ", "YES") : "NO"}
      </span>
    </TvTile>
  );
}
