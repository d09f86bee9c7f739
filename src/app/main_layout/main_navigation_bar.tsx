/*
 * Draws one button per destination and marks the current tab; a tap goes through the layout
 * controller, which also brings a hidden bar back. For arrow keys a separate function moves the
 * focus from the home page to the selected button, and the page's exit guard calls it before
 * anything else.
 */
import type { CSSProperties } from "preact";
import { find } from "../../services/registry.ts";
import { inputMode, pick, useKeepClear } from "../../ui_kit/index.ts";
import { tourKeyFor } from "../tour/tour_targets.ts";
import { shellDestinations } from "./shell_destinations.ts";
import "./main_navigation_bar.css";

/** For arrow keys alone, to which the bar lies behind the whole home page. False when the focus isn't on that page. */
export function leadToNavigationBar(): boolean {
  if (inputMode.value !== "keys" || find("appStateController").shellTabIndex.value !== 0) return false;
  // Finds nothing where the rail stands in place of the bar, so back goes on as usual there.
  const selected = document.querySelector<HTMLElement>(".main-navigation-bar [aria-current]");
  // With the focus already on the bar this gives false, so a second back request reaches the
  // controller.
  if (!selected || !document.activeElement?.closest(".destination-pages")) return false;
  selected.focus();
  return true;
}

/** At the bottom of narrow screens. */
export function MainNavigationBar({ isHidden }: { isHidden: boolean }) {
  const controller = find("mainLayoutController");
  const current = find("appStateController").shellTabIndex.value;
  // The index goes to the stylesheet as --current. While hidden, the bar is inert and its buttons
  // can't take the focus.
  return (
    <nav
      ref={useKeepClear()}
      class="main-navigation-bar"
      style={{ "--current": current } as CSSProperties}
      data-hidden={isHidden || undefined}
      inert={isHidden}
      aria-label={pick("Navegación", "Navigation")}
      data-focus-group="selected"
    >
      <span class="main-navigation-bar__mark" aria-hidden="true" />
      {shellDestinations.map(({ label, text, icon: IconView, tourTarget }, index) => (
        <button
          key={label}
          type="button"
          class="main-navigation-bar__item"
          aria-label={text()}
          aria-current={index === current ? "page" : undefined}
          data-key={`destination-${index}`}
          data-tour={tourTarget && tourKeyFor(tourTarget)}
          onClick={() => controller.goToTab(index)}
        >
          <IconView size={23} aria-hidden="true" />
        </button>
      ))}
    </nav>
  );
}
