/*
 * Builds the settings section for theme, language, TV mode, notifications and graphics engine. The
 * rows hold no state of their own: they show what `themeService` has and hand changes to
 * `themeSettingsController`, while TV mode opens a dialog.
 */
import { find } from "../../../services/registry.ts";
import {
  type AppLocale,
  DropDown,
  pick,
  SettingsActionRow,
  SettingsControlRow,
  SettingsSection,
  SettingsSwitchRow,
  TvIcon,
} from "../../../ui_kit/index.ts";
import { chooseUiMode } from "../choose_ui_mode.tsx";
import { GraphicsEngineTile } from "./graphics_engine_tile.tsx";
import { NotificationsRow } from "./notifications_row.tsx";
import { ThemeSwatchStrip } from "./theme_swatch_strip.tsx";

export function AppearanceSection() {
  return (
    <SettingsSection title={pick("Tema y color", "Theme and color")}>
      <ThemeSwatchStrip />
      <DarkThemeRow />
      <LanguageRow />
      <SettingsActionRow icon={TvIcon} title={pick("Modo TV", "TV mode")} onTap={() => void chooseUiMode()} />
      <NotificationsRow />
      <GraphicsEngineTile />
    </SettingsSection>
  );
}

/**
 * Passes `isDark` alone, so this row says nothing about the chosen colour, which it doesn't know.
 */
function DarkThemeRow() {
  return (
    <SettingsSwitchRow
      title={pick("Tema oscuro", "Dark theme")}
      isOn={find("themeService").isDark.value}
      onChange={(isDark) => void find("themeSettingsController").applyTheme({ isDark })}
    />
  );
}

/**
 * With no locale set, the list shows English as selected; nothing is stored until the user picks a
 * language. One title serves both the row and the list's label.
 */
function LanguageRow() {
  const title = pick("Idioma", "Language");
  return (
    <SettingsControlRow title={title}>
      <DropDown<AppLocale>
        label={title}
        viewKey="language"
        options={[
          { value: "en", label: pick("Inglés", "English") },
          { value: "es", label: pick("Español", "Spanish") },
        ]}
        value={find("themeService").locale.value ?? "en"}
        onChange={(locale) => find("themeSettingsController").changeLanguage(locale)}
      />
    </SettingsControlRow>
  );
}
