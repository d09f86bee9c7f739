/*
 * Moves a running film from one engine to another by opening its source again at the same place,
 * with the viewer's selections kept. While that goes on, the displayed value is held, and for a
 * torrent the data around the place is asked for beforehand. If the film was playing, a timer
 * afterwards repeats the call to play until it takes effect or the tries are used up. A failed
 * switch puts the requested engine back and reaches the caller.
 */
import type { TarvixEngine } from "../../../player_kit/settings/engine_preference.ts";
import { isTorrent, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { torrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import { play } from "../playing/transport.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { availableEngines, resolveEngine } from "./engine_choice.ts";
import { type SetupOptions, setupDataSource } from "./opening.ts";
import { onTorrentProgress } from "./torrent_events.ts";

const firstPreparationMs = 2000;
const autoplayRetryMs = 400;
const autoplayTries = 5;

/**
 * Asks for another engine; the film goes on with it where it is. `isForced`: the engine is taken as it is, and what the
 * viewer asked for stays.
 */
export async function switchEngine(state: ControllerState, engine: TarvixEngine, isForced = false): Promise<void> {
  // A second switch during a running one is dropped without an error, not queued.
  if (state.isDisposed || state.isSwitchingEngine.peek()) return;
  if (!isForced && !availableEngines.includes(engine)) {
    throw new Error(`TarvixEngine.${engine} is unavailable on this platform.`);
  }
  const source = state.dataSource.peek();
  const requested = state.requestedEngine.peek();
  if (!isForced) state.requestedEngine.value = engine;
  const target = isForced ? engine : resolveEngine();
  // Without a source there is nothing to reopen, and with the target already active nothing to
  // change. The choice is noted and announced all the same.
  if (!source || target === state.activeEngine.peek()) {
    state.activeEngine.value = target;
    state.postControllerEvent("setupDataSource");
    return;
  }
  state.isSwitchingEngine.value = true;
  try {
    await changeEngine(state, source, target);
  } catch (error) {
    // changeEngine put the value on hold; after a failure the display has to show the real state
    // of whatever player is left.
    state.displayValue.release();
    const videoController = state.videoController.peek();
    if (videoController) state.displayValue.publish(videoController.value.peek());
    // Undoes the early assignment above. After a forced switch this changes nothing.
    state.requestedEngine.value = requested;
    throw error;
  } finally {
    state.isSwitchingEngine.value = false;
  }
}

/** Opens the same film again, at its present place and as it was chosen. */
export function reopenHere(state: ControllerState, source: TarvixDataSource, options: SetupOptions): Promise<void> {
  // Read before setupDataSource, which pauses the player and then forgets its source; later, a
  // playing film would look paused. The given options are spread last and so win over these
  // values.
  const value = state.videoController.peek()?.value.peek();
  const { position, duration } = state.place;
  return setupDataSource(state, source, {
    keepSelections: true,
    startPosition: position,
    knownDuration: duration,
    playAfterSetup: value?.isPlaying ?? false,
    speed: value?.speed ?? 1,
    ...options,
  });
}

async function changeEngine(state: ControllerState, source: TarvixDataSource, engine: TarvixEngine): Promise<void> {
  // Taken before the reopening for the same reason; it decides below whether playback is to be
  // pressed for.
  const value = state.videoController.peek()?.value.peek();
  state.displayValue.hold(value ?? {});
  if (isTorrent(source)) await prepareTorrent(state, source);
  await reopenHere(state, source, { engine });
  if (!value?.isPlaying) return;
  state.playbackWanted = true;
  // The generation is read after the reopening, which has begun a new one; the earlier number
  // would end the timer at its first tick.
  startAutoplayRetry(state, state.sourceGeneration);
}

/** What the next engine reads first is there before it starts; the rest comes while it does. */
async function prepareTorrent(state: ControllerState, { torrentConfiguration }: TarvixDataSource): Promise<void> {
  const streams = torrentStreams();
  const { place } = state;
  // Without a known position and a duration other than 0, there is no telling which part of the
  // torrent to fetch.
  if (!streams || place.position === null || !place.duration) return;
  await streams.prepareTorrentEngineSwitch(0, place, firstPreparationMs);
  const { engineSwitchBuffer, engineSwitchTimeout } = torrentConfiguration;
  if (engineSwitchBuffer === 0) return;
  // Not awaited, so the engine can open meanwhile. A configured buffer of 0 leaves it at the first
  // request.
  void streams.prepareTorrentEngineSwitch(engineSwitchBuffer, place, engineSwitchTimeout, (progress) =>
    onTorrentProgress(state, progress),
  );
}

/** An engine that is still opening the film may miss the first call to play. */
function startAutoplayRetry(state: ControllerState, generation: number): void {
  // One timer at a time: that of an earlier switch would compete with this one.
  clearInterval(state.autoplayRetryTimer);
  let tries = 0;
  const timer = setInterval(() => {
    const value = state.videoController.peek()?.value.peek();
    const isWanted = state.isCurrent(generation) && state.playbackWanted && value && value.errorDescription === null;
    // Ticks without a known duration count as tries too. With 400 ms and 5 tries, the sixth tick,
    // after about 2.4 seconds, ends the timer at the latest.
    if (!isWanted || ++tries > autoplayTries) return clearInterval(timer);
    if (value.duration === null) return;
    if (value.isPlaying || state.lifecycleState !== "resumed" || !state.isPlayerVisible) return clearInterval(timer);
    // A failed try is swallowed, since the next tick may succeed.
    void play(state).catch(() => {});
  }, autoplayRetryMs);
  state.autoplayRetryTimer = timer;
}
