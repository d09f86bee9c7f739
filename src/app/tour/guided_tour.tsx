import { effect } from "@preact/signals";
import { render } from "preact";
import { find, findOrNull, follow } from "../../services/registry.ts";
import { helpTopics } from "./help_topics.ts";
import { TourOverlay, type TourStep } from "./tour_overlay.tsx";
import { tourControl, tourTargets } from "./tour_targets.ts";

/** Takes the tour away; null while none shows. */
let removeTour: (() => void) | null = null;

/** Shows the main controls one after the other. Does nothing while a tour shows. */
export function startGuidedTour(): void {
  if (removeTour) return;
  const layout = findOrNull("mainLayoutController");
  if (layout) {
    layout.barHidden.value = false;
    if (find("appStateController").shellTabIndex.value !== 0) layout.goToTab(0);
  }
  requestAnimationFrame(() => requestAnimationFrame(showOverlay));
}

/** It isn't shown by itself again. */
function finishGuidedTour(): void {
  if (!removeTour) return;
  removeTour();
  void find("persistentBox").set("assistantTourSeen", true);
}

function showOverlay(): void {
  const steps = tourTargets.flatMap((target): TourStep[] => {
    const topic = helpTopics.find(({ tourTarget }) => tourTarget === target);
    return topic && tourControl(target) ? [{ topic, target }] : [];
  });
  if (removeTour || steps.length === 0) return;
  const overlay = document.body.appendChild(document.createElement("div"));
  render(<TourOverlay steps={steps} onEnd={finishGuidedTour} />, overlay);
  const { pages } = find("navigator");
  const page = pages.peek().at(-1);
  const stopWatching = effect(() => {
    // A page that was already on its way covers the controls; without the layout, there are none
    if (pages.value.at(-1) !== page || !follow("mainLayoutController")) removeTour?.();
  });
  removeTour = () => {
    stopWatching();
    render(null, overlay);
    overlay.remove();
    removeTour = null;
  };
}
