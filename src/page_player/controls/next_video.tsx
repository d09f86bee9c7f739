import type { TarvixController } from "../controller/tarvix_controller.ts";

/** Counts down to the next video, which a press opens at once. */
export function NextVideo({ controller }: { readonly controller: TarvixController }) {
  const seconds = controller.state.nextVideoCountdown.value;
  if (seconds === null || seconds < 1) return null;
  return (
    <button type="button" class="next-video" onClick={() => controller.playNextVideo()}>
      {controller.state.translations.value.nextVideoInText} {seconds}...
    </button>
  );
}
