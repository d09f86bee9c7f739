import type { VideoPlatform } from "../../engines/video_platform.ts";
import type { ControllerState } from "../state/controller_state.ts";

const answerLimitMs = 2000;

/** What the engine has found in the medium. One that doesn't answer in time fails; playback goes on without its list. */
export async function askForTracks<T>(
  state: ControllerState,
  ask: (platform: VideoPlatform, textureId: number) => Promise<readonly T[] | null>,
): Promise<readonly T[]> {
  const { promise: late, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(() => reject(new Error("The engine gave no list of tracks in time")), answerLimitMs);
  try {
    return (await Promise.race([state.videoController.peek()?.ask(ask), late])) ?? [];
  } finally {
    clearTimeout(timer);
  }
}

/** Resolves after each wait of the schedule. */
export async function* attempts(scheduleMs: readonly number[]): AsyncGenerator<void> {
  for (const waitMs of scheduleMs) {
    if (waitMs > 0) await new Promise((resolve) => setTimeout(resolve, waitMs));
    yield;
  }
}
