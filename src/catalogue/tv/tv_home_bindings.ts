import { SettingsBinding } from "../../app/settings/settings_binding.ts";

/** What the TV layout's pages need. */
export const TvHomeBindings = {
  /** The answered function removes nothing: the controllers of the settings stay. */
  register(): () => void {
    SettingsBinding.register();
    return () => {};
  },
};
