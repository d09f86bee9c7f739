/*
 * Shows the translated word for a live stream, following changes of translation.
 */
import type { ControlsStateBase } from "./controls_state_base.ts";

export function LiveLabel({ controls }: { readonly controls: ControlsStateBase }) {
  return <strong class="live-label">{controls.controller.state.translations.value.liveText}</strong>;
}
