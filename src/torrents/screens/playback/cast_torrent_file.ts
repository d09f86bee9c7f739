/*
 * Sends a finished video of a torrent, with its subtitles, to a receiver through the cast session
 * controller. The file is validated first, which gives its path; then its subtitles are discovered
 * and turned into tracks. After each of these waits the work stops silently if the page it was
 * started from is no longer open.
 */
import type { CastSubtitleTrack } from "../../../cast/models/cast_media_request.ts";
import type { CastSessionController } from "../../../cast_flow/cast_session_controller.ts";
import { rememberPageInFront } from "../../../navigation/page_of_origin.ts";
import { discoverTorrentFileSubtitles } from "../../../player_kit/torrents/discover_torrent_file_subtitles.ts";
import { find, findOrNull } from "../../../services/registry.ts";
import { fileNameOfPath, type TarvixTorrentFile } from "../../../shared/torrent_status.ts";
import { pick, showSnackBar } from "../../../ui_kit/index.ts";
import type { TorrentDownloadTask } from "../../engine/tasks/torrent_download_task.ts";
import { castSubtitleTracks } from "./cast_subtitle_tracks.ts";

/**
 * castLocalFile is optional here, and its absence is what canCastFiles reports as false.
 */
type FileCaster = Pick<CastSessionController, "sessionConnected"> & {
  castLocalFile?(cast: {
    readonly path: string;
    readonly title: string;
    readonly subtitle: string;
    readonly subtitles: readonly CastSubtitleTrack[];
  }): Promise<boolean>;
};

/**
 * Looked up anew at each call, so a controller that comes or goes between two calls is noticed.
 */
const caster = (): FileCaster | null => findOrNull("castSessionController");

/** Whether this device can send a file to a receiver. */
export const canCastFiles = () => caster()?.castLocalFile !== undefined;

/** With the subtitles beside it. */
export async function castTorrentFile(task: TorrentDownloadTask, file: TarvixTorrentFile): Promise<void> {
  const isPageOpen = rememberPageInFront();
  const path = await find("torrentDownloads").validateCompletedTorrentFile(task.id, file.index);
  if (!isPageOpen()) return;
  if (!path) {
    // Reached when validation gave no path, so there is nothing on the device to send yet.
    const text = pick(
      "El video debe terminar de descargarse antes de enviarlo.",
      "The video must finish downloading before it can be cast.",
    );
    showSnackBar({ text });
    return;
  }
  const found = await discoverTorrentFileSubtitles(task, file);
  if (!isPageOpen()) return;
  const subtitles = await castSubtitleTracks(found);
  if (!isPageOpen()) return;
  await caster()?.castLocalFile?.({ path, title: fileNameOfPath(file.name), subtitle: task.displayName, subtitles });
}
