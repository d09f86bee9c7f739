/*
 * Holds what a user can do with a torrent task: play, cast, pause, resume, open its folder and
 * copy its link. Playing and casting first narrow the files to suitable videos, let the user
 * choose, and hand the choice to the playback code. The other actions go through one wrapper that
 * turns a failure into a snack bar message.
 */
import { platform } from "../../../platform/index.ts";
import { openDownloadFolder } from "../../../player_kit/settings/storage/player_storage.ts";
import { find } from "../../../services/registry.ts";
import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { CastIcon, ExplainedError, PlayIcon, pick, showSnackBar } from "../../../ui_kit/index.ts";
import { selectedFiles } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { torrentFaultText } from "../../engine/torrent_fault_text.ts";
import { buildMagnetLink } from "../../engine/torrent_sources.ts";
import { castTorrentFile } from "../playback/cast_torrent_file.ts";
import { playTaskFile } from "../playback/play_task_file.ts";
import { chooseVideo } from "./choose_video.tsx";

/**
 * Unfinished videos count too, since playTaskFile streams a file that isn't complete.
 */
function playableVideoFiles(task: TorrentDownloadTask): readonly TarvixTorrentFile[] {
  return selectedFiles(task).filter(({ isVideo }) => isVideo);
}

/**
 * Narrower than the playable ones: castTorrentFile needs a path on the device, which an unfinished
 * file doesn't have.
 */
function castableVideoFiles(task: TorrentDownloadTask): readonly TarvixTorrentFile[] {
  return playableVideoFiles(task).filter(({ index }) => task.completedFileIndexes.has(index));
}

export async function playFromTask(task: TorrentDownloadTask): Promise<void> {
  const title = pick("Elige el video para reproducir", "Choose a video");
  const file = await chooseVideo(playableVideoFiles(task), title, PlayIcon);
  // No file means that the choice was dismissed or that there was no playable video; neither is
  // reported.
  if (file) await playTaskFile(task, file);
}

export async function castFromTask(task: TorrentDownloadTask): Promise<void> {
  const title = pick("Elige el video para enviar", "Choose a video to cast");
  const file = await chooseVideo(castableVideoFiles(task), title, CastIcon);
  if (file) await castTorrentFile(task, file);
}

export const pauseTask = ({ id }: TorrentDownloadTask) => telling(find("torrentDownloads").pauseTorrentTask(id));
export const resumeTask = ({ id }: TorrentDownloadTask) => telling(find("torrentDownloads").resumeTorrentTask(id));

export function openTaskFolder({ downloadDirectory, storageKey }: TorrentDownloadTask): Promise<unknown> {
  return telling(openDownloadFolder(downloadDirectory, storageKey));
}

export function copyMagnetLink({ source, displayName, identityKey }: TorrentDownloadTask): Promise<unknown> {
  // Building and copying form one promise, so a failure of either step reaches telling.
  return telling(
    buildMagnetLink(source, displayName, identityKey).then(async (link) => {
      // A copy that answers false is turned into an error; without that the success message would
      // appear although nothing was copied.
      if (!(await platform().sharing.copy(link)))
        throw new ExplainedError(pick("No se pudo copiar el enlace.", "The link could not be copied."));
      showSnackBar({ text: pick("Enlace magnet copiado.", "Magnet link copied.") });
    }),
  );
}

/** A failure is shown to the user, not passed on. Answers whether there was none. */
export async function telling(work: Promise<unknown>): Promise<boolean> {
  // Awaited inside the try so that a rejection is caught here. Work that throws before it gives a
  // promise fails in the caller instead, as the argument is evaluated first.
  try {
    await work;
    return true;
  } catch (error) {
    showSnackBar({ text: torrentFaultText(error) });
    return false;
  }
}
