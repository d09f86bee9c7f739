/*
 * Follows the value of the video controller and derives the controller's state and events from it.
 * Each change goes to the display first; errors, position, picture in picture, casting and
 * subtitles follow, unless a seek is under way. Several of these steps compare with what the state
 * remembers, so that a value repeated many times a second is told once.
 */
import { isTorrent } from "../../../player_kit/sources/data_source.ts";
import { torrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import type { VideoController } from "../../engines/video_controller.ts";
import type { VideoValue } from "../../engines/video_value.ts";
import { setCastMode } from "../playing/cast_mode.ts";
import { leavePictureInPicture } from "../playing/full_screen.ts";
import { persistPlaybackProgress } from "../playing/keep_progress.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { loadSubtitleSegments } from "../tracks/subtitle_segments.ts";

const progressEventMs = 500;

/** Turns what the engine's player reports into the state and events of the controller. */
export function listenToValue(state: ControllerState, videoController: VideoController): () => void {
  // `subscribe` calls back at once with the current value, and that call only clears this flag.
  let isFirst = true;
  return videoController.value.subscribe((value) => {
    // The present value is no news
    if (!isFirst) onVideoValueChanged(state, value);
    isFirst = false;
  });
}

function onVideoValueChanged(state: ControllerState, value: VideoValue): void {
  state.displayValue.publish(value);
  // Positions reported during a seek may still be the old ones, so nothing is noted or posted from
  // them.
  if (state.seeksInFlight > 0) return;
  // A failed value may still have a position. Noting it would clear `lastErrorKey`, and the same
  // error would be posted again.
  if (value.errorDescription !== null) reportError(state, value);
  else if (value.position > 0) notePosition(state, value);

  if (value.duration !== null && !state.initializedPosted.peek()) {
    state.initializedPosted.value = true;
    state.postEvent("initialized");
  }
  followPictureInPicture(state, value);
  // `setCastMode` stores the new mode at once, so the next equal value doesn't ask again.
  if (value.castSessionAvailable !== state.castModeEnabled) setCastMode(state, value.castSessionAvailable);
  if (state.selectedSubtitleSource.peek()?.segmented) void loadSubtitleSegments(state, value.position);

  const now = Date.now();
  // After an event at 1000 ms, a value at 1500 posts nothing and one at 1501 does.
  if (now - state.lastProgressEventMs <= progressEventMs) return;
  state.lastProgressEventMs = now;
  state.postEvent("progress", { progress: value.position, duration: value.duration });
}

function notePosition(state: ControllerState, { position, duration }: VideoValue): void {
  state.lastErrorKey = null;
  state.lastPosition = position;
  const source = state.dataSource.peek();
  if (source && isTorrent(source)) torrentStreams()?.noteTorrentPlaybackPosition({ position, duration });
  void persistPlaybackProgress(state);
}

/** Once, until playback has gone on. */
function reportError(state: ControllerState, value: VideoValue): void {
  state.lastErrorValue.value ??= value;
  // With the engine in the key, the same text from another engine counts as a new error.
  const key = `${state.activeEngine.peek()}:${value.errorDescription}`;
  if (key === state.lastErrorKey) return;
  state.lastErrorKey = key;
  state.postEvent("exception", { exception: value.errorDescription });
}

function followPictureInPicture(state: ControllerState, { isPip }: VideoValue): void {
  // Compared before the state is overwritten, so that only the change from on to off counts.
  const hasEnded = state.inPictureInPicture && !isPip;
  state.inPictureInPicture = isPip;
  if (hasEnded) leavePictureInPicture(state);
}
