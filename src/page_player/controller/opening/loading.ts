/*
 * Hands a source to the engine's player by its kind: torrent, file, bytes in memory or network
 * address. Once it is open, the engine is told speed and audio track, and playback starts or is
 * put off until the player may play. The wishes for the start lie in the state's start field,
 * which has to be filled beforehand and is emptied after a successful opening.
 */
import { platform } from "../../../platform/index.ts";
import { isTorrent, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { setFullScreen } from "../playing/full_screen.ts";
import { play, playsInBackground } from "../playing/transport.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { restoreAudio } from "../tracks/audio_tracks.ts";
import { applySubtitleSync } from "../tracks/subtitle_engine.ts";
import { hearEngineEvents } from "./engine_events.ts";
import { loadOptions } from "./load_options.ts";
import { createTemporaryMediaFile } from "./temporary_media_file.ts";
import { loadTorrent } from "./torrent_loading.ts";

/**
 * Gives the source to the engine's player, and plays when that was asked for. Ends without effect when a newer source
 * comes first. `joinedStream`: the address of a torrent session that runs already.
 */
export async function openCurrentSource(
  state: ControllerState,
  source: TarvixDataSource,
  joinedStream: string | null = null,
): Promise<void> {
  const generation = state.sourceGeneration;
  const isOpen = isTorrent(source) ? await loadTorrent(state, source, joinedStream) : await loadMedium(state, source);
  // A loader that answers false has not opened the source for this call, so the start field keeps
  // its wishes.
  if (isOpen && state.isCurrent(generation)) await afterSourceOpened(state);
}

async function loadMedium(state: ControllerState, source: TarvixDataSource): Promise<boolean> {
  const videoController = state.requireVideoController();
  // Built before any wait, while the start field surely belongs to this source.
  const options = loadOptions(source, state.start!.position);
  if (source.type === "file") return videoController.setFileDataSource(source.url, options);
  if (source.type === "memory") {
    const generation = state.sourceGeneration;
    if (!source.bytes) throw new TypeError("Couldn't create file from memory.");
    const path = await createTemporaryMediaFile(source.bytes, source.videoExtension);
    // Noted before the checks, so the file is on record even if a newer source has come first.
    state.temporaryFiles.push(path);
    // The controller ended while the file was being written, so it is removed here directly.
    if (state.isDisposed) await platform().files.remove(path);
    return state.isCurrent(generation) && videoController.setFileDataSource(path, options);
  }
  // Tracks without width, height and bitrate are left out; one with just a bitrate goes along.
  return videoController.setNetworkDataSource(source.url, {
    ...options,
    skipSsl: source.skipSsl,
    liveStream: source.liveStream,
    licenseUrl: source.drmConfiguration?.licenseUrl ?? null,
    drmHeaders: source.drmConfiguration?.headers ?? null,
    videoExtension: source.videoExtension,
    programDateTimeMinutes: source.programDateTimeMinutes,
    trackParameters: state.videoTracks.peek().filter(({ width, height, bitrate }) => width || height || bitrate),
  });
}

/** Everything that the engine has to be told of a source that is ready. */
export async function afterSourceOpened(state: ControllerState): Promise<void> {
  const generation = state.sourceGeneration;
  const { plays, speed } = state.start!;
  // Emptied as the sign that this source has been open; retryCurrentSource takes a filled field
  // for an opening that didn't get this far.
  state.start = null;
  // Takes the place of the narrow listener from hearRefusals; from now on all that the engine
  // reports is heard.
  hearEngineEvents(state);
  void applySubtitleSync(state);
  if (speed !== 1) await state.requireVideoController().setSpeed(speed);
  await restoreAudio(state);
  // Setting speed and audio may have taken time, and a newer source must not be started or made
  // full screen by this call.
  if (!state.isCurrent(generation)) return;

  // Comes before the question of playing, so a film that opens paused fills the screen too.
  if (state.configuration.fullScreenByDefault && !state.isFullScreen.peek()) setFullScreen(state, true);
  if (!plays) return;
  // Playing needs an app in front and a visible player, unless background playback is allowed.
  // Otherwise the wish is noted in resumeWhenPossible.
  const mayPlay = playsInBackground(state) || (state.lifecycleState === "resumed" && state.isPlayerVisible);
  if (mayPlay) await play(state);
  else state.resumeWhenPossible = true;
}
