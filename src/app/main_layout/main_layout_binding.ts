import { findOrNull, put, remove } from "../../services/registry.ts";
import { SettingsBinding } from "../settings/settings_binding.ts";
import { MainLayoutController } from "./main_layout_controller.ts";

export const MainLayoutBinding = {
  /** The answered function removes the layout's controller; those of the settings stay. */
  register(): () => void {
    SettingsBinding.register();
    const controller = put("mainLayoutController", new MainLayoutController());
    return () => {
      // The layout may have been opened anew before this one was gone.
      if (findOrNull("mainLayoutController") === controller) remove("mainLayoutController");
    };
  },
};
