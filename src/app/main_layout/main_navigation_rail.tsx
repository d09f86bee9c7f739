/*
 * Draws the same destinations as the bottom bar, as a column that is never hidden. Reading the
 * tab's signal while rendering keeps the mark on the current button, and a tap goes to the layout
 * controller.
 */
import { find } from "../../services/registry.ts";
import { pick, useKeepClear } from "../../ui_kit/index.ts";
import { tourKeyFor } from "../tour/tour_targets.ts";
import { shellDestinations } from "./shell_destinations.ts";
import "./main_navigation_rail.css";

/** At the side of wide screens; the extended one has its texts beside the icons. */
export function MainNavigationRail({ isExtended }: { isExtended: boolean }) {
  const controller = find("mainLayoutController");
  const current = find("appStateController").shellTabIndex.value;
  // The text is rendered in both widths and names the button, so there is no aria-label as on the
  // bar. The data-key values equal the bar's, "destination-0" onwards.
  return (
    <nav
      ref={useKeepClear()}
      class="main-navigation-rail"
      data-extended={isExtended || undefined}
      aria-label={pick("Navegación", "Navigation")}
      data-focus-group="selected"
    >
      {shellDestinations.map(({ text, label, icon: IconView, tourTarget }, index) => (
        <button
          key={label}
          type="button"
          class="main-navigation-rail__item"
          aria-current={index === current ? "page" : undefined}
          data-key={`destination-${index}`}
          data-tour={tourTarget && tourKeyFor(tourTarget)}
          onClick={() => controller.goToTab(index)}
        >
          <span class="main-navigation-rail__icon">
            <IconView size={23} aria-hidden="true" />
          </span>
          <span class="main-navigation-rail__text">{text()}</span>
        </button>
      ))}
    </nav>
  );
}
