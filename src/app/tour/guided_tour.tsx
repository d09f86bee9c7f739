import { render } from "preact";
import { find, findOrNull } from "../../services/registry.ts";
import { helpTopics } from "./help_topics.ts";
import { TourOverlay, type TourStep } from "./tour_overlay.tsx";
import { tourControl, tourTargets } from "./tour_targets.ts";

let overlay: HTMLElement | null = null;

/** Shows the main controls one after the other. Does nothing while a tour shows. */
export function startGuidedTour(): void {
  if (overlay) return;
  const layout = findOrNull("mainLayoutController");
  if (layout) {
    layout.barHidden.value = false;
    if (find("appStateController").shellTabIndex.value !== 0) layout.goToTab(0);
  }
  requestAnimationFrame(() => requestAnimationFrame(showOverlay));
}

/** It isn't shown by itself again. */
function finishGuidedTour(): void {
  if (!overlay) return;
  render(null, overlay);
  overlay.remove();
  overlay = null;
  void find("persistentBox").set("assistantTourSeen", true);
}

function showOverlay(): void {
  const steps = tourTargets.flatMap((target): TourStep[] => {
    const topic = helpTopics.find(({ tourTarget }) => tourTarget === target);
    return topic && tourControl(target) ? [{ topic, target }] : [];
  });
  if (overlay || steps.length === 0) return;
  overlay = document.body.appendChild(document.createElement("div"));
  render(<TourOverlay steps={steps} onEnd={finishGuidedTour} />, overlay);
}
