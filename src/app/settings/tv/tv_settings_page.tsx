/*
 * Stacks the TV sections for appearance, video, maintenance and help under one title. It keeps no
 * state and passes nothing down, so the order here is simply the order on the screen.
 */
import { pick } from "../../../ui_kit/index.ts";
import { TvAppearanceSection } from "./tv_appearance_section.tsx";
import { TvHelpSection } from "./tv_help_section.tsx";
import { TvMaintenanceSection } from "./tv_maintenance_section.tsx";
import { TvVideoSection } from "./tv_video_section.tsx";
import "./tv_settings_page.css";

/** The settings for the remote control: every control is a tile. */
export function TvSettingsPage() {
  return (
    <div class="tv-settings-page">
      <h1 class="tv-settings-page__title">{pick("Configuración para TV", "TV settings")}</h1>
      <TvAppearanceSection />
      <TvVideoSection />
      <TvMaintenanceSection />
      <TvHelpSection />
    </div>
  );
}
