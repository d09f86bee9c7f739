import { computed, effect, signal, untracked } from "@preact/signals";
import { type LifecycleState, platform } from "../../platform/index.ts";
import type { TarvixController } from "../controller/tarvix_controller.ts";
import { attempt } from "../controls/controller_playback.ts";

const steps = [0, 0.01, 0.25, 0.5, 0.75, 1];

/**
 * Tells a player how much of it is in view, and whether the application is, until the answered function is called. In a
 * window of its own the film is always in view.
 */
export function followPresence(stage: Element, controller: TarvixController): () => void {
  const { lifecycle } = platform();
  const share = signal(1);
  const application = signal<LifecycleState>(lifecycle.state);
  const isFloating = computed(() => controller.displayValue.value.isPip);
  const observer = new IntersectionObserver(
    (entries) => {
      share.value = entries.at(-1)!.intersectionRatio;
    },
    { threshold: steps },
  );
  observer.observe(stage);
  const tell = (told: () => Promise<void>) => untracked(() => void attempt("follow the player's view", told()));
  const stops = [
    () => observer.disconnect(),
    lifecycle.onChange((next) => {
      application.value = next;
    }),
    effect(() => {
      const shown = isFloating.value ? 1 : share.value;
      tell(() => controller.onPlayerVisibilityChanged(shown));
    }),
    effect(() => {
      const state = isFloating.value ? "resumed" : application.value;
      tell(() => controller.onAppLifecycleChanged(state));
    }),
  ];
  return () => {
    for (const stop of stops) stop();
  };
}
