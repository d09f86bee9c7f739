import { AdsManager } from "../../ads/ads_manager.ts";
import { AppStateController } from "../../app_state/app_state_controller.ts";
import { CatalogueSearchService } from "../../catalogue/service/catalogue_search_service.ts";
import { EngineActionService } from "../../content_engine/actions/engine_action_service.ts";
import { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { fetchTranslationThroughEngine } from "../../content_engine/requests/translation_fetch.ts";
import { DefaultMediaSourceGate } from "../../content_engine/sources/media_source_gate.ts";
import { ContentEngineStartup } from "../../content_engine/startup/content_engine_startup.ts";
import { PersistentBox } from "../../core_bridge/index.ts";
import { MediaActionsService } from "../../details/actions/media_actions_service.ts";
import { openTitle } from "../../details/actions/open_title.ts";
import { MediaDownloadManager } from "../../downloads/engine/manager/media_download_manager.ts";
import { platform } from "../../platform/index.ts";
import { forgetMediaMemory } from "../../player/memory/media_identities.ts";
import {
  isSafStoragePath,
  prepareSafDownloadTarget,
  publicDownloadDirectory,
  resolveDownloadDirectory,
} from "../../player/settings/download_directory.ts";
import { applyAppTorrentDefaults, loadGlobalConfiguration } from "../../player/settings/global_settings.ts";
import { torrentDownloadSettings } from "../../player/settings/torrent_download_settings.ts";
import { isTorrentUri } from "../../player/sources/source_kinds.ts";
import { freeDiskSpace } from "../../player/storage/player_storage.ts";
import { SubtitleTranslationCache } from "../../player/subtitles/translation/translation_cache.ts";
import { find, findOrNull, put } from "../../services/registry.ts";
import { NativeTorrentEngine } from "../../torrents/engine/native_torrent_engine.ts";
import { TorrentDownloadManager } from "../../torrents/engine/tasks/torrent_download_manager.ts";
import { createAppHttpClient, overlays, setPosterCardWidth, ThemeService } from "../../ui_kit/index.ts";
import { loadBrightness, loadEpisodeOrder, loadVideoOptions } from "../options/video_options.ts";
import { loadAppearance } from "../root/appearance_loader.ts";
import { updateCheck } from "../update/update_check.tsx";
import { startCasting } from "./casting.ts";
import { openStartRoute } from "./start_route.ts";

const downloadDirectories = {
  isSafStoragePath,
  prepareSafDownloadTarget,
  publicDownloadDirectory,
  resolveDownloadDirectory,
};

/** The way there may begin in a dialog, which would lie over the page. */
function showTorrentDownloads(): void {
  overlays.closeAll();
  void find("navigator").toNamed("/torrents");
}

/** Makes the long-lived services, each of which finds those before it, and loads the saved options. */
export async function initializeGlobals(isTv: boolean): Promise<void> {
  const { directories } = platform();
  put("persistentBox", new PersistentBox());
  put("themeService", new ThemeService());
  const state = put("appStateController", new AppStateController());
  state.documentsDirectory = directories.documents;
  state.supportDirectory = directories.support;
  state.isTv = isTv;
  if (isTv) {
    applyAppTorrentDefaults();
    torrentDownloadSettings.areShown = false;
  }
  setPosterCardWidth(isTv ? 150 : 130);
  put("httpClient", createAppHttpClient());
  put("engineActionService", new EngineActionService());
  put(
    "adsManager",
    new AdsManager({ isTv, isPlaying: () => findOrNull("miniPlayerSession")?.showing.peek() ?? false }),
  );
  put("mediaOptionsController", new MediaOptionsController());
  put("catalogueSearchService", new CatalogueSearchService());
  put("contentEngineStartup", new ContentEngineStartup({ openStartRoute, ...updateCheck() }));
  const torrentEngine = new NativeTorrentEngine(downloadDirectories);
  put("nativeTorrentEngine", torrentEngine);
  put("torrentStreams", torrentEngine);
  const torrentDownloads = new TorrentDownloadManager(torrentEngine, {
    ...downloadDirectories,
    loadSettings: loadGlobalConfiguration,
    isTorrentUri,
    freeDiskSpace,
    forgetMediaMemory,
    showTorrentDownloads,
  });
  put("torrentDownloads", torrentDownloads);
  put("torrentQueue", torrentDownloads);
  put("torrentStorage", torrentDownloads);
  const downloads = new MediaDownloadManager();
  put("mediaDownloads", downloads);
  put("webDownloadStorage", downloads);
  put("downloadSourceGate", new DefaultMediaSourceGate(find("httpClient")));
  if (!isTv) startCasting();
  put("mediaActionsService", new MediaActionsService());
  put("nativeTranslationFetch", fetchTranslationThroughEngine);
  put("activeTranslationCache", new SubtitleTranslationCache(`${directories.support}/translated_subtitles`));
  put("itemOpener", { openItem: openTitle });

  await loadBrightness(state);
  await loadVideoOptions(state);
  await loadEpisodeOrder(state);
  await loadAppearance();
  await state.box.deleteFirsts100Items();
}
