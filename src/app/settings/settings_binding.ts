import { putLazy } from "../../services/registry.ts";
import { CacheCleanupController } from "./cache_cleanup_controller.ts";
import { ThemeSettingsController } from "./theme_settings_controller.ts";

/** What both settings pages need. The main layouts register it before their own controllers. */
export const SettingsBinding = {
  register(): void {
    putLazy("themeSettingsController", () => new ThemeSettingsController());
    putLazy("cacheCleanupController", () => new CacheCleanupController());
  },
};
