/*
 * Decides which buttons a file row ends with, and holds the test for playability that the file
 * lists share. Both buttons hand the task and the file to the playback functions without waiting
 * for them.
 */
import type { TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { CastIcon, PillButton, PlayIcon, pick } from "../../../ui_kit/index.ts";
import { isFileSelected } from "../../engine/tasks/task_values.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { castTorrentFile } from "../playback/cast_torrent_file.ts";
import { playTaskFile } from "../playback/play_task_file.ts";

export interface ShownTask {
  readonly task: TorrentDownloadTask;
  readonly offersCast: boolean;
}

interface FileActionsProps extends ShownTask {
  readonly file: TarvixTorrentFile;
}

/**
 * Completion is not asked for: a selected video counts as playable while it is still downloading.
 */
export function isPlayable(task: TorrentDownloadTask, { isVideo, index }: TarvixTorrentFile): boolean {
  return isVideo && isFileSelected(task, index);
}

/** At the end of the row of a film. */
export function FileActions({ task, file, offersCast }: FileActionsProps) {
  // Stricter than playing, as the file must be complete. Selection is not checked here, so a
  // finished video that is no longer selected can be cast but not played.
  const canCast = offersCast && file.isVideo && task.completedFileIndexes.has(file.index);
  return (
    <>
      {canCast && (
        <PillButton
          look="plain"
          icon={CastIcon}
          name={pick("Enviar a Chromecast", "Cast file")}
          onTap={() => void castTorrentFile(task, file)}
        />
      )}
      {isPlayable(task, file) && (
        <PillButton
          look="plain"
          icon={PlayIcon}
          name={pick("Reproducir archivo", "Play file")}
          onTap={() => void playTaskFile(task, file)}
        />
      )}
    </>
  );
}
