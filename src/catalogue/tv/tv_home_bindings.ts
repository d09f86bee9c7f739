import { SettingsBinding } from "../../app/settings/settings_binding.ts";
import { findOrNull, putLazy, remove } from "../../services/registry.ts";
import { TvHomeController } from "./tv_home_controller.ts";

/** What the TV layout's pages need. */
export const TvHomeBindings = {
  /** The answered function removes the home page's controller; those of the settings stay. */
  register(): () => void {
    SettingsBinding.register();
    remove("tvHomeController");
    let own: TvHomeController | null = null;
    putLazy("tvHomeController", () => {
      own = new TvHomeController();
      return own;
    });
    return () => {
      // The layout may have been opened anew before this one was gone.
      if (findOrNull("tvHomeController") === own) remove("tvHomeController");
    };
  },
};
