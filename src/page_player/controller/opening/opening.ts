/*
 * Replaces the source of the controller with another, in a fixed order: the old one is paused and
 * its place saved, a matching torrent session is joined or any other ended, and the state is
 * turned over to the new source. Then the start is worked out, the engine's player provided and
 * the source loaded. Each setup begins a generation of its own, and after its waits a call
 * compares it and steps back if a newer one has begun. What the viewer chose is either kept and
 * told to the engine again, or cleared and taken from what was saved.
 */
import { loadAudioSelection } from "../../../player_kit/memory/audio_selection.ts";
import { loadPlaybackProgress } from "../../../player_kit/memory/playback_progress.ts";
import type { TarvixEngine } from "../../../player_kit/settings/engine_preference.ts";
import { mergedTorrentConfiguration } from "../../../player_kit/settings/global_configuration.ts";
import { globalSettings } from "../../../player_kit/settings/global_settings.ts";
import {
  effectiveBuffering,
  isTorrent,
  preferTorrentSource,
  resumePosition,
  type TarvixDataSource,
} from "../../../player_kit/sources/data_source.ts";
import { withFolderOfQueuedTorrent } from "../../../player_kit/torrents/folder_of_queued_torrent.ts";
import { torrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import { errorText, log } from "../../../shared/log.ts";
import { isSubtitleReady } from "../../../shared/torrent_status.ts";
import { persistPlaybackProgress } from "../playing/keep_progress.ts";
import type { ControllerState, PlaybackStart } from "../state/controller_state.ts";
import { isAdaptiveSource, setupAdaptiveSource } from "../tracks/adaptive_source.ts";
import { applyQualityPreference } from "../tracks/quality.ts";
import { addSubtitleSource, selectInitialSubtitle } from "../tracks/subtitle_choice.ts";
import { restoreSubtitleSelection } from "../tracks/subtitle_restore.ts";
import { resolveEngine } from "./engine_choice.ts";
import { hearRefusals } from "./engine_events.ts";
import { provideEnginePlayer } from "./engine_player.ts";
import { openCurrentSource } from "./loading.ts";
import { restoreSelections } from "./selections.ts";
import { subtitleSourceOfTorrent } from "./torrent_session.ts";

/** Times in milliseconds. */
export interface SetupOptions {
  /** Taken as it is; default: the one that the viewer asked for. */
  readonly engine?: TarvixEngine;
  /**
   * Replaces the engine's player even if engine and buffering would let it stay.
   */
  readonly recreateVideoController?: boolean;
  /** The same film again: what the viewer chose for it stays. */
  readonly keepSelections?: boolean;
  /** Default: where the viewer left. */
  readonly startPosition?: number | null;
  /**
   * Wins over the duration saved with the viewer's progress.
   */
  readonly knownDuration?: number | null;
  /** Default: as the configuration says. */
  readonly playAfterSetup?: boolean;
  readonly speed?: number;
}

/**
 * Opens a source in place of the one that plays. A newer call overtakes an older one, which then ends quietly; so it does
 * when the controller ends. A failure to open reaches the caller.
 */
export async function setupDataSource(
  state: ControllerState,
  given: TarvixDataSource,
  options: SetupOptions = {},
): Promise<void> {
  // Both waits lie before the new generation, so up to there the earlier source goes on
  // undisturbed.
  await state.preferencesLoaded;
  const source = await withGlobalSettings(given);
  if (state.isDisposed) return;
  // What was never open has no selections yet
  const isReopening = options.keepSelections === true && !state.isPreparing.peek();
  // Must come after the look at isPreparing, which the next line turns on. An engine switch in the
  // midst of a first opening thus counts as a first opening: selections are set up from scratch,
  // and autoplay still applies.
  const generation = state.beginGeneration();
  setPreparing(state, true);
  try {
    await open(state, source, { ...options, keepSelections: isReopening }, () => state.isCurrent(generation));
  } finally {
    // An overtaken call leaves the flag alone, because the newer one is still preparing.
    if (state.isCurrent(generation)) setPreparing(state, false);
  }
}

/** What happens when a source is opened, step by step. After each wait, a newer source may have come first. */
async function open(
  state: ControllerState,
  given: TarvixDataSource,
  options: SetupOptions,
  isCurrent: () => boolean,
): Promise<void> {
  // Has to run before takeOver, which clears the source and position that the saving of progress
  // goes by.
  await leaveSourceBefore(state);
  if (!isCurrent()) return;

  const source = isTorrent(given) ? { ...given, torrentConfiguration: await withFolderOfQueuedTorrent(given) } : given;
  if (!isCurrent()) return;
  const joinedStream = await joinTorrentSession(source);
  if (!isCurrent()) return;

  // Nothing waits within this step, so the state changes from one source to the other in one go.
  takeOver(state, source, options, joinedStream !== null);
  const [start, savedAudio] = await Promise.all([
    findStart(state, source, options),
    state.configuration.restoreAudio ? loadAudioSelection(source) : null,
  ]);
  if (!isCurrent()) return;
  state.start = start;
  // On a reopening, the saved choice must not replace the one in force.
  if (!options.keepSelections) state.pendingAudioSelection = savedAudio;

  const engine = options.engine ?? resolveEngine();
  // Follows takeOver, so the old player has already forgotten its source, whether it is kept or
  // dropped.
  await provideEnginePlayer(state, engine, effectiveBuffering(source), options.recreateVideoController ?? false);
  if (!isCurrent()) return;

  if (!options.keepSelections) {
    if (isAdaptiveSource(source)) await setupAdaptiveSource(state, source);
    if (!isCurrent()) return;
    // Follows the adaptive setup, so that this has had its turn before the first subtitle is
    // picked.
    selectInitialSubtitle(state);
    if (joinedStream !== null) offerTorrentSubtitles(state);
  }

  // Has to be in place before loading, or a refusal by the server during the opening would go
  // unheard. hearEngineEvents replaces it once the source is open.
  hearRefusals(state);
  await openCurrentSource(state, source, joinedStream);
  if (!isCurrent()) return;

  if (options.keepSelections) await restoreSelections(state, source);
  else {
    // Not awaited: the film needn't wait for its subtitles. The generation goes along so that a
    // late result can be told from a current one.
    void restoreSubtitleSelection(state, source, state.sourceGeneration);
    await applyQualityPreference(state, source);
  }
}

function setPreparing(state: ControllerState, isPreparing: boolean): void {
  state.isPreparing.value = isPreparing;
  state.postControllerEvent("preparationChanged");
}

async function withGlobalSettings(source: TarvixDataSource): Promise<TarvixDataSource> {
  // Works on a copy; the caller's source stays as it was. The global buffering replaces that of
  // the source just when the setting says so, as spreading false adds nothing.
  const settings = await globalSettings.load();
  return {
    ...source,
    ...(isTorrent(source) && {
      torrentConfiguration: mergedTorrentConfiguration(settings, source.torrentConfiguration),
    }),
    ...(settings.useGlobalNetworkBufferingConfiguration && { bufferingConfiguration: settings.networkBuffering }),
  };
}

/** Its sound ends at once, and its place is kept. */
async function leaveSourceBefore(state: ControllerState): Promise<void> {
  try {
    // A failure here is logged and no more, since a broken old source is no reason not to open a
    // new one.
    await state.videoController.peek()?.pause();
  } catch (error) {
    log(`Unable to pause previous source: ${errorText(error)}`);
  }
  await persistPlaybackProgress(state, true);
}

/** Answers the address of a session that serves this torrent already. Any other session ends. */
async function joinTorrentSession(source: TarvixDataSource): Promise<string | null> {
  const streams = torrentStreams();
  if (!streams) return null;
  try {
    // Anything but a torrent gives false here, and so goes on to the end of whatever session the
    // previous source left behind. A failed join takes the same way, and the torrent is then
    // loaded afresh.
    const address = isTorrent(source) && (await streams.joinTorrentStream(source.url, source.torrentConfiguration));
    if (address) return address;
  } catch (error) {
    log(`The torrent that was starting has failed: ${errorText(error)}`);
  }
  await streams.stopTorrentSession();
  return null;
}

/** From here on the controller speaks of the new source. */
function takeOver(
  state: ControllerState,
  source: TarvixDataSource,
  { keepSelections }: SetupOptions,
  isJoined: boolean,
): void {
  // Silences the old source first, so its last reports aren't posted as those of the new one.
  state.stopEngineEvents();
  state.videoController.peek()?.forgetSource();
  state.templateSource = preferTorrentSource(state.templateSource, source);
  state.dataSource.value = source;

  state.initializedPosted.value = false;
  state.lastPosition = null;
  state.lastErrorKey = null;
  state.lastErrorValue.value = null;
  state.playingCompletedLocalFile = false;
  state.torrentProgress.value = null;
  // A joined session may have told its metadata and peers already; clearing them would lose what
  // it has no need to repeat.
  if (!isJoined) {
    state.torrentMetadata.value = null;
    state.torrentPeerStats.value = null;
  }
  // Skipped when the same film is opened again: restoreSelections reads the chosen quality and
  // subtitle from these fields later.
  if (!keepSelections) {
    state.hasPlayed.value = false;
    state.videoTracks.value = [];
    state.qualityTracks.value = [];
    state.selectedVideoTrack.value = null;
    state.manifestAudioTracks.value = null;
    state.selectedAudioTrack.value = null;
    state.subtitleSources.value = source.subtitles ?? [];
    state.selectedSubtitleSource.value = null;
    state.subtitleCues.value = [];
    state.isSubtitleChosen = false;
  }
  // Posted last, so listeners find the fields already reset.
  state.postEvent("setupDataSource", { dataSource: source });
  state.postControllerEvent("setupDataSource");
}

async function findStart(
  state: ControllerState,
  source: TarvixDataSource,
  { startPosition = null, knownDuration = null, playAfterSetup = false, keepSelections, speed = 1 }: SetupOptions,
): Promise<PlaybackStart> {
  const { restoreProgress, autoPlay } = state.configuration;
  // The saved place isn't even loaded when a start is given. A given 0 counts as given, because ??
  // lets just null and undefined through.
  const saved = restoreProgress && startPosition === null ? await loadPlaybackProgress(source) : null;
  // A start of 90000 is taken as it is, while a saved position first goes through resumePosition.
  // For a live stream, either one is dropped below.
  const position = startPosition ?? (saved && resumePosition(saved.position));
  return {
    position: source.liveStream ? null : position,
    duration: knownDuration ?? saved?.duration ?? null,
    // What was paused stays so when it is opened again
    plays: playAfterSetup || (autoPlay && !keepSelections),
    speed,
  };
}

/**
 * For a joined session, whose subtitles may have been ready before this source took over; takeOver
 * has set the list back to the source's own.
 */
function offerTorrentSubtitles(state: ControllerState): void {
  for (const subtitle of torrentStreams()?.torrentSubtitles() ?? []) {
    if (isSubtitleReady(subtitle)) addSubtitleSource(state, subtitleSourceOfTorrent(subtitle));
  }
}
