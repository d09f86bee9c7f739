/*
 * Draws a back button that switches to tab 0 directly, without a request to the navigator.
 */
import { find } from "../../services/registry.ts";
import { BackIcon, PillButton, pick } from "../../ui_kit/index.ts";

/** The back button of the other tabs. */
export function ToHomeTab() {
  return (
    <PillButton
      look="plain"
      icon={BackIcon}
      name={pick("Atrás", "Back")}
      viewKey="back"
      onTap={() => find("appStateController").changeTab(0)}
    />
  );
}
