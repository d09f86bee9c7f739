/*
 * Opens the standalone player on one file of a torrent and settles the download around it.
 * Preparation validates the file, notes whether the task was active, builds a data source and
 * closes the mini player. A validated path leads to a local source, no path to a torrent source
 * that uses the same storage folder. Once the player page ends, the controller is disposed and a
 * download that was active before is resumed if it is found stopped.
 */
import { rememberPageInFront } from "../../../navigation/page_of_origin.ts";
import { TarvixController } from "../../../page_player/controller/tarvix_controller.ts";
import { showStandalonePlayer } from "../../../page_player/frame/standalone_player_page.tsx";
import { mergeMediaMemoryAliases } from "../../../player_kit/memory/media_identities.ts";
import { loadGlobalConfiguration } from "../../../player_kit/settings/global_settings.ts";
import { defaultBuffering } from "../../../player_kit/sources/buffering.ts";
import { createDataSource, type TarvixDataSource } from "../../../player_kit/sources/data_source.ts";
import { seriesKeyOfName } from "../../../player_kit/sources/episode_names.ts";
import { parseMediaSource } from "../../../player_kit/sources/parse_media_source.ts";
import { discoverTorrentFileSubtitles } from "../../../player_kit/torrents/discover_torrent_file_subtitles.ts";
import { miniPlayerSession } from "../../../player_screen/page/open_player_page.ts";
import { localPlaybackConfiguration } from "../../../player_screen/players/local_playback_configuration.ts";
import { find } from "../../../services/registry.ts";
import {
  deviceMediaId,
  libraryAliasIds,
  torrentFileMediaId,
  torrentMediaAliasIds,
} from "../../../shared/media_identities.ts";
import { fileNameOfPath, type TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { isActive } from "../../engine/tasks/task_values.ts";
import type { TarvixTorrentDownloadTaskState, TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";

/**
 * When a local file is about to play, a task in one of these states needs no resuming.
 */
const atWork: readonly TarvixTorrentDownloadTaskState[] = ["resolvingMetadata", "downloading", "completed"];
/**
 * States from which an earlier active download is resumed after playback. Queued and
 * waitingForConnection are absent, so such a task is left as it is.
 */
const stopped: readonly TarvixTorrentDownloadTaskState[] = ["waitingForPlayer", "paused", "failed", "cancelled"];

/** A second tap would open a second player. */
let isOpening = false;

/**
 * Plays a file of a torrent, from the device when it is complete and from its peers otherwise. Ends when the player is
 * closed; a download that ran before runs then.
 */
export async function playTaskFile(task: TorrentDownloadTask, file: TarvixTorrentFile): Promise<void> {
  if (isOpening) return;
  isOpening = true;
  // The flag is cleared on failure too; otherwise one failed attempt would block playback until
  // the app is restarted.
  const film = await open(task, file).finally(() => {
    isOpening = false;
  });
  // Nothing was opened, so there is no controller to dispose.
  if (!film) return;
  const { controller, isLocal, wasActive } = film;
  try {
    await showStandalonePlayer(controller, file.name);
  } finally {
    // Runs also when showing the player fails, so the controller is disposed and the download is
    // looked after either way.
    controller.dispose();
    const downloads = find("torrentDownloads");
    if (isLocal) await downloads.releasePlayerFromTorrentTask(task.id);
    // The task passed in may be outdated by now, so the queue is asked again. A task removed
    // during playback is not found, and nothing is resumed.
    const after = latest(task);
    if (wasActive && after && stopped.includes(after.state)) await downloads.resumeTorrentTask(task.id);
  }
}

/**
 * peek, because this is a single look at the queue and must not subscribe the caller to it.
 */
const latest = ({ id }: TorrentDownloadTask) =>
  find("torrentDownloads")
    .tasks.peek()
    .find((task) => task.id === id);

/** Null when the user has left meanwhile. */
async function open(task: TorrentDownloadTask, file: TarvixTorrentFile) {
  const isPageOpen = rememberPageInFront();
  const downloads = find("torrentDownloads");
  const path = await downloads.validateCompletedTorrentFile(task.id, file.index);
  // Noted before the release and the player can change the state; playTaskFile needs this answer
  // after closing. The given task stands in when the queue no longer has it.
  const wasActive = isActive(latest(task) ?? task);
  // A complete file needs no peers, so the task is released from the player and its download may
  // go on during playback. An active task found queued after the release, for example, is resumed
  // here.
  if (path) {
    await downloads.releasePlayerFromTorrentTask(task.id);
    if (wasActive && !atWork.includes((latest(task) ?? task).state)) await downloads.resumeTorrentTask(task.id);
  }
  const source = await sourceOf(task, file, path);
  await miniPlayerSession().closeMiniPlayer();
  if (!isPageOpen()) return null;
  const configuration = localPlaybackConfiguration({ title: fileNameOfPath(file.name) });
  return { controller: new TarvixController(configuration, source), isLocal: path !== null, wasActive };
}

async function sourceOf(
  task: TorrentDownloadTask,
  file: TarvixTorrentFile,
  path: string | null,
): Promise<TarvixDataSource> {
  // One key for both kinds of source, so what is remembered for the film stays the same whether it
  // is streamed or played from the device.
  const memoryKey = torrentFileMediaId(file.index, task);
  const aliases = torrentMediaAliasIds(file.index, task);
  // A file on the device may also be known by its path, so those ids join the aliases before they
  // are merged into the key.
  if (path) aliases.push(deviceMediaId(path), ...libraryAliasIds(path));
  await mergeMediaMemoryAliases(aliases, memoryKey);

  // The global torrent settings are the base; the file index, folders and complete download set
  // below override them.
  const { torrent } = await loadGlobalConfiguration();
  const torrentConfiguration = {
    ...torrent,
    fileIndex: file.index,
    downloadSubfolder: task.storageKey,
    downloadDirectory: task.downloadDirectory,
    downloadCompleteTorrents: true,
  };
  if (!path) {
    return createDataSource({
      type: "torrent",
      url: task.source,
      memoryKey,
      titleKey: seriesKeyOfName(fileNameOfPath(file.name)),
      torrentConfiguration,
      bufferingConfiguration: torrent.buffering ?? defaultBuffering,
    });
  }
  const source = await parseMediaSource(path, { name: file.name });
  const subtitles = await discoverTorrentFileSubtitles(task, file);
  // The spread comes first so that the key and torrent configuration set here win over those of
  // the parsed source. Its own subtitles stay ahead of the discovered ones.
  return { ...source, memoryKey, torrentConfiguration, subtitles: [...(source.subtitles ?? []), ...subtitles] };
}
