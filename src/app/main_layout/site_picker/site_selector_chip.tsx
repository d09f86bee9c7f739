/*
 * Shows the current site's alias on a button that opens the site picker, and nothing while no site
 * is selected. After a choice the alias changes a moment later than the selection, because it
 * comes from the current site, which the controller sets after a short delay.
 */
import { find } from "../../../services/registry.ts";
import { appName } from "../../../shared/app_name.ts";
import { ExpandIcon, PillButton } from "../../../ui_kit/index.ts";
import { tourKeyFor } from "../../tour/tour_targets.ts";

/** The catalogue site that shows; a tap offers the others. */
export function SiteSelectorChip() {
  const controller = find("mainLayoutController");
  const { currentSite } = find("appStateController");
  if (controller.selectedSiteIndex.value < 0) return null;
  return (
    <span class="site-selector-chip" data-tour={tourKeyFor("provider")}>
      <PillButton viewKey="site-selector" hasPopup onTap={() => void controller.openSitePicker()}>
        <AppLogo />
        <span class="site-selector-chip__alias">{currentSite.value?.alias}</span>
        <ExpandIcon size={18} aria-hidden="true" />
      </PillButton>
    </span>
  );
}

function AppLogo() {
  return <img class="app-logo" src="/assets/images/logo_v2.png" alt={appName} width={34} height={34} />;
}
