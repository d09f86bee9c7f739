/*
 * Creates the services for torrents, downloads and casting in one synchronous run and registers
 * them by name. Functions for folders, settings and disk space are handed to the torrent classes
 * as arguments. The httpClient and the appStateController are looked up on the way, so they have
 * to be registered beforehand.
 */
import { DefaultMediaSourceGate } from "../../content_engine/sources/media_source_gate.ts";
import { MediaActionsService } from "../../details/actions/media_actions_service.ts";
import { MediaDownloadManager } from "../../downloads/engine/manager/media_download_manager.ts";
import { forgetMediaMemory } from "../../player_kit/memory/media_identities.ts";
import {
  isSafStoragePath,
  prepareSafDownloadTarget,
  publicDownloadDirectory,
  readableStoragePath,
  resolveDownloadDirectory,
} from "../../player_kit/settings/download_directory.ts";
import { loadGlobalConfiguration } from "../../player_kit/settings/global_settings.ts";
import { freeDiskSpace } from "../../player_kit/settings/storage/player_storage.ts";
import { isTorrentUri } from "../../player_kit/sources/source_kinds.ts";
import { find, put } from "../../services/registry.ts";
import { NativeTorrentEngine } from "../../torrents/engine/native_torrent_engine.ts";
import { TorrentDownloadManager } from "../../torrents/engine/tasks/torrent_download_manager.ts";
import { overlays } from "../../ui_kit/index.ts";
import { startCasting } from "./casting.ts";

const downloadDirectories = {
  isSafStoragePath,
  prepareSafDownloadTarget,
  publicDownloadDirectory,
  resolveDownloadDirectory,
};

/** The way there may begin in a dialog, which would lie over the page. */
function showTorrentDownloads(): void {
  overlays.closeAll();
  // The navigator is looked up when the downloads are to be shown, not when the services start.
  void find("navigator").toNamed("/torrents");
}

/** Torrents, downloads and casting, and what needs them. */
export function startLaterServices(): void {
  const torrentEngine = new NativeTorrentEngine(downloadDirectories);
  put("nativeTorrentEngine", torrentEngine);
  // One engine stands under two names, so both lookups reach the same state.
  put("torrentStreams", torrentEngine);
  const torrentDownloads = new TorrentDownloadManager(torrentEngine, {
    ...downloadDirectories,
    loadSettings: loadGlobalConfiguration,
    isTorrentUri,
    freeDiskSpace,
    readableStoragePath,
    forgetMediaMemory,
    showTorrentDownloads,
  });
  // The three names lead to one manager as well; replacing it under one of them alone would split
  // its state.
  put("torrentDownloads", torrentDownloads);
  put("torrentQueue", torrentDownloads);
  put("torrentStorage", torrentDownloads);
  const downloads = new MediaDownloadManager();
  put("mediaDownloads", downloads);
  put("webDownloadStorage", downloads);
  put("downloadSourceGate", new DefaultMediaSourceGate(find("httpClient")));
  // On the TV this doesn't register the casting services, so code that runs there can't count on
  // finding them.
  if (!find("appStateController").isTv) startCasting();
  // Has to stay last: laterServices takes this entry as the sign that the others are there. If a
  // step above throws, the sign is missing and the next call runs this function again.
  put("mediaActionsService", new MediaActionsService());
}
