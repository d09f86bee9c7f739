export { CacheCleanupController, type ClearableList, requestFavHistCounts } from "./cache_cleanup_controller.ts";
export { SettingsBinding } from "./settings_binding.ts";
export { SettingsPage } from "./settings_page.tsx";
export { ThemeSettingsController } from "./theme_settings_controller.ts";
export { TvSettingsPage } from "./tv/tv_settings_page.tsx";
