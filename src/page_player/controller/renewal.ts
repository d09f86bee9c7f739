import { errorText, log } from "../../shared/log.ts";
import type { ControllerState } from "./state/controller_state.ts";

/** Gives the running film a new address. Answers what the engine made of it; see `VideoPlatform.renewDataSource`. */
export async function renewDataSource(
  state: ControllerState,
  url: string,
  headers: ReadonlyMap<string, string>,
): Promise<string> {
  const videoController = state.videoController.peek();
  if (!videoController) return "unsupported";
  if (videoController.textureId === null) return "failed";
  const outcome = await videoController.ask((platform, textureId) => platform.renewDataSource(textureId, url, headers));
  return outcome ?? "failed";
}

/** Whether the engine was asked to load its source again. */
export async function retryInEngine(state: ControllerState): Promise<boolean> {
  try {
    const videoController = state.requireVideoController();
    return (await videoController.ask((platform, textureId) => platform.retrySource(textureId))) ?? false;
  } catch (error) {
    log(`The engine can't load its source again: ${errorText(error)}`);
    return false;
  }
}
