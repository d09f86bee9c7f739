import { TvHomeController } from "../../catalogue/tv/tv_home_controller.ts";
import { bindRouteAs } from "../../navigation/route_binding.tsx";
import { SettingsBinding } from "../settings/settings_binding.ts";

/** The controllers of the settings stay when the layout is gone. */
export const TvHomeBindings = bindRouteAs("tvHomeController", () => {
  SettingsBinding.register();
  return new TvHomeController();
});
