/*
 * Puts the appearance, video, cache and help sections one under the other on a narrow page, with a
 * way back to the home tab in front of the title. It holds no state; each section finds its own
 * services.
 */
import { ToHomeTab } from "../../app_state/to_home_tab.tsx";
import { pick } from "../../ui_kit/index.ts";
import { NarrowPage } from "../narrow_page.tsx";
import { AppearanceSection } from "./sections/appearance_section.tsx";
import { CacheSection } from "./sections/cache_section.tsx";
import { HelpSection } from "./sections/help_section.tsx";
import { VideoSection } from "./sections/video_section.tsx";

/** The settings on phones, tablets and computers: a tab of the main layout. */
export function SettingsPage() {
  return (
    <NarrowPage title={pick("Configuración", "Settings")} leading={<ToHomeTab />}>
      <AppearanceSection />
      <VideoSection />
      <CacheSection />
      <HelpSection />
    </NarrowPage>
  );
}
