import { forgetPlaybackProgress } from "../../../player_kit/memory/playback_progress.ts";
import type { VideoEvent, VideoEventType } from "../../engines/video_event.ts";
import type { ControllerState } from "../state/controller_state.ts";

/** Tells the listeners of the controller what the engine reports by itself. */
export function hearEngineEvents(state: ControllerState): void {
  state.stopEngineEvents();
  state.stopEngineEvents = state.requireVideoController().onEvent((event) => onEngineEvent(state, event));
}

/** As long as the source isn't open, nothing else matters: it may still start, and break off later. */
export function hearRefusals(state: ControllerState): void {
  state.stopEngineEvents();
  state.stopEngineEvents = state.requireVideoController().onEvent(({ eventType }) => {
    if (eventType === "sourceAuthFailure") state.postEvent(eventType);
  });
}

function onEngineEvent(state: ControllerState, event: VideoEvent): void {
  const { eventType } = event;
  if (eventType === "completed") complete(state);
  else if (eventType === "bufferingUpdate") state.postEvent(eventType, { buffered: event.buffered });
  else if (eventType === "hardwareDecoderUnsupported") state.postEvent(eventType, event.details);
  else if (eventType === "seek") state.postEvent("seekTo");
  else if (isToldAsItIs(eventType)) state.postEvent(eventType);
}

/** The next time, the film begins anew. */
function complete(state: ControllerState): void {
  const { position, duration } = state.requireVideoController().value.peek();
  const source = state.dataSource.peek();
  if (source && state.configuration.restoreProgress) void forgetPlaybackProgress(source);
  state.postEvent("finished", { progress: position, duration });
}

const toldAsTheyAre = ["bufferingStart", "bufferingEnd", "play", "pause", "sourceAuthFailure"] as const;

function isToldAsItIs(eventType: VideoEventType): eventType is (typeof toldAsTheyAre)[number] {
  return (toldAsTheyAre as readonly string[]).includes(eventType);
}
