/*
 * Links the start to the update code: one function decides, the other shows the page. Both share
 * one `AppUpdater`, and the page's code is imported only when there is an update to show.
 */
import type { StartupSurroundings } from "../../content_engine/startup/content_engine_startup.ts";
import { find } from "../../services/registry.ts";
import { jsonMapOrEmpty } from "../../shared/json/json_in_text.ts";
import { AppUpdater } from "./app_updater.ts";
import { decideAppUpdate } from "./decide_app_update.ts";

/** The start's own step that looks for a newer version. */
export function updateCheck(): Pick<StartupSurroundings, "decideAppUpdate" | "showAppUpdate"> {
  const updater = new AppUpdater();
  // Read once, right away; later decisions await the same promise, which doesn't reject because
  // `readDeviceInfo` catches its own errors.
  const device = updater.readDeviceInfo();
  return {
    decideAppUpdate(configuration) {
      const storeEntry = jsonMapOrEmpty(jsonMapOrEmpty(configuration?.config?.updates).play);
      const known = {
        readDeviceInfo: () => device,
        fetchSignedEntry: (channel: string) => updater.fetchSignedEntry(channel),
      };
      const storeAddress = configuration?.remoteConfig.urlPlayStore ?? "";
      // Without a configuration this version counts as unusable, so an optional update becomes
      // forced.
      return decideAppUpdate(known, storeEntry, storeAddress, configuration !== null);
    },
    async showAppUpdate(decision, onPostpone) {
      const { AppUpdatePage } = await import("./app_update_page.tsx");
      const page = () => <AppUpdatePage decision={decision} updater={updater} onPostpone={onPostpone} />;
      void find("navigator").offAll(page);
    },
  };
}
