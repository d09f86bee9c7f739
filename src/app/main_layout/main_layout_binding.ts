import { bindRouteAs } from "../../navigation/route_binding.tsx";
import { SettingsBinding } from "../settings/settings_binding.ts";
import { MainLayoutController } from "./main_layout_controller.ts";

/** The controllers of the settings stay when the layout is gone. */
export const MainLayoutBinding = bindRouteAs("mainLayoutController", () => {
  SettingsBinding.register();
  return new MainLayoutController();
});
