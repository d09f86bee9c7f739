import { find } from "../services/registry.ts";
import { BackButton } from "../ui_kit/index.ts";

/** The back button of the other tabs. */
export function ToHomeTab() {
  return <BackButton look="plain" onTap={() => find("appStateController").changeTab(0)} />;
}
