/*
 * Connects a running torrent session with the player. `followTorrentSession` passes the engine's
 * reports on to the state: subtitles become choices, storage faults become notices, and a
 * completed download moves the film from its stream to the file. Reports are checked against the
 * present source first, as the engine may speak of a torrent that the player has left.
 * `releaseTorrentSession` is the way out, for the session as well as for the download queue.
 */
import { showPlayerSettings } from "../../../player_kit/settings/screen/show_player_settings.ts";
import { isTorrent, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { createSubtitlesSource, type TarvixSubtitlesSource } from "../../../player_kit/sources/subtitle_source.ts";
import { completedFileAt } from "../../../player_kit/torrents/completed_download.ts";
import { storageFaultText } from "../../../player_kit/torrents/torrent_failure.ts";
import { type PlaybackPlace, torrentQueue, torrentStreams } from "../../../player_kit/torrents/torrent_streams.ts";
import { errorText, log } from "../../../shared/log.ts";
import {
  isStorageFault,
  isSubtitleReady,
  type TarvixTorrentDownloadStatus,
  type TarvixTorrentSubtitle,
} from "../../../shared/torrent_status.ts";
import { hideSnackBar, pick, showSnackBar } from "../../../ui_kit/index.ts";
import type { ControllerState } from "../state/controller_state.ts";
import { addSubtitleSource } from "../tracks/subtitle_choice.ts";
import { chooseSubtitleAgain } from "../tracks/subtitle_restore.ts";
import { afterSourceOpened } from "./loading.ts";
import { restoreSelections } from "./selections.ts";
import { onTorrentDownload, onTorrentPeerStats } from "./torrent_events.ts";
import { describeMatch, loadCompletedFile } from "./torrent_loading.ts";

/** Follows the torrent engine until the answered function is called. */
export function followTorrentSession(state: ControllerState): () => void {
  const stop = torrentStreams()?.listen({
    onPeerStats: (stats) => onTorrentPeerStats(state, stats),
    onSubtitle: (subtitle) => onTorrentSubtitle(state, subtitle),
    onDownloadStatus: (status) => onTorrentDownloadStatus(state, status),
  });
  // Without a torrent service there is nothing to stop, but the caller still gets a function.
  return stop ?? (() => {});
}

/**
 * An empty language becomes null, and the single path becomes a list of one.
 */
export function subtitleSourceOfTorrent(subtitle: TarvixTorrentSubtitle): TarvixSubtitlesSource {
  const { label: name, path, language, format: codec, isDefault: selectedByDefault, isOfOtherVideo } = subtitle;
  const urls = [path];
  return createSubtitlesSource({
    ...{ type: "file", name, urls, language: language || null, codec },
    ...{ selectedByDefault, isOfOtherVideo },
  });
}

/** The player lets go of a torrent; one that is being downloaded goes on without it. */
export async function releaseTorrentSession(url: string, place: PlaybackPlace): Promise<void> {
  try {
    await torrentStreams()?.stopTorrentSessionIfOwned(url, place);
  } catch (error) {
    log(`Unable to release torrent playback session: ${errorText(error)}`);
  }
  // Reached even if stopping failed, since that error was only logged; the queue would otherwise
  // still count the player as a user of the torrent.
  await torrentQueue()?.releasePlayerFromTorrentTask(url);
}

function onTorrentSubtitle(state: ControllerState, subtitle: TarvixTorrentSubtitle): void {
  const source = state.dataSource.peek();
  if (!source || !isTorrent(source) || !isSubtitleReady(subtitle)) return;
  addSubtitleSource(state, subtitleSourceOfTorrent(subtitle));
  // Comes after the source was added, so that the new subtitle is among those to choose from.
  void chooseSubtitleAgain(state);
  // A subtitle of another video in the torrent is still added above, only without a notice.
  if (!state.hasHostView || subtitle.isOfOtherVideo) return;
  const text = `${pick("Subtítulo disponible", "Subtitle available")}: ${subtitle.label}`;
  showSnackBar({ text, durationMs: 3000 });
}

function onTorrentDownloadStatus(state: ControllerState, status: TarvixTorrentDownloadStatus): void {
  const source = state.dataSource.peek();
  // A download of another torrent may report here too.
  if (!source || status.sourceUrl !== source.url) return;
  onTorrentDownload(state, status);
  // Not waited for; the switch catches its own errors.
  if (status.state === "complete") void switchToCompletedLocalFile(state, source, status.path);
  else if (isStorageFault(status)) showStorageNotice(state, status);
}

/** Each once: the engine repeats what is wrong. */
function showStorageNotice(state: ControllerState, status: TarvixTorrentDownloadStatus): void {
  // Only the last key is kept. The same fault for the same path stays silent, while another path
  // or another state is told. After a, b and a again, the second a is told too.
  const key = `${status.state}:${status.path}`;
  if (key === state.lastStorageNotice) return;
  state.lastStorageNotice = key;
  if (!state.hasHostView) return;
  hideSnackBar();
  showSnackBar({
    text: storageFaultText(status),
    durationMs: 8000,
    action: { label: pick("Configuración", "Settings"), run: () => void showPlayerSettings({ isOverFilm: true }) },
  });
}

/** The film goes on from its finished file, at the same place, and the torrent rests. */
async function switchToCompletedLocalFile(
  state: ControllerState,
  source: TarvixDataSource,
  path: string | null,
): Promise<void> {
  // A film that already plays from its file, a status without a path and a switched-off download
  // all leave the stream as it is.
  if (state.playingCompletedLocalFile || !path || !source.torrentConfiguration.downloadCompleteTorrents) return;
  // Set before the first wait, so that a repeated "complete" finds it and returns above.
  state.playingCompletedLocalFile = true;
  const generation = state.sourceGeneration;
  try {
    const finished = await completedFileAt(path);
    if (!finished || !state.isCurrent(generation)) return;
    const value = state.requireVideoController().value.peek();
    // Read before the file is opened, because opening replaces the controller's value. A film at
    // 60,000 ms goes on at 60,000 ms.
    const { position, duration, speed, isPlaying } = value;
    log(`Switching torrent playback to the completed local file: ${describeMatch(finished)}`);
    state.displayValue.hold(value);
    // A short film may be complete before its stream has begun
    state.start ??= { position, duration, speed, plays: isPlaying };
    // Takes its position from `state.start`, which therefore has to be filled first.
    const isOpen = await loadCompletedFile(state, source, finished);
    if (!isOpen || !state.isCurrent(generation)) return;
    await afterSourceOpened(state);
    await restoreSelections(state, source);
    // Last, so that the stream's session lives until the file has opened. If the file can't be
    // opened, this line isn't reached.
    await torrentStreams()?.stopTorrentSessionIfOwned(source.url, { position, duration });
  } catch (error) {
    log(`Unable to switch to the completed torrent file: ${errorText(error)}`);
  }
}
