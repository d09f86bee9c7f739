import { effect, type ReadonlySignal } from "@preact/signals";
import { sendEpisodeSteps, sendNativeStatus } from "../native/native_player_client.ts";
import { isFailed, type PlaybackStatus } from "../playback/playback_status.ts";
import type { FullScreenPlayer } from "../players/full_screen_player.ts";
import type { EpisodeSteps } from "../title/neighbour_episodes.ts";

export interface ToldStatus {
  readonly status: PlaybackStatus;
  readonly progressText: ReadonlySignal<string>;
  readonly episodeSteps: ReadonlySignal<EpisodeSteps>;
}

/** Keeps the full-screen player informed of what the page does, until the answered function is called. */
export function tellNativePlayer(
  player: ReadonlySignal<FullScreenPlayer | null>,
  { status, progressText, episodeSteps }: ToldStatus,
): () => void {
  const stopStatus = effect(() => {
    const phase = status.phase.value;
    const message = isFailed(phase) ? status.errorDetail.value : status.line.value;
    // What failed tells its reason itself
    const detail = isFailed(phase) ? null : progressText.value;
    // The player forgets it with each launch
    if (!player.value?.isOpen.value || !player.value.launch.value) return;
    sendNativeStatus(isFailed(phase) ? "failed" : phase === "switching" ? phase : "none", message, detail);
  });
  const stopSteps = effect(() => {
    const { hasPrevious, hasNext } = episodeSteps.value;
    if (player.value?.isOpen.value) sendEpisodeSteps(hasPrevious, hasNext);
  });
  return () => {
    stopStatus();
    stopSteps();
  };
}
