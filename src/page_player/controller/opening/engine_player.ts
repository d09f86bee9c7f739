/*
 * Sees to it that the controller has an engine player that suits the source about to be opened. A
 * present one is kept when engine and buffering stay the same; otherwise it is let go completely
 * before its successor is made. Both steps can wait, so the generation of the source is compared
 * after each wait, and an overtaken call leaves the rest to the newer one.
 */
import type { TarvixEngine } from "../../../player_kit/settings/engine_preference.ts";
import type { TarvixNetworkBufferingConfiguration } from "../../../player_kit/sources/buffering.ts";
import { VideoController } from "../../engines/video_controller.ts";
import type { VideoPlatform } from "../../engines/video_platform.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { listenToValue } from "./value_listener.ts";

/** Keeps the engine's player where it fits the next source; `isWorn`: it is replaced all the same. */
export async function provideEnginePlayer(
  state: ControllerState,
  engine: TarvixEngine,
  buffering: TarvixNetworkBufferingConfiguration,
  isWorn: boolean,
): Promise<void> {
  const generation = state.sourceGeneration;
  const present = state.videoController.peek();
  const isSameEngine = engine === state.activeEngine.peek();
  // The buffering configuration is handed over when the player is constructed, so another one
  // calls for another player.
  if (present && (isWorn || !isSameEngine || !isSameBuffering(present.bufferingConfiguration, buffering))) {
    await dropEnginePlayer(state);
    if (!state.isCurrent(generation)) return;
  }
  state.activeEngine.value = engine;
  // Reached with a player still present when nothing called for its replacement; its listener then
  // goes on as well.
  if (state.videoController.peek()) return;
  const platform = engine === "vlc" ? await createVlcPlatform(state) : undefined;
  // Loading the VLC module may have taken a while. Without this check, an overtaken call could put
  // its player over that of the newer one.
  if (!state.isCurrent(generation)) return;
  const videoController = new VideoController(buffering, platform);
  state.videoController.value = videoController;
  state.stopValueListener = listenToValue(state, videoController);
  state.postControllerEvent("playbackControllerChanged");
}

/** Ends when the engine has let go of everything. */
export async function dropEnginePlayer(state: ControllerState): Promise<void> {
  const videoController = state.videoController.peek();
  // The listeners go first and the reference next, so that nobody is handed a player that is
  // already being disposed of.
  state.stopEngineEvents();
  state.stopValueListener();
  state.videoController.value = null;
  await videoController?.dispose();
}

/** Fetched only when somebody wants it. */
async function createVlcPlatform({ subtitleFontSize, subtitleFontColor }: ControllerState): Promise<VideoPlatform> {
  const { VlcVideoPlatform } = await import("../../engines/vlc/vlc_video_platform.ts");
  return new VlcVideoPlatform(subtitleFontSize.peek(), subtitleFontColor.peek());
}

function isSameBuffering(a: TarvixNetworkBufferingConfiguration, b: TarvixNetworkBufferingConfiguration): boolean {
  // Compares field by field with ===, so a configuration built anew from equal plain values
  // doesn't cost the player.
  return (Object.keys(a) as (keyof typeof a)[]).every((name) => a[name] === b[name]);
}
