/*
 * Opens the sheet with the cast controls, at most one at a time, and closes it when the receiver
 * is no longer connected.
 */
import { effect } from "@preact/signals";
import { isSessionConnected } from "../../cast/models/cast_session_state.ts";
import { CastControlPanel } from "../../cast/views/cast_control_panel.tsx";
import { find } from "../../services/registry.ts";
import { type OverlayHandle, pick, showBottomSheet } from "../../ui_kit/index.ts";
import { CastSourceList } from "./cast_source_list.tsx";

/**
 * Keeps its handle after closing, so `isOpen` decides, not null.
 */
let openSheet: OverlayHandle<void> | null = null;

/** Ends with the session. */
export function showCastControls(): void {
  if (openSheet?.isOpen) return;
  const session = find("castSessionController");
  const receivers = find("universalCastController");
  const sheet = showBottomSheet({
    label: pick("Controles de la transmisión", "Cast controls"),
    maxWidth: 560,
    scrollsInside: true,
    bottomInset: () => session.castBarsBottomInset(),
    barrierColor: "rgb(0 0 0 / 0.62)",
    content: () => (
      <CastControlPanel
        controller={receivers}
        sourcesView={session.sources.value ? () => <CastSourceList session={session} /> : undefined}
      />
    ),
  });
  openSheet = sheet;
  // Runs once right away, then on each state change, so a session that is already over closes the
  // sheet at once.
  const stop = effect(() => {
    if (!isSessionConnected(receivers.currentState.value)) sheet.close();
  });
  // Ends the subscription however the sheet was closed.
  void sheet.result.then(stop);
}
