import { isTorrent } from "../../../player_kit/sources/data_source.ts";
import type { ControllerState } from "../state/controller_state.ts";

/** With a notice of its own, playback goes on unseen. */
export function playsInBackground(state: ControllerState): boolean {
  return state.dataSource.peek()?.notificationConfiguration.showNotification ?? false;
}

/** Remembered, but not done, while the application is in the background. */
export async function play(state: ControllerState): Promise<void> {
  const videoController = state.requireVideoController();
  state.playbackWanted = true;
  if (state.lifecycleState !== "resumed" && !playsInBackground(state)) return;
  const generation = state.sourceGeneration;
  await videoController.play();
  if (!state.isCurrent(generation)) return;
  state.hasPlayed.value = true;
  state.resumeWhenPossible = null;
  state.postEvent("play");
  state.postControllerEvent("play");
}

export async function pause(state: ControllerState): Promise<void> {
  const videoController = state.requireVideoController();
  state.playbackWanted = false;
  await videoController.pause();
  state.postEvent("pause");
}

/** `resume`: whether it plays afterwards; null keeps it as it is. Of several seeks only the last one is told. */
export async function seekTo(state: ControllerState, position: number, resume: boolean | null = null): Promise<void> {
  const videoController = state.requireVideoController();
  const { duration } = videoController.value.peek();
  if (duration === null) throw new Error("The video has not been initialized yet.");
  const generation = ++state.seekGeneration;
  const source = state.dataSource.peek();
  if (source && isTorrent(source) && duration > 0) state.lastErrorValue.value = null;
  state.seeksInFlight++;
  try {
    await videoController.seekTo(position, resume);
    if (videoController.value.peek().isPlaying) {
      state.playbackWanted = true;
      state.hasPlayed.value = true;
    }
  } finally {
    state.seeksInFlight--;
  }
  if (generation !== state.seekGeneration) return;
  state.postEvent("seekTo", { duration: position });
  // A live stream has no end
  if (duration > 0 && duration < position) state.postEvent("finished");
  else cancelNextVideoCountdown(state);
}

/** 0 to 1. */
export async function setVolume(state: ControllerState, volume: number): Promise<void> {
  if (!(volume >= 0 && volume <= 1)) throw new RangeError("Volume must be between 0.0 and 1.0");
  await state.requireVideoController().setVolume(volume);
  state.postEvent("setVolume", { volume });
}

/** 1 is the normal speed. */
export async function setSpeed(state: ControllerState, speed: number): Promise<void> {
  if (!(speed > 0 && speed <= 2)) throw new RangeError("Speed must be between 0 and 2");
  await state.requireVideoController().setSpeed(speed);
  state.postEvent("setSpeed", { speed });
}

/** Whoever shows the player decides what comes next. */
export function playNextVideo(state: ControllerState): void {
  state.nextVideoCountdown.value = 0;
  state.postEvent("changedPlaylistItem");
  cancelNextVideoCountdown(state);
}

export function cancelNextVideoCountdown(state: ControllerState): void {
  state.nextVideoCountdown.value = null;
}
