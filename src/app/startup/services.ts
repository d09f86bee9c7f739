/*
 * Makes the app's shared services in a fixed order and puts them into the registry, where other
 * code finds them by name. The services are made without a wait in between; only then are the
 * saved options loaded, side by side, and the function ends when all of them are in. One failed
 * load makes the whole call fail.
 */
import { AdsManager } from "../../ads/ads_manager.ts";
import { AppStateController } from "../../app_state/app_state_controller.ts";
import { noteLanguageOfStart } from "../../catalogue/favorites/title_language.ts";
import { CatalogueSearchService } from "../../catalogue/service/catalogue_search_service.ts";
import { EngineActionService } from "../../content_engine/actions/engine_action_service.ts";
import { MediaOptionsController } from "../../content_engine/options/media_options_controller.ts";
import { fetchTranslationThroughEngine } from "../../content_engine/requests/translation_fetch.ts";
import { ContentEngineStartup } from "../../content_engine/startup/content_engine_startup.ts";
import { PersistentBox } from "../../core_bridge/index.ts";
import { openTitle } from "../../details/actions/open_title.ts";
import { platform } from "../../platform/index.ts";
import { applyAppTorrentDefaults } from "../../player_kit/settings/global_settings.ts";
import { torrentDownloadSettings } from "../../player_kit/settings/torrent_download_settings.ts";
import { SubtitleTranslationCache } from "../../player_kit/subtitles/translation/translation_cache.ts";
import { findOrNull, put } from "../../services/registry.ts";
import { createAppHttpClient, setPosterCardWidth, ThemeService } from "../../ui_kit/index.ts";
import { laterServices } from "../later_services/services_on_demand.ts";
import { loadBrightness, loadEpisodeOrder, loadVideoOptions } from "../options/video_options.ts";
import { openStartRoute } from "../root/start_route.ts";
import { updateCheck } from "../update/update_check.tsx";
import { loadAppearance } from "./appearance_loader.ts";

/** Makes the long-lived services, each of which finds those before it, and loads the saved options. */
export async function initializeGlobals(isTv: boolean): Promise<void> {
  const { directories } = platform();
  // The box and the theme service have to be registered before the loads below, as
  // loadAppearance() finds both by name.
  put("persistentBox", new PersistentBox());
  put("themeService", new ThemeService());
  const state = put("appStateController", new AppStateController());
  state.documentsDirectory = directories.documents;
  state.supportDirectory = directories.support;
  // Set before the services that follow are made, so that one which finds the state controller
  // already sees the right kind of device.
  state.isTv = isTv;
  if (isTv) {
    applyAppTorrentDefaults();
    torrentDownloadSettings.areShown = false;
  }
  setPosterCardWidth(isTv ? 150 : 130);
  put("httpClient", createAppHttpClient());
  put("engineActionService", new EngineActionService());
  // The session is looked up at each call, not now, because there may be none yet; without one the
  // answer is false. peek() reads the signal without subscribing the caller to it.
  put(
    "adsManager",
    new AdsManager({ isTv, isPlaying: () => findOrNull("miniPlayerSession")?.showing.peek() ?? false }),
  );
  put("mediaOptionsController", new MediaOptionsController());
  put("catalogueSearchService", new CatalogueSearchService());
  put("contentEngineStartup", new ContentEngineStartup({ openStartRoute, ...updateCheck() }));
  put("nativeTranslationFetch", fetchTranslationThroughEngine);
  put("activeTranslationCache", new SubtitleTranslationCache(`${directories.support}/translated_subtitles`));
  // Opening an item waits for the later services, which are not among those made here. The caller
  // gets no promise, so it can't tell when the title opens.
  put("itemOpener", { openItem: (item) => void laterServices().then(() => openTitle(item)) });

  // Together, as each answer takes its time when the host is far; none needs another one
  await Promise.all([
    loadBrightness(state),
    loadVideoOptions(state),
    loadEpisodeOrder(state),
    loadAppearance(),
    state.box.deleteFirsts100Items(),
  ]);
  // Comes after the loads, as loadAppearance() has set the app's language by then. It isn't
  // awaited and so doesn't hold up the start.
  void noteLanguageOfStart();
}
